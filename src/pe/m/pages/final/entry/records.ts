/*
 * Turns standings into the rows that the score lists show, and counts those rows into a summary.
 * The summary works on finished rows rather than on standings, so both always speak of the same
 * set; only the class size comes from outside. The hint about the computer is worded separately,
 * from the computer's own rows.
 */
import { textOf } from '../../../../../kit/plain-data.ts'
import type { ScoreListRecord } from '../../../score-entry/list/score-list.tsx'
import { statusLabels } from '../../../score-entry/list/status.ts'
import type { ScoreListSummary } from '../../../score-entry/list/summary.ts'
import { computerValue } from '../../../score-entry/readback/merge-text.ts'
import { type ExamItem, isGraded } from '../work/exams.ts'
import { distinctName, type Pupil } from '../work/pupils.ts'
import type { Standing } from '../work/standings.ts'
import { unitLabel } from './results.ts'

/** The results as lists show them: what has not left the phone, what has, and what only the computer holds. */
export function finalScoreRecords(
  standings: readonly Standing[],
  item: ExamItem,
  pupils: readonly Pupil[],
): ScoreListRecord[] {
  // Pending is asked first, so a standing with both pending and row ranks 0, one with only a row
  // 1, and one with neither 2. The sort is stable and works on a copy: inside a rank the given
  // order stays, and the caller's array is untouched.
  const rank = ({ row, pending }: Standing) => (pending ? 0 : row ? 1 : 2)
  return [...standings]
    .sort((a, b) => rank(a) - rank(b))
    .map((standing) => {
      const { pupil, row, pending, state } = standing
      const correct = { act: 'correct', recordId: pupil.key, label: '更正' }
      const remove = { act: 'remove', recordId: pupil.key, label: '移除' }
      return {
        studentUid: pupil.key,
        name: distinctName(pupil, pupils),
        raw: resultText(standing, item),
        state,
        statusText: statusLabels[state],
        actions: pending ? [correct, remove] : row && [correct],
      }
    })
}

export function finalScoreSummary(records: readonly ScoreListRecord[], classSize: number): ScoreListSummary {
  const having = (...states: string[]) => records.filter(({ state = '' }) => states.includes(state)).length
  // With 32 records for a class of 30, remaining is 0, not -2. A record without a state is not
  // queued but still counts as unsettled.
  return {
    entered: records.length,
    remaining: Math.max(0, classSize - records.length),
    queued: having('local', 'queued'),
    unsettled: records.length - having('committed'),
  }
}

/** How far the counts rest on what the computer holds. */
export function finalComputerHint(rows: readonly unknown[] | undefined): string {
  if (!rows) return '仅统计手机，未核对电脑'
  return rows.length > 0 ? '' : '电脑上还没有这次考试的成绩，人数只按手机计'
}

/** The computer's score stands only beside the very result that it was given for. */
function resultText({ row, there }: Standing, item: ExamItem): string {
  if (!row) return there.map((one) => computerValue(one, { domain: 'final', unit: item.unit })).join('、')
  const result = isGraded(item) ? row.raw : `${row.raw} ${unitLabel(item.unit)}`.trim()
  // The match is on exact text, so a score given for "8.5" is not shown beside "8.50".
  const score = there.find((one) => textOf(one.score) && textOf(one.raw) === row.raw)?.score
  return score === undefined ? result : `${result} · ${textOf(score)}分`
}
