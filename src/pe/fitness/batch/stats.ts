import { sumOf } from '../../../kit/numbers.ts'
import { entriesOf, type ItemKey } from '../items.ts'
import { type FitnessRecord, personOf } from '../record.ts'
import { toTenth } from '../rounding.ts'

/** The share of records that have a result, by item: the expected ones, or those that occur. */
export function stationProgress(
  records: readonly FitnessRecord[],
  expected?: Readonly<Record<number, readonly ItemKey[]>> | null,
): Partial<Record<ItemKey, number>> {
  const rates: Partial<Record<ItemKey, number>> = {}
  if (!records.length) return rates
  for (const item of Object.values(expected ?? {}).flat()) rates[item] = 0
  for (const record of records) {
    for (const [item, value] of entriesOf(record.items ?? {})) {
      if (value?.raw != null && (!expected || item in rates)) rates[item] = (rates[item] ?? 0) + 1
    }
  }
  for (const [item, count] of entriesOf(rates)) rates[item] = count / records.length
  return rates
}

/** The value that a share q of ascending values lies below, interpolated. */
export function quantileSorted(values: readonly number[], q: number): number | null {
  const position = (values.length - 1) * q
  const base = Math.floor(position)
  const value = values[base]
  if (value === undefined) return null
  return value + (position - base) * ((values[base + 1] ?? value) - value)
}

export interface BoxStats {
  /** All values, outliers included. */
  n: number
  min: number
  max: number
  q1: number
  med: number
  q3: number
  outliers: number[]
}

/** The figures of a box plot; null with fewer than four values. */
export function boxStats(values: readonly unknown[]): BoxStats | null {
  const sorted = values
    .filter((value) => Number.isFinite(value))
    .map(Number)
    .sort((a, b) => a - b)
  const q1 = quantileSorted(sorted, 0.25)
  const med = quantileSorted(sorted, 0.5)
  const q3 = quantileSorted(sorted, 0.75)
  if (sorted.length < 4 || q1 === null || med === null || q3 === null) return null
  const reach = 1.5 * (q3 - q1)
  const inside = (value: number) => value >= q1 - reach && value <= q3 + reach
  const inliers = sorted.filter(inside)
  const outliers = sorted.filter((value) => !inside(value))
  return { n: sorted.length, min: inliers[0] ?? q1, max: inliers.at(-1) ?? q3, q1, med, q3, outliers }
}

/** One student in an earlier and a later batch. */
export interface MatchedPair {
  from: FitnessRecord
  to: FitnessRecord
  /** The later total minus the earlier one. */
  delta?: number | null
}

const NOT_COMPARED: ReadonlySet<ItemKey> = new Set(['bmi', 'rope_skip_bonus', 'height_cm', 'weight_kg'])

/** The average change of each item's score between two batches, largest first. */
export function itemDeltaContribution(
  pairs: readonly MatchedPair[],
): { key: ItemKey; delta: number; n: number }[] {
  const changes = new Map<ItemKey, number[]>()
  for (const { from, to } of pairs) {
    for (const [key, { score: earlier }] of entriesOf(from.items ?? {})) {
      const later = to.items?.[key]?.score
      if (earlier == null || later == null || NOT_COMPARED.has(key)) continue
      const deltas = changes.get(key) ?? []
      deltas.push(later - earlier)
      changes.set(key, deltas)
    }
  }
  return [...changes]
    .map(([key, deltas]) => ({ key, delta: averageOf(deltas) ?? 0, n: deltas.length }))
    .sort((a, b) => Math.abs(b.delta) - Math.abs(a.delta))
}

export interface ObeseCohort {
  n: number
  stillFat: number
  toOver: number
  toNormal: number
  /** Average changes; null when none is known. */
  bmiAvg: number | null
  scoreAvg: number | null
  /** Students whose total fell. */
  worse: number
  list: {
    name: string
    cls: string
    bmiFrom: number | null
    bmiTo: number | null
    gradeTo: string | null
    delta: number | null
  }[]
}

/** What became of the students who were obese in the earlier batch. */
export function obeseCohort(pairs: readonly MatchedPair[]): ObeseCohort {
  const list = pairs
    .filter(({ from }) => from.items?.bmi?.grade === '肥胖')
    .map(({ from, to, delta = null }) => ({
      ...personOf(to),
      bmiFrom: bmiOf(from),
      bmiTo: bmiOf(to),
      gradeTo: to.items?.bmi?.grade ?? null,
      delta,
    }))
  const count = (...words: string[]) => list.filter(({ gradeTo }) => words.includes(gradeTo ?? '')).length
  const bmiChanges = list.flatMap(({ bmiFrom, bmiTo }) =>
    bmiFrom === null || bmiTo === null ? [] : [bmiTo - bmiFrom],
  )
  const scoreChanges = list.flatMap(({ delta }) => delta ?? [])
  return {
    n: list.length,
    stillFat: count('肥胖'),
    toOver: count('超重'),
    toNormal: count('正常', '低体重'),
    bmiAvg: averageOf(bmiChanges),
    scoreAvg: averageOf(scoreChanges),
    worse: scoreChanges.filter((change) => change < 0).length,
    list,
  }
}

/** Imported batches keep only the rounded BMI. */
const bmiOf = ({ items }: FitnessRecord) => items?.bmi?.raw ?? items?.bmi?.value ?? null

function averageOf(values: readonly number[]): number | null {
  return values.length ? toTenth(sumOf(values) / values.length) : null
}
