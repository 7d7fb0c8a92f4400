/*
 * Turns the rows of a test and their standings into records for the list. Rows without a standing
 * drop out; the rest are sorted by urgency and given their text and buttons. Score and buttons
 * come from the standing, not the row, so they follow what was confirmed or refused.
 */
import type { Verdict } from '../../../recording/sending/receipts.ts'
import type { ScoreListAction, ScoreListRecord } from '../../../score-entry/list/score-list.tsx'
import { scoreText } from '../entry/results.ts'
import { type ClassTestRow, type Pupil, pupilLabel } from '../test/class-test.ts'
import type { RowStanding } from './standing.ts'

/** What needs the teacher comes first. */
const ORDER: readonly Verdict[] = ['failed', 'unknown', 'queued', 'local', 'received', 'committed']

/** The scores of a test as the list shows them, each with the steps that are left. */
export function scoreRecords(
  rows: readonly ClassTestRow[],
  standings: ReadonlyMap<string, RowStanding>,
  pupils: readonly Pupil[],
  unit: string,
): ScoreListRecord[] {
  const listed = rows.flatMap((row) => {
    const standing = standings.get(row.student_uid)
    return standing ? [{ row, standing }] : []
  })
  // `sort` works in place, but on the new array from `flatMap`, so `rows` keeps its order. It is
  // stable: students with the same state stay in row order.
  return listed
    .sort((one, other) => ORDER.indexOf(one.standing.state) - ORDER.indexOf(other.standing.state))
    .map(({ row, standing }) => {
      const pupil = pupils.find(({ uid, certain }) => certain && uid === row.student_uid)
      return {
        studentUid: row.student_uid,
        name: pupil ? pupilLabel(pupil) : row.name,
        raw: standing.shown === undefined ? '—' : scoreText(standing.shown, unit),
        unit,
        state: standing.state,
        statusText: standing.words,
        actions: actionsFor(standing),
      }
    })
}

function actionsFor({ active, refused, shown }: RowStanding): ScoreListAction[] {
  const last = active.at(-1)?.qid
  const receipt = refused?.qid ?? last
  // A refusal goes first. With a1 committed and a2 refused, the list shows the score of a1, while
  // both buttons point to a2.
  const next = refused
    ? { act: 'retry', label: '重新发送', recordId: refused.qid }
    : shown === undefined
      ? { act: 'enter', label: '补录' }
      : { act: 'fix', label: '更正', recordId: last }
  return receipt ? [next, { act: 'receipt', label: '查看回执', recordId: receipt }] : [next]
}
