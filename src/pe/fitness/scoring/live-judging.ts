import type { GradeWord, ItemKey } from '../items.ts'
import type { FitnessRecord } from '../record.ts'
import { toTenth } from '../rounding.ts'
import { gradeOfScore } from './totals.ts'

/** Results and scores of students already in a batch, by rising result. */
export interface ScoreMap {
  pts: (readonly [raw: number, score: number])[]
  n: number
}

/** Fewer results than this say too little about a table. */
const MIN_FIT = 8

/** What a batch tells of an item's unknown table; null with too few results. Pass the records of one grade. */
export function fitItemScoreMap(
  records: readonly FitnessRecord[],
  item: ItemKey,
  gender?: number | null,
): ScoreMap | null {
  const pts = records
    .filter((record) => !gender || !record.gender || record.gender === gender)
    .flatMap((record) => {
      const { raw, score } = record.items?.[item] ?? {}
      return raw == null || score == null || raw <= 0 ? [] : [[raw, score] as const]
    })
    .sort(([a], [b]) => a - b)
  return pts.length < MIN_FIT ? null : { pts, n: pts.length }
}

export interface LiveScore {
  score: number
  grade: GradeWord
  /** The result lies outside what the batch holds; its score is that of the nearest end. */
  beyond: boolean
}

/** The score that a new result would have among those already in the batch. */
export function judgeByMap(
  map: ScoreMap | null | undefined,
  raw: number | null | undefined,
): LiveScore | null {
  const first = map?.pts[0]
  const last = map?.pts.at(-1)
  if (!map || raw == null || !first || !last) return null
  const judged = (score: number, beyond: boolean) => ({ score, grade: gradeOfScore(score), beyond })
  if (raw <= first[0]) return judged(first[1], raw < first[0])
  if (raw >= last[0]) return judged(last[1], raw > last[0])
  const next = map.pts.findIndex(([known]) => known >= raw)
  const [fromRaw, fromScore] = map.pts[next - 1] ?? first
  const [toRaw, toScore] = map.pts[next] ?? last
  const share = (raw - fromRaw) / (toRaw - fromRaw)
  return judged(toTenth(fromScore + share * (toScore - fromScore)), false)
}

const WORST_LAST: readonly unknown[] = ['优', '良', '及', '不及'] satisfies GradeWord[]

/** Whether a result differs from the student's previous one by so much that it wants a second look. */
export function deviationLevel(
  _item: ItemKey,
  previous: number | null | undefined,
  present: number | null | undefined,
  previousGrade?: string | null,
  presentGrade?: string | null,
): boolean {
  if (!previous || present == null) return false
  // Sit and reach goes below zero.
  if (Math.abs(present - previous) / Math.abs(previous) > 0.2) return true
  const [from, to] = [WORST_LAST.indexOf(previousGrade), WORST_LAST.indexOf(presentGrade)]
  return from >= 0 && to >= 0 && Math.abs(from - to) >= 2
}
