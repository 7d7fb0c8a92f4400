import type { OwnerIds, ResubmitOptions } from '../../../hub/records.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import type { Turn } from '../../../score-page/turn.ts'
import type { Round } from '../../../timing/run-roster/round.ts'

/** One class going through one item. The members of what is stored in it keep their names and their order. */
export interface ClassTest extends Turn {
  date: string
  /** Names the test; the time in it tells when it began. */
  sessionId: string
  /** The students with a score, in the order in which they got it. */
  rows: readonly ClassTestRow[]
  /** What was typed and not saved, by student. */
  inputs: Readonly<Record<string, string>>
  /** `uid` of the student for whom the stopwatch measured what stands in `inputs`, or empty. */
  timed: string
  /** A result that was measured before anybody was chosen for it. */
  unassigned: string
  /** Times of a heat in finish order, until they are somebody's score. */
  laps: Round
}

export interface ClassTestRow {
  student_uid: string
  name: string
  /** As saved last. */
  score: number
  /** The first score, then its corrections. None in tests of earlier versions. */
  operations: readonly ClassScoreOperation[]
}

/** A score or correction as its test keeps it, from before it is handed over. */
export interface ClassScoreOperation extends NumberedRecord<ScorePayload> {
  /** The outbox has had it. */
  queued: boolean
  /** The teacher gives up this correction, which the computer refused. */
  cancel?: ClassScoreCancelRequest
}

export interface ClassScoreCancelRequest extends ResubmitOptions {
  payload: CancelPayload
  queued: boolean
  /** The correction was booked after all: there is nothing left to give up. */
  superseded?: true
}

export interface ScoreHead {
  className: string
  classId: string
  peClassId: string
  date: string
  projectName: string
  unit: string
  submission_id: string
  /** Missing in a plain browser, where nobody vouches for the teacher. */
  owner?: OwnerIds
}

export interface Correction {
  /** Number of the first score. */
  target_qid: string
  student_uid: string
  base_revision: number
  base_raw: number
  raw: number
}

export type ScorePayload =
  | (ScoreHead & { scores: [{ student_uid: string; name: string; score: number }] })
  | (ScoreHead & { correction: Correction })

export type CancelPayload = ScoreHead & { cancel_correction: { qid: string } & Correction }

/** A student as the test shows them. */
export interface Pupil {
  uid: string
  name: string
  number: string
  gender: string
  /** Nobody else in the class has this `uid`: only then a score can be given to the student. */
  certain: boolean
}

export function freshTest(date: string, sessionId: string): ClassTest {
  return {
    date,
    sessionId,
    rows: [],
    current: '',
    interrupted: null,
    inputs: {},
    timed: '',
    unassigned: '',
    laps: [],
  }
}

/** What stands in the entry field. */
export const typedText = ({ current, inputs, unassigned }: ClassTest): string =>
  current ? (inputs[current] ?? '') : unassigned

export function withTyped(test: ClassTest, uid: string, text: string): ClassTest {
  const { [uid]: _, ...others } = test.inputs
  const timed = test.timed === uid ? '' : test.timed
  return { ...test, inputs: text ? { ...others, [uid]: text } : others, timed }
}

/** A time of the stopwatch in the student's field; without one it waits for its runner. */
export const withMeasured = (test: ClassTest, uid: string, time: string): ClassTest =>
  uid ? { ...withTyped(test, uid, time), timed: uid } : { ...test, unassigned: time }

/** The seconds of a single runner, until they are a score; 0 without any. */
export const measuredSeconds = ({ inputs, timed, unassigned }: ClassTest): number =>
  Number(unassigned || inputs[timed]) || 0

/** They become a lap, which is saved or given to another runner as those of a heat are. */
export function withTimeAsLap(test: ClassTest): ClassTest {
  const { laps, timed } = test
  const seconds = measuredSeconds(test)
  if (seconds === 0) return test
  const isTaken = rowOf(test, timed) || laps.some(({ key }) => key === timed)
  const lap = { seconds, key: isTaken ? '' : timed }
  return { ...withTyped(test, timed, ''), unassigned: '', laps: [...laps, lap] }
}

export const rowOf = ({ rows }: Pick<ClassTest, 'rows'>, uid: string): ClassTestRow | undefined =>
  rows.find(({ student_uid }) => student_uid === uid)

export function withRow(test: ClassTest, row: ClassTestRow): ClassTest {
  const known = rowOf(test, row.student_uid)
  return { ...test, rows: known ? test.rows.map((one) => (one === known ? row : one)) : [...test.rows, row] }
}

/** The student as teachers call them, by number and name; a long number tells nobody apart at a glance. */
export function pupilLabel({ number, name }: Pick<Pupil, 'number' | 'name'>): string {
  const short = number.trim()
  return short.length > 0 && short.length < 10 ? `${short}号 ${name}` : name
}
