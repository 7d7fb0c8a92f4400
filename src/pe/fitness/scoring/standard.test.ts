/*
 * Runs the scoring rules through `FitCore` and compares each outcome with an expected value. The
 * cases stand as data, grouped by rule; the loop further down turns each group into a suite and
 * each case into a test, which calls the case's function. The helpers at the end build input and
 * cut results down to the part under test; as function declarations they are hoisted, so the cases
 * may name them earlier.
 */
import { describe, expect, test } from 'vitest'
import { FitCore } from '../fitness-core.ts'
import type { FitnessRecord } from '../record.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { PE_LOOKUP } from '../tables/lookup-data.ts'
import type { Ladder } from './ladder-score.ts'

/**
 * Keyed by grade, so `boys[7]` is grade 7. Cases on these ladders expect numbers from the built-in
 * data, such as 95 points at the 10.3 s line for 10.25 s in grade 1; when that data changes, they
 * must change too.
 */
const boys = PE_LOOKUP.tables[1]
/**
 * Sex, grade, item, as in the national tables. The empty vital capacity must leave the national
 * ladder in place, while the football and sit-up rows must appear in the merged tables as they
 * stand.
 */
const CITY = {
  1: { 2: { situps_1min: [[20, 60]] }, 3: { vital_capacity_ml: [], football_dribble_20m_s: [[9, 60]] } },
} as const

/**
 * BMI stands under `value` here but under `raw` in `after`, and `obeseCohort` must read both: 21
 * to 19.8.
 */
const before: FitnessRecord = {
  match: { name: '李明' },
  items: {
    bmi: { value: 21, grade: '肥胖', score: 60 },
    run_50m_s: { raw: 10, score: 90 },
    rope_skip_1min: { score: 70 },
  },
}
/**
 * Against `before`, the 50 m run falls from 90 to 80 and the rope skips rise from 70 to 75, hence
 * the deltas -10 and 5. BMI gains 20 points, yet the expected contributions leave it out.
 */
const after: FitnessRecord = {
  match: { name: '李明' },
  items: {
    bmi: { raw: 19.8, grade: '超重', score: 80 },
    run_50m_s: { score: 80 },
    rope_skip_1min: { score: 75 },
  },
}
/**
 * The first row is voided already, so marking all rows counts 1, not 2. Marking changes the rows
 * themselves, and the case's array is evaluated left to right, so `visibleRows` then finds none.
 * Don't share these rows with another case.
 */
const rows = [{ _voidedAt: '2026-09-01T00:00:00.000Z' }, {}]

/**
 * The result is a function, so that an error fails its own test instead of keeping the whole file
 * from loading.
 */
type Case = readonly [of: string, result: () => unknown, expected: unknown]

/**
 * Several expectations sit on the edge of a rule. In grade 7 the 100-point lines are 13 pull-ups
 * and 235,000 ms: 15 pull-ups give 2 points and 231,000 ms, exactly 4 s faster, gives 1, which is
 * lost at 231,001 ms. Gaps are rounded up, so 20 ms and 0.03 points both show as 0.1. A change
 * from 10 to 12.1 is 21%, over the limit of 20%; from -10 to -9 it is 10%.
 */
