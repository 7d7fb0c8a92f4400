import { entryOf } from '../../../kit/plain-data.ts'
import { ITEM_DIR, ITEM_UNIT_CN, type ItemKey, keysOf, MS_LOOKUP_ITEMS } from '../items.ts'
import { sexOf } from '../record.ts'
import { toTenth } from '../rounding.ts'
import { scoreByTable } from '../scoring/ladder-score.ts'
import { getLookup, type StoredTables } from '../tables/lookup-tables.ts'
import { meanOf } from './figures.ts'
import { type AnalysisRecord, gradeNumber } from './record.ts'

/** The tables that came with the batch's workbook. */
export type Tables = StoredTables | null | undefined

export interface GapLine {
  /** In the table's own unit. */
  lineRaw: number
  line: number
  /** What is still to add or to cut. Rounding can make it 0 for a line that is not met: `met` tells. */
  need: number
  met: boolean
}

/** The lines of 60, 75 and 100 points. The good line here is not the 80 of the grade words. */
export interface GapLines extends Record<'pass' | 'good' | 'full', GapLine | null> {
  item: ItemKey
  name: string
  unit: string
  dir: 'lower' | 'higher'
}

export const GAP_ITEM_NAME: Readonly<Partial<Record<ItemKey, string>>> = {
  bmi: 'BMI',
  vital_capacity_ml: '肺活量',
  run_50m_s: '50米跑',
  sit_and_reach_cm: '坐位体前屈',
  rope_skip_1min: '跳绳',
  situps_1min: '仰卧起坐',
  shuttle_run_50x8_ms: '50米×8往返跑',
  run_800m_ms: '800米跑',
  run_1000m_ms: '1000米跑',
  pull_up: '引体向上',
  standing_long_jump_cm: '立定跳远',
  football_dribble_20m_s: '足球绕杆',
}

export const isGapItem = (key: ItemKey) => Object.hasOwn(ITEM_DIR, key)

/** The items with a ladder that a record holds, with or without a result. */
export const gapItemsOf = (record: AnalysisRecord) => keysOf<ItemKey>(record.items ?? {}).filter(isGapItem)

export const gapNameOf = (key: ItemKey) => entryOf(GAP_ITEM_NAME, key) ?? key

export const shownUnitOf = (key: ItemKey) => entryOf(ITEM_UNIT_CN, key) ?? ''

export const directionOf = (key: ItemKey) => entryOf(ITEM_DIR, key) ?? 'higher'

/** Milliseconds are shown as seconds. */
export const inShownUnit = (key: ItemKey, raw: number) => (MS_LOOKUP_ITEMS.has(key) ? raw / 1000 : raw)

/** How far a result is from each line; null when the item has no ladder. An unconfirmed sex reads the boys'. */
export function gapTriple(
  item: ItemKey,
  raw: number | null | undefined,
  tables: Tables,
  grade: AnalysisRecord['grade'],
  gender: AnalysisRecord['gender'],
): GapLines | null {
  if (raw == null || !isGapItem(item)) return null
  const ladder = getLookup(tables)[sexOf(gender) ?? 1][gradeNumber(grade)]?.[item] ?? []
  const dir = directionOf(item)
  const score = scoreByTable(ladder, raw)?.score ?? 0
  const lineOf = (target: number): GapLine | null => {
    const thresholds = ladder.filter(([, points]) => points >= target).map(([threshold]) => threshold)
    if (thresholds.length === 0) return null
    const lineRaw = dir === 'lower' ? Math.max(...thresholds) : Math.min(...thresholds)
    const met = score >= target
    return {
      lineRaw,
      line: gapRound(item, lineRaw),
      need: met ? 0 : gapRound(item, Math.abs(lineRaw - raw)),
      met,
    }
  }
  const [pass, good, full] = [lineOf(60), lineOf(75), lineOf(100)]
  return pass && { item, name: gapNameOf(item), unit: shownUnitOf(item), dir, pass, good, full }
}

/** Times to a tenth of a second, all else whole. A subtraction's binary residue must not tip a half. */
function gapRound(item: ItemKey, raw: number): number {
  const shown = Number(inShownUnit(item, raw).toFixed(6))
  return directionOf(item) === 'lower' ? toTenth(shown) : Math.round(shown)
}

/** The mean distance of failing students from the pass line. */
export function averageGapOf(failing: readonly AnalysisRecord[], key: ItemKey, tables: Tables) {
  const lines = failing.map(
    ({ items, grade, gender }) => gapTriple(key, items?.[key]?.raw, tables, grade, gender)?.pass,
  )
  const value = meanOf(
    lines.flatMap((line) => (line && !line.met ? line.need : [])),
    toTenth,
  )
  return value === null ? null : { value, unit: shownUnitOf(key) }
}
