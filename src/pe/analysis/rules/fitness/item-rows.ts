import { isSet } from '../../../../kit/plain-data.ts'
import { isNumber, meanOf } from '../../../fitness/analysis/figures.ts'
import { type AnalysisRecord, isGradeWord, unheldItem } from '../../../fitness/analysis/record.ts'
import { ITEM_DIR, type ItemKey, keysOf } from '../../../fitness/items.ts'
import { toHundredth, toTenth } from '../../../fitness/rounding.ts'
import type { FitnessItemStat } from '../../statistics/counts.ts'

export interface FitnessItemRow extends FitnessItemStat {
  unit: string
  direction: 'lower_is_better' | 'higher_is_better'
  /** Expected to take the item, and without any value. Null when that cannot be known: never read it as 0. */
  missing: number | null
  /** Expected, with a value that has no valid grade yet. */
  pending: number | null
  /** In the item's storage unit. */
  rawAvg: number | null
}

export type StrongItem = Pick<FitnessItemRow, 'key' | 'name' | 'avgScore' | 'n'>

export type WeakItem = StrongItem & Pick<FitnessItemRow, 'missing' | 'pending'> & { gapText: string }

/** A student and the items expected of them; null when these are not known. */
export interface Examinee {
  record: AnalysisRecord
  expected: readonly string[] | null
}

/** The items in which less is better. */
export const TIMING_KEYS: readonly ItemKey[] = keysOf(ITEM_DIR).filter((item) => ITEM_DIR[item] === 'lower')

/** The words shown beside results; the results themselves stay in their storage unit. */
export const ITEM_UNITS: Readonly<Record<ItemKey, string>> = {
  height_cm: '厘米',
  weight_kg: '千克',
  bmi: '',
  vital_capacity_ml: '毫升',
  run_50m_s: '秒',
  sit_and_reach_cm: '厘米',
  rope_skip_1min: '次',
  situps_1min: '次',
  shuttle_run_50x8_ms: '分.秒',
  rope_skip_bonus: '分',
  run_800m_ms: '分.秒',
  run_1000m_ms: '分.秒',
  pull_up: '次',
  football_dribble_20m_s: '秒',
  standing_long_jump_cm: '厘米',
}

const FEWEST_TO_RANK = 5

export function itemRowOf(stat: FitnessItemStat, examinees: readonly Examinee[]): FitnessItemRow {
  const { key } = stat
  const counts = { missing: 0, pending: 0, unknown: 0, settled: 0 }
  const raws: number[] = []
  for (const examinee of examinees) {
    counts[standingOf(examinee, key)] += 1
    const item = unheldItem(examinee.record, key)
    if (isNumber(item?.raw) && isGradeWord(item.grade)) raws.push(item.raw)
  }
  return {
    ...stat,
    unit: ITEM_UNITS[key],
    direction: TIMING_KEYS.includes(key) ? 'lower_is_better' : 'higher_is_better',
    missing: counts.unknown > 0 ? null : counts.missing,
    pending: counts.unknown > 0 ? null : counts.pending,
    rawAvg: meanOf(raws, toHundredth),
  }
}

function standingOf(
  { record, expected }: Examinee,
  key: ItemKey,
): 'missing' | 'pending' | 'unknown' | 'settled' {
  if (!expected) return 'unknown'
  if (!expected.includes(key) || isGradeWord(unheldItem(record, key)?.grade)) return 'settled'
  const review = record._itemReview?.[key]
  if (review === 'unknown' || record._itemCoverageUnknown) return 'unknown'
  const { raw, value, score, grade } = record.items?.[key] ?? {}
  return review === 'pending' || [raw, value, score, grade].some(isSet) ? 'pending' : 'missing'
}

/** The three best and the three worst items by average score; of fewer than six, one may be both. */
export function ranked(
  rows: readonly FitnessItemRow[],
  bound: boolean,
): { strong: StrongItem[]; weak: WeakItem[] } {
  const bestFirst = rows
    .filter(({ n }) => n >= FEWEST_TO_RANK)
    .sort((one, other) => other.avgScore - one.avgScore)
  const entryOf = ({ key, name, avgScore, n }: FitnessItemRow) => ({
    key,
    name,
    avgScore: toTenth(avgScore),
    n,
  })
  return {
    strong: bestFirst.slice(0, 3).map(entryOf),
    weak: bestFirst
      .slice(-3)
      .reverse()
      .map((row) => ({
        ...entryOf(row),
        gapText: gapTextOf(row, bound),
        missing: row.missing,
        pending: row.pending,
      })),
  }
}

function gapTextOf({ name, unit, direction, avgScore }: FitnessItemRow, bound: boolean): string {
  if (!isNumber(avgScore)) return '数据不足，暂无法给出差距'
  const word = unit || '个'
  const way =
    direction === 'lower_is_better'
      ? `用时变短（${word}，越小越好）即涨分`
      : `成绩增加（${word}，越大越好）即涨分`
  return `${distanceText(avgScore, bound)}：${name}${way}`
}

function distanceText(average: number, bound: boolean): string {
  if (bound) return `原规则下项目平均得分 ${toTenth(average)} 分`
  if (average < 60) return `距及格线平均差 ${toTenth(60 - average)} 分`
  const passed = `全班均分 ${toTenth(average)} 分已过及格线`
  return average >= 80 ? passed : `${passed}，距良好线约差 ${toTenth(Math.max(80, average + 5) - average)} 分`
}