const rules: Readonly<Record<string, readonly Case[]>> = {
  'a result on a ladder': [
    ['between two times: the slower', () => on(boys[1]?.run_50m_s, 10.25), [95, 10.3]],
    ['exactly a time', () => on(boys[1]?.run_50m_s, 10.8), [78, 10.8]],
    ['slower than all', () => on(boys[1]?.run_50m_s, 13.65), [0, null]],
    ['faster than all', () => on(boys[7]?.run_1000m_ms, 230_000), [100, 235_000]],
    ['between two counts: the lower', () => on(boys[1]?.vital_capacity_ml, 1650), [95, 1600]],
    ['above all counts', () => on(boys[7]?.pull_up, 20), [100, 13]],
    ['below all counts', () => on(boys[7]?.pull_up, 0), [0, null]],
    [
      'equal thresholds: the higher score',
      () =>
        on(
          [
            [10, 60],
            [10, 70],
            [20, 80],
          ],
          10,
        ),
      [70, 10],
    ],
    ['a single row is a count', () => on([[5, 60]], 4), [0, null]],
    ['not measured', () => on(boys[1]?.run_50m_s, null), null],
  ],
  'tables of a workbook': [
    ['none: the national ones', () => FitCore.getLookup(null), PE_LOOKUP.tables],
    [
      'a national item stays',
      () => FitCore.getLookup(CITY)[1][3]?.vital_capacity_ml,
      boys[3]?.vital_capacity_ml,
    ],
    [
      "the district's item is replaced",
      () => FitCore.getLookup(CITY)[1][3]?.football_dribble_20m_s,
      [[9, 60]],
    ],
    ['a missing item is added', () => FitCore.getLookup(CITY)[1][2]?.situps_1min, [[20, 60]]],
    ['the same as the national ones', () => FitCore.lookupNationalDiffs(PE_LOOKUP.tables), []],
    [
      'a moved line',
      () =>
        FitCore.lookupNationalDiffs({
          2: {
            7: {
              situps_1min: [
                [10, 10],
                [60, 100],
              ],
            },
          },
        })[0]?.example,
      { raw: 12, file: 10, national: 20 },
    ],
  ],
  'body-mass index': [
    ['rounded to show', () => FitCore.calcBmi(150, 45), 20],
    ['no height', () => FitCore.calcBmiRaw(0, 45), null],
    ['just below a bound', () => FitCore.judgeBmi(1, 1, 18.1999), { score: 100, grade: '正常' }],
    ['on a bound', () => FitCore.judgeBmi(1, 1, 18.2), { score: 80, grade: '超重' }],
    ['at university', () => FitCore.judgeBmi(1, 13, 24), { score: 80, grade: '超重' }],
    ['beyond university', () => FitCore.judgeBmi(1, 15, 24), null],
    ['sex as text is no sex', () => FitCore.judgeBmi('1', 1, 18), null],
  ],
  'bonus points': [
    ['rope: on the line', () => FitCore.ropeBonusOf(1, 1, 109), 0],
    ['rope: two above', () => FitCore.ropeBonusOf(1, 1, 111), 1],
    ['rope: at most', () => FitCore.ropeBonusOf(1, 1, 300), 20],
    ['rope: not from grade 7', () => FitCore.ropeBonusOf(1, 7, 300), 0],
    [
      'pull-ups and 4 s',
      () => national(7, 15, 231_000),
      { total: 3, parts: { pull_up: 2, run_1000m_ms: 1 } },
    ],
    ['a millisecond short of 4 s', () => national(7, 13, 231_001), { total: 0, parts: null }],
    ['not at university', () => national(13, 40, 100_000), { total: 0, parts: null }],
  ],
  'the way up': [
    ['50 m to a pass', () => FitCore.shortfall('run_50m_s', 12.9, null, 1, 1)?.text, '再快 0.3s 达及格'],
    ['800 m to a pass', () => FitCore.shortfall('run_800m_ms', 305_000, null, 7, 2)?.text, '再快 10s 达及格'],
    ['a hair short', () => FitCore.shortfall('run_800m_ms', 295_020, null, 7, 2)?.text, '再快 0.1s 达及格'],
    ['passed', () => FitCore.shortfall('run_50m_s', 12.6, null, 1, 1), null],
    ['50 m to the next band', () => next('run_50m_s', 10.6, 80), '再快 0.2 秒 到优秀'],
    ['skips to the next band', () => next('rope_skip_1min', 80, 78), '再多 7 个 到良好'],
    ['nothing above but the rope bonus', () => next('rope_skip_1min', 120, 100), '已优秀，可冲跳绳加分'],
    ['score and table disagree', () => next('run_50m_s', 10.6, 70), undefined],
    ['a total near a pass', () => FitCore.band6Of(50.5)?.foot.slice(0, 14), '距国家及格线还差 9.5 分'],
    ['a total a hair below good', () => FitCore.band6Of(79.97)?.foot, '距良好线还差 0.1 分'],
    ['a total near good', () => FitCore.band6Of(72)?.label, '待提升至良好'],
  ],
  'weight of an item': [
    ['national unless asked', () => FitCore.weightOf(5, 1, 'football_dribble_20m_s'), 0],
    ['in the city scheme', () => FitCore.weightOf(5, 1, 'football_dribble_20m_s', 'city'), 0.1],
    ['by sex from grade 7', () => FitCore.weightOf(8, 2, 'run_800m_ms'), 0.2],
    ['sex unknown', () => FitCore.weightOf(8, null, 'run_800m_ms'), null],
  ],
  'plausible ranges': [
    ['a 50 m world record', () => FitCore.inPhysicalRange('run_50m_s', 5), true],
    ['faster than that', () => FitCore.inPhysicalRange('run_50m_s', 4.9), false],
    ['as text', () => FitCore.physicalRangeText('run_50m_s'), '5~25'],
    ['times as text', () => FitCore.physicalRangeText('run_800m_ms'), `1'44"～10'00"`],
  ],
  'times as text': [
    ['with decimals', () => FitCore.msToClock(99_500), `1'39.5"`],
    ['seconds that round up to a minute', () => FitCore.msToClock(119_996), `2'00"`],
    ['as score sheets write them', () => FitCore.msToLookupNum(99_600), 1.4],
  ],
  'students on lists': [
    ['a number to show', () => FitCore.maskUid('2026010123'), '2***0123'],
    ['a short number', () => FitCore.maskUid('20261'), '2***'],
    [
      'spellings of a class',
      () => ['五(3)班', '五（3）', '5年级3班'].map(FitCore.clsKeyPe),
      ['53', '53', '53'],
    ],
    ['own class, whole school, not the other class', () => special('2026-09-01'), ['5年级3班', '']],
    ['an entry that has ended', () => special('2026-09-02'), ['']],
    ['day unknown: every entry holds', () => special('9月2日'), ['5年级3班', '']],
  ],
  'a second look': [
    ['a fifth better', () => FitCore.deviationLevel('run_50m_s', 10, 12.1), true],
    ['below zero', () => FitCore.deviationLevel('sit_and_reach_cm', -10, -9), false],
    ['two grades apart', () => FitCore.deviationLevel('run_50m_s', 10, 10.5, '优', '及'), true],
  ],
  statistics: [
    [
      'an outlier',
      () => FitCore.boxStats([100, 1, 2, 3, 4]),
      { n: 5, min: 1, max: 4, q1: 2, med: 3, q3: 4, outliers: [100] },
    ],
    ['too few values', () => FitCore.boxStats([1, 2, 3]), null],
    [
      'how far the stations are',
      () => FitCore.stationProgress([before, { items: {} }], { 1: ['run_50m_s', 'pull_up'] }),
      { run_50m_s: 0.5, pull_up: 0 },
    ],
    [
      'what drove a change',
      () => FitCore.itemDeltaContribution([{ from: before, to: after }]),
      [
        { key: 'run_50m_s', delta: -10, n: 1 },
        { key: 'rope_skip_1min', delta: 5, n: 1 },
      ],
    ],
    [
      'what became of the obese',
      () => FitCore.obeseCohort([{ from: before, to: after, delta: -2 }]),
      {
        n: 1,
        stillFat: 0,
        toOver: 1,
        toNormal: 0,
        bmiAvg: -1.2,
        scoreAvg: -2,
        worse: 1,
        list: [{ name: '李明', cls: '', bmiFrom: 21, bmiTo: 19.8, gradeTo: '超重', delta: -2 }],
      },
    ],
    [
      'physical qualities',
      () => FitCore.dimsOf(before).map(({ dim, score }) => [dim, score]),
      [
        ['speed', 90],
        ['agility', 70],
      ],
    ],
  ],
  'a new result among those of the batch': [
    ['between two', () => judge(8, 10.5), { score: 95, grade: '优', beyond: false }],
    ['faster than all', () => judge(8, 9), { score: 100, grade: '优', beyond: true }],
    ['too few to tell', () => judge(7, 10.5), null],
  ],
  'rows of a file': [
    [
      'statistics among students',
      () => FitCore.splitStatRows([before, { match: { name: '平均 分' } }]).keep,
      [before],
    ],
    ['voided once', () => [FitCore.markVoided(rows, () => true), FitCore.visibleRows(rows)], [1, []]],
  ],
}

