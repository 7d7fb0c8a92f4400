import { computed, type ReadonlySignal } from '@preact/signals'
import { textOf } from '../../../../../kit/plain-data.ts'
import { normGradeText } from '../../../../final/scoring/grade-words.ts'
import { parseRaw } from '../../../../final/scoring/raw-result.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { isWaiting, type Verdict, verdictOf } from '../../../recording/sending/receipts.ts'
import type { ComputerScoreRow } from '../../../score-entry/readback/merge-text.ts'
import type { ComputerRows } from '../../../score-page/computer-rows.ts'
import type { Book } from './book.ts'
import { type ExamItem, isGraded } from './exams.ts'
import type { Pupil } from './pupils.ts'
import { rowOf, type TermEndScoreRow } from './sheet.ts'

/** Where the result of one student stands who has one, on the phone or at the computer. */
export interface Standing {
  pupil: Pupil
  /** The newest on the phone. */
  row: TermEndScoreRow | undefined
  /** It has not reached the outbox. */
  pending: boolean
  /** The record that took it there. */
  qid: string
  state: Verdict
  /** What the computer holds of the student, which may be an earlier result. */
  there: readonly ComputerScoreRow[]
}

interface Deps {
  hub: Pick<MHub, 'receipt'>
  destination: string
  book: Book
  pupils: ReadonlySignal<readonly Pupil[]>
  computer: ComputerRows
  /** Changes whenever a stored receipt may have changed. */
  news: ReadonlySignal<number>
}

/** By student key, in the order of the class. */
export function followStandings(deps: Deps): ReadonlySignal<ReadonlyMap<string, Standing>> {
  const { hub, destination, book, pupils, computer, news } = deps
  // Each by itself, so that a typed key recomputes none of them.
  const pending = computed(() => book.sheet.value.pending)
  const recorded = computed(() => book.sheet.value.recorded)
  const carriers = computed(() => book.sheet.value.carriers)

  function standingOf(pupil: Pupil): Standing {
    const row = rowOf({ pending: pending.value, recorded: recorded.value }, pupil)
    const there = computer.of(pupil.student.student_uid)
    const standing = { pupil, row, there, pending: false, qid: '' }
    if (!row) return { ...standing, state: 'committed' }
    if (pending.value.includes(row)) return { ...standing, pending: true, state: 'queued' }

    const { qid = '', sid = '' } = carriers.value.get(pupil.key) ?? {}
    const item = book.item.value
    const booked = sid && { businessId: `final:${book.exam.value.id}:${item.name}:${sid}` }
    const verdict = verdictOf({ qid, type: 'final', destination, ...booked }, qid ? hub.receipt(qid) : null)
    const isMirrored = there.some(({ raw }) => isSameResult(item, raw, row.raw))
    return { ...standing, qid, state: isMirrored ? 'committed' : verdict }
  }

  return computed(() => {
    news.value
    const having = pupils.value.map(standingOf).filter(({ row, there }) => row || there.length > 0)
    return new Map(having.map((standing) => [standing.pupil.key, standing]))
  })
}

/** The student's result as text: the phone's, or else the computer's. */
export const resultOf = ({ row, there }: Standing): string =>
  row?.raw ?? there.map(({ raw }) => textOf(raw)).find(Boolean) ?? ''

/** The records whose fate is not settled. */
export function waitingOf(standings: ReadonlyMap<string, Standing>): string[] {
  const waiting = [...standings.values()].filter(({ qid, state }) => qid && isWaiting(state))
  return [...new Set(waiting.map(({ qid }) => qid))]
}

/** The records that the computer has booked since its scores were last read. */
export function unmirroredOf(standings: ReadonlyMap<string, Standing>): string[] {
  return [...standings.values()]
    .filter(
      ({ row, state, there }) => row && state === 'committed' && !there.some(({ raw }) => raw === row.raw),
    )
    .map(({ qid }) => qid)
}

function isSameResult(item: ExamItem, there: unknown, here: string): boolean {
  if (isGraded(item)) return normGradeText(there) === normGradeText(here)
  const result = parseRaw(here, item.unit)
  return result !== null && result === parseRaw(there, item.unit)
}
