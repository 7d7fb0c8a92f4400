/*
 * Turns the results of a class into figures and picks the students closest to their next grade.
 * Scores are read as numbers first, and entries without one drop out of the counts and means.
 * Judgements come ready-made with the entries: they supply the full marks and the nearest
 * students, while grade counts are worked out from scores and lines.
 */
import { sumOf } from '../../../../kit/numbers.ts'
import { type GradeLine, type GradeTone, type LiveGradeJudgement, lineOf, readNumber } from './judge.ts'

/** One student of the class, with or without a result yet. */
export interface GradeEntry {
  key: string
  name: string
  score?: unknown
  raw?: unknown
  judge?: LiveGradeJudgement | undefined
}

export interface GradeCount {
  label: string
  tone: GradeTone
  count: number
}

/** The class in figures. Rates are fractions of those who have a score. */
export interface GradeBoard {
  tested: number
  total: number | undefined
  counts: readonly GradeCount[]
  goodRate?: number
  passRate?: number
  fullRate?: number
  avgScore?: number
  best?: number
  avgRaw?: number | undefined
}

export interface BoardOptions {
  lines?: readonly GradeLine[] | undefined
  total?: unknown
}

/** Counts and means of a class; with grade lines also how many stand on each. */
export function gradeBoard(entries: readonly GradeEntry[], { lines, total }: BoardOptions = {}): GradeBoard {
  const scored = entries.flatMap((entry) => {
    const score = readNumber(entry.score)
    return score === undefined ? [] : [{ ...entry, score }]
  })
  const tested = scored.length
  const start = { tested, total: readNumber(total), counts: [] }
  // Without a score the means would divide by zero and the best would be minus infinity, so those
  // figures are left out.
  if (!tested) return start

  const scores = scored.map(({ score }) => score)
  // This mean has its own divisor: a student with a score but no readable raw result does not pull
  // it down.
  const raws = scored.map(({ raw }) => readNumber(raw)).filter((raw) => raw !== undefined)
  const board = {
    ...start,
    avgScore: Math.round(mean(scores) * 10) / 10,
    best: Math.max(...scores),
    avgRaw: raws.length ? mean(raws) : undefined,
  }
  if (lines?.length) {
    const counts = lines.map((line) => ({
      label: line.label,
      tone: line.tone,
      count: scores.filter((score) => lineOf(score, lines) === line).length,
    }))
    const share = (part: readonly GradeCount[]) => part.reduce((sum, { count }) => sum + count, 0) / tested
    // Relies on lines listed best first with the failing one last: counts of 0, 1, 2 and 1 among
    // four students give 0.25 and 0.75.
    return { ...board, counts, goodRate: share(counts.slice(0, 2)), passRate: share(counts.slice(0, -1)) }
  }
  const full = scored.filter((entry) => entry.judge?.full).length
  return {
    ...board,
    fullRate: full / tested,
    counts: [
      { label: '满分', tone: 'good', count: full },
      { label: '未满分', tone: 'info', count: tested - full },
    ],
  }
}

/** Who is one step below the next grade, the nearest first. */
export function nearMisses<Entry extends GradeEntry>(entries: readonly Entry[], limit = 5): Entry[] {
  return entries
    .flatMap((entry) => {
      const next = entry.judge?.next
      // The gap is measured against the target, so results of different size compare: 1 short of
      // 40 is 0.025, 19 short of 60 about 0.32. A target of 0 divides by 1 instead.
      return next && next.steps <= 1 ? [{ entry, distance: next.gap / (Math.abs(next.target) || 1) }] : []
    })
    .sort((a, b) => a.distance - b.distance)
    .slice(0, limit)
    .map(({ entry }) => entry)
}

function mean(numbers: readonly number[]): number {
  return sumOf(numbers) / numbers.length
}
