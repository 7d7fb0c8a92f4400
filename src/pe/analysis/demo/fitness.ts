/*
 * Makes up fitness records, either for one class or for a whole school in two terms. Both ways
 * build classes with `classRecords`, which draws the students and their results and then flags a
 * few. The school is a generator that hands back control after each class, so its caller can pause
 * or stop in between. Its autumn batch is derived from the same students as the spring one, with
 * each student's results shifted a little. The order of the draws decides the outcome for a seed.
 */
import { roundTo } from '../../final/scoring/values.ts'
import { entriesOf } from '../../fitness/items.ts'
import type { FeedFitnessBatch, FeedFitnessRecord } from '../feed/feed.ts'
import { type Draw, demoId, drawName, pick, tagOf, times } from './draws.ts'

/** Lowest, highest, decimals. */
const RANGES = {
  height_cm: [118, 178, 1],
  weight_kg: [20, 75, 1],
  vital_capacity_ml: [900, 3800, 0],
  run_50m_s: [6.8, 12.8, 2],
  sit_and_reach_cm: [2, 22, 1],
  rope_skip_1min: [25, 200, 0],
  situps_1min: [15, 62, 0],
  shuttle_run_50x8_ms: [80_000, 160_000, 0],
  football_dribble_20m_s: [8, 20, 2],
  pull_up: [2, 15, 0],
  run_800m_ms: [170_000, 300_000, 0],
  run_1000m_ms: [220_000, 380_000, 0],
  standing_long_jump_cm: [120, 250, 1],
} as const

type DemoItem = keyof typeof RANGES

type Results = Partial<Record<DemoItem, number>>

type DemoRecord = FeedFitnessRecord & { items: Results; flags: string[] }

const FIRST_ITEMS: DemoItem[] = ['height_cm', 'weight_kg', 'vital_capacity_ml', 'run_50m_s']

const PRIMARY_ITEMS: DemoItem[] = [
  ...FIRST_ITEMS,
  'sit_and_reach_cm',
  'rope_skip_1min',
  'situps_1min',
  'shuttle_run_50x8_ms',
  'football_dribble_20m_s',
]

const JUNIOR_ITEMS: DemoItem[] = [
  ...FIRST_ITEMS,
  'standing_long_jump_cm',
  'sit_and_reach_cm',
  'run_800m_ms',
  'run_1000m_ms',
  'situps_1min',
  'pull_up',
]

/**
 * By gender, the items that a student of grade 7 or above does not get.
 */
const OF_THE_OTHER_SEX: Record<1 | 2, DemoItem[]> = {
  1: ['run_800m_ms', 'situps_1min'],
  2: ['run_1000m_ms', 'pull_up'],
}

/**
 * The order of the classes sets both the numbering of the students and the order of the draws.
 */
const SCHOOL_CLASSES = {
  '三(1)班': 3,
  '四(1)班': 4,
  '五(1)班': 5,
  '五(2)班': 5,
  '六(1)班': 6,
  '六(2)班': 6,
  '六(3)班': 6,
  '初一(1)班': 7,
  '初一(2)班': 7,
  '初二(1)班': 8,
}

const SCHOOL_CLASS_SIZE = 55

const AUTUMN = { school_year: '2026', term: 1, round: '合成·秋季体测' }

interface DemoClass {
  size: number
  grade: number
  className: string
  idPrefix: string
  firstNumber: number
  /** The share of students without any result. */
  emptyRatio: number
}

export function genFitnessClass(
  draw: Draw,
  seed: string,
  wanted: Pick<DemoClass, 'size' | 'className' | 'emptyRatio'>,
): FeedFitnessBatch {
  const records = classRecords(draw, { ...wanted, grade: 5, idPrefix: 's5', firstNumber: 1 })
  return { batch_id: `syn-fit-${tagOf(seed)}`, ...AUTUMN, source_qids: [], records }
}

