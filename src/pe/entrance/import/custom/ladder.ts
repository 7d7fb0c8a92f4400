import { isSet } from '../../../../kit/plain-data.ts'
import type { UnitCode } from '../../../standard-file/words.ts'
import type { Rung } from '../../standard.ts'
import { cellText, numberOf, type StandardSheetRow, writtenLadderOf } from '../cells.ts'
import { ambiguousSecondsNote, toSeconds } from '../seconds.ts'
import type { RowReport } from './messages.ts'

interface Reading {
  unit: UnitCode | null
  /** A project of several minutes, for which "3.40" is hardly meant as seconds. */
  mayBeLongRun: boolean
}

/** The rungs that can be read, as numbers, in the order of the row. */
export function readLadder(
  row: StandardSheetRow,
  { unit, mayBeLongRun }: Reading,
  report: RowReport,
): Rung[] {
  const rungs: Rung[] = []
  let hasIllegal = false
  for (const [written, writtenScore] of writtenLadderOf(row)) {
    const score = numberOf(writtenScore)
    if (!isSet(written) || Number.isNaN(score)) {
      if (!hasIllegal) report.error('存在非法分档')
      hasIllegal = true
      continue
    }
    const raw = rawOf(written, unit)
    if (Number.isNaN(raw)) {
      report.error(`${score}分不是有效成绩：${cellText(written)}`)
      continue
    }
    const doubt = unit === 's' && mayBeLongRun && ambiguousSecondsNote(written)
    if (doubt) report.warning(`${score}分${doubt}`)
    rungs.push([raw, score])
  }
  return rungs
}

/** The score of a result that reaches no rung; nothing when the row gives none, or one that is refused. */
export function readFloor(cell: unknown, rungs: readonly Rung[], full: number, report: RowReport) {
  if (cellText(cell) === '') return undefined
  const refusal = floorRefusal(cell, rungs, full)
  if (!refusal) return numberOf(cell)
  report.error(refusal)
  return undefined
}

/** Reports each rung that leaves the range of scores or contradicts the one before it. */
export function checkLadder(
  rungs: readonly Rung[],
  full: number,
  direction: string,
  report: RowReport,
): void {
  const ascending = [...rungs].sort(([a], [b]) => a - b)
  for (const [index, [raw, score]] of ascending.entries()) {
    if (score < 0 || score > full) report.error('档位分值超出项目满分')
    const before = ascending[index - 1]
    if (!before) continue
    const [rawBefore, scoreBefore] = before
    if (raw === rawBefore && score !== scoreBefore) report.error('同一成绩对应冲突分数')
    const runsBackwards =
      (direction === 'lower_is_better' && score > scoreBefore) ||
      (direction === 'higher_is_better' && score < scoreBefore)
    if (runsBackwards) report.error('分档与计分方向矛盾，请核对')
  }
}

/** NaN without a rung. */
export function highestScore(rungs: readonly Rung[]): number {
  return rungs.length > 0
    ? rungs.reduce((highest, [, score]) => Math.max(highest, score), -Infinity)
    : Number.NaN
}

function rawOf(written: unknown, unit: UnitCode | null): number {
  if (unit !== 's' && unit !== 'minsec') return numberOf(written)
  return toSeconds(written, unit === 'minsec') ?? Number.NaN
}

function floorRefusal(cell: unknown, rungs: readonly Rung[], full: number): string | undefined {
  const floor = numberOf(cell)
  const lowest = rungs.reduce((least, [, score]) => Math.min(least, score), Infinity)
  if (Number.isNaN(floor)) return `例外分不是有效数字：${cellText(cell)}`
  if (floor < 0) return '例外分不能为负数'
  if (floor > full) return `例外分超出项目满分 ${full}`
  return floor >= lowest ? `例外分必须低于最低档分值（当前最低 ${lowest} 分）` : undefined
}