for (const [rule, cases] of Object.entries(rules)) {
  describe(rule, () => {
    // `test.each` spreads a case into the arguments, and `%s` takes the first as the title.
    // `toEqual` ignores undefined properties, but numbers must match to the last digit: 19.8 - 21
    // is -1.1999999999999993 in floating point, so the expected -1.2 needs a rounded mean.
    test.each(cases)('%s', (_, result, expected) => expect(result()).toEqual(expected))
  })
}

function on(ladder: Ladder | undefined, raw: number | null) {
  const result = FitCore.scoreByTable(ladder, raw)
  // Null for an unmeasured result passes through, which keeps it apart from `[0, null]`, a result
  // that reaches no line.
  return result && [result.score, result.threshold]
}

/**
 * Grades outside 7 to 12 return before any table is read, so 40 pull-ups in grade 13 earn nothing.
 */
function national(grade: number, pullUps: number, run: number) {
  const items = { pull_up: { raw: pullUps }, run_1000m_ms: { raw: run } }
  return FitCore.nationalBonusOf({ gender: 1, grade, items }, PE_LOOKUP.tables)
}

/**
 * The score must agree with the table for the raw result: 10.6 s with 80 points gives a text, with
 * 70 points none, and `?.text` then yields undefined, not null.
 */
function next(item: 'run_50m_s' | 'rope_skip_1min', raw: number, score: number) {
  return FitCore.gapToNext(item, raw, score, null, 1, 1)?.text
}

