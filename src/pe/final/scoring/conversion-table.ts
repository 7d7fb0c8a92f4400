import { fieldsOf, listOf } from '../../../kit/plain-data.ts'
import { normGradeText } from './grade-words.ts'
import { numberOf } from './values.ts'

/** The empty key holds the ladder for either sex. */
export const SEX_KEYS = ['男', '女', ''] as const

export type SexKey = (typeof SEX_KEYS)[number]

/** A threshold in the item's unit, or a grade word, and what it scores. */
export type Rung = readonly [result: number | string, score: number]

export type ConversionTable = Readonly<Partial<Record<SexKey, readonly Rung[]>>>

export interface LadderStep {
  score: number
  /** Null for a result off the ladder. */
  threshold: number | null
}

/** The usable rows of a table, thresholds ascending and each grade word once; null when none is left. */
export function normalizeTable(table: unknown, graded: boolean): ConversionTable | null {
  const given = fieldsOf(table)
  const ladders = SEX_KEYS.flatMap((sex) => {
    const rows = listOf(given[sex]).map(listOf)
    const ladder = graded ? gradedLadder(rows) : measureLadder(rows)
    return ladder.length > 0 ? [[sex, ladder] as const] : []
  })
  return ladders.length > 0 ? Object.fromEntries(ladders) : null
}

/** The ladders that a table has, always in the same order. */
export function laddersOf(table: ConversionTable | null): [SexKey, readonly Rung[]][] {
  return SEX_KEYS.flatMap((sex) => {
    const ladder = table?.[sex]
    return ladder ? [[sex, ladder]] : []
  })
}

/** The best step that a result reaches, in whatever order the rows stand. Off the ladder it scores 0. */
export function lookupLadder(
  rows: readonly Rung[] | null | undefined,
  raw: unknown,
  lowerBetter: boolean,
): LadderStep | null {
  const result = numberOf(raw)
  if (!rows?.length || result === null) return null
  const better = lowerBetter ? -1 : 1
  let best: LadderStep = { score: 0, threshold: null }
  for (const row of rows) {
    const threshold = numberOf(row?.[0])
    if (threshold === null || threshold * better > result * better) continue
    const score = row[1]
    const gain = best.threshold === null ? 1 : (threshold - best.threshold) * better
    if (gain > 0 || (gain === 0 && score > best.score)) best = { score, threshold }
  }
  return best
}

/** The rungs that give an earlier rung's grade word another score, with that first score. */
export function gradeConflicts(ladder: readonly Rung[]): { word: string; first: number; score: number }[] {
  const firstScores = new Map<string, number>()
  return ladder.flatMap(([result, score]) => {
    const word = normGradeText(result)
    const first = firstScores.get(word) ?? score
    firstScores.set(word, first)
    return first === score ? [] : [{ word, first, score }]
  })
}

function gradedLadder(rows: readonly (readonly unknown[])[]): Rung[] {
  const scores = new Map<string, number>()
  for (const row of rows) {
    const word = normGradeText(row[0])
    const score = numberOf(row[1])
    if (word && score !== null && !scores.has(word)) scores.set(word, score)
  }
  return [...scores]
}

function measureLadder(rows: readonly (readonly unknown[])[]): Rung[] {
  return rows
    .flatMap((row): [number, number][] => {
      const threshold = numberOf(row[0])
      const score = numberOf(row[1])
      return threshold === null || score === null ? [] : [[threshold, score]]
    })
    .sort((a, b) => a[0] - b[0] || b[1] - a[1])
}