/** Yields the name of each class as it is done; ends with the spring and the autumn batch. */
export function* genFitnessSchool(draw: Draw, seed: string): Generator<string, FeedFitnessBatch[]> {
  const classes: DemoRecord[][] = []
  for (const [className, grade] of Object.entries(SCHOOL_CLASSES)) {
    // Numbers run on across classes: the first begins at 1, the second at 56.
    const firstNumber = classes.length * SCHOOL_CLASS_SIZE + 1
    classes.push(
      classRecords(draw, {
        size: SCHOOL_CLASS_SIZE,
        grade,
        className,
        idPrefix: `g${grade}`,
        firstNumber,
        emptyRatio: 0,
      }),
    )
    yield className
  }
  // Eight of every ten positions are kept, which is 45 of the 55 in a class. Ten classes give 450
  // records here and 550 in autumn, 1000 together.
  const spring = {
    batch_id: `syn-spring-${tagOf(seed)}`,
    school_year: '2025',
    term: 2,
    round: '合成·春季体测',
    test_date: '2026-05-12',
    source_qids: [],
    records: classes.flatMap((records) => records.filter((_, position) => position % 10 < 8)),
  }
  // One draw per student shifts all of that student's results by the same factor, from 0.973 to
  // just under 1.033, so slightly more students improve than decline.
  const autumn = {
    batch_id: `syn-autumn-${tagOf(`${seed}x`)}`,
    ...AUTUMN,
    test_date: '2026-10-12',
    source_qids: [],
    records: classes.flat().map((record) => drifted(record, 1 + (draw() - 0.45) * 0.06)),
  }
  return [spring, autumn]
}

function classRecords(
  draw: Draw,
  { size, grade, className, idPrefix, firstNumber, emptyRatio }: DemoClass,
): DemoRecord[] {
  const records = times(size, (position): DemoRecord => {
    const gender = draw() < 0.5 ? 1 : 2
    return {
      student_uid: demoId(idPrefix, firstNumber + position),
      name: drawName(draw),
      class_text: className,
      class_no: className.replace(/\D/g, '') || '1',
      gender,
      grade,
      items: draw() < emptyRatio ? {} : drawResults(draw, grade, gender),
      flags: [],
    }
  })
  // At least one pick is made for each flag: 55 * 0.015 rounds to 1. The set keeps a student who
  // is picked twice from getting the same flag twice, so fewer may be marked than picked. One
  // student can still bear both flags.
  for (const [flag, share] of Object.entries({ 免测: 0.02, 异常: 0.015 })) {
    const marked = new Set(times(Math.max(1, Math.round(size * share)), () => pick(draw, records)))
    // In a class of size 0 the pick is undefined, hence the `?.`.
    for (const record of marked) record?.flags.push(flag)
  }
  return records
}

function drawResults(draw: Draw, grade: number, gender: 1 | 2): Results {
  const results: Results = {}
  for (const item of grade < 7 ? PRIMARY_ITEMS : JUNIOR_ITEMS) {
    // A skipped item is missing from the results, not 0. Height and weight are rarely missing,
    // other items in about 6 of 100 cases.
    if (draw() < (item === 'height_cm' || item === 'weight_kg' ? 0.005 : 0.06)) continue
    const [lowest, highest, decimals] = RANGES[item]
    // Stays within the middle 70 percent of the range: height runs from 127 to 169, not from 118
    // to 178. This leaves room for the later drift.
    const result = roundTo(lowest + (highest - lowest) * (0.15 + 0.7 * draw()), decimals)
    // Sorted out after the draw, so that an item takes the same number of draws for either gender.
    if (grade < 7 || !OF_THE_OTHER_SEX[gender].includes(item)) results[item] = result
  }
  return results
}

/** The student half a year later: above 1, everything has become a little better. */
function drifted(record: DemoRecord, drift: number): DemoRecord {
  const items: Results = {}
  for (const [item, result] of entriesOf<DemoItem, number>(record.items)) {
    const [lowest, highest, decimals] = RANGES[item]
    // For items ending in `_s` or `_ms` less is better, so the factor is mirrored: a drift of 1.02
    // multiplies a time by 0.98 and a count by 1.02.
    const later = result * (/_m?s$/.test(item) ? 2 - drift : drift)
    // Held within the item's range before rounding, so a drift cannot leave it.
    items[item] = roundTo(Math.min(highest, Math.max(lowest, later)), decimals)
  }
  // Items and flags are new objects, so changing an autumn record leaves the spring one as it was.
  return { ...record, items, flags: [...record.flags] }
}