/**
 * Student i runs 10 + i seconds and scores 100 - 10i. So 10.5 s falls halfway between 100 and 90
 * and gets 95, while 9 s lies before the first result and takes its 100 with `beyond` set.
 */
function judge(students: number, raw: number) {
  const records = Array.from({ length: students }, (_, i) => ({
    items: { run_50m_s: { raw: 10 + i, score: 100 - 10 * i } },
  }))
  // Seven results are below the minimum of 8, so the map is null and `judgeByMap` returns null in
  // turn.
  return FitCore.judgeByMap(FitCore.fitItemScoreMap(records, 'run_50m_s'), raw)
}

/**
 * Looks up one student among entries of the same name for the own class, another class and the
 * whole school. The leading space and the other spelling of the class must not prevent a match.
 */
function special(today: string) {
  const list = ['5年级3班', '5年级4班', ''].map((class_text) => ({ name: '李明', class_text }))
  // Only class entries end. The end day itself still counts; a day later just the entry without an
  // end is left.
  const entries = list.map((entry) => (entry.class_text ? { ...entry, end: '2026-09-01' } : entry))
  return FitCore.matchSpecial(' 李明', '五(3)班', entries, today).map((entry) => entry.class_text)
}

// Both sides read the versions from the data, so new data passes; the prefix, order and separators
// are what is fixed.
test('the built-in stamp names both data versions', () => {
  expect(FitCore.syncScoreRuleVersion()).toBe(`fitness-score-v1:${PE_LOOKUP.version}:${PE_DERIVE.version}`)
})
