import { textOf } from '../../../../../kit/plain-data.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import { type InLine, type Turn, turnAfter, turnFound, turnTo } from '../../../score-page/turn.ts'
import type { GroupChoice } from '../../../timing/run-roster/adapter.ts'
import type { Round } from '../../../timing/run-roster/round.ts'
import type { Pupil } from './pupils.ts'

/** One student's result, as it is kept and sent. */
export interface TermEndScoreRow {
  student_uid: string
  name: string
  className: string
  gender: unknown
  /** As it was entered; the computer reads and scores it. */
  raw: string
}

export interface FinalPayload {
  className: string
  classId: string
  date: string
  sid: string
  batchId: string
  batchName: string
  itemName: string
  unit: string
  rows: readonly TermEndScoreRow[]
}

export type Submission = NumberedRecord<FinalPayload>

/** Everything that is entered for one class and one item of an exam. */
export interface Sheet extends Turn {
  /** Of the task that it was filled under; null without one. */
  taskRevision: number | null
  taskRuleFingerprint: string | null
  /** The sorted keys of the class. */
  ids: readonly string[]
  /** What its results are booked for. */
  date: string
  /** The teacher has set that date; else it is the day on which the first of the sheet was entered. */
  dateChosen: boolean
  /** Saved, and not known to be in the outbox; a student's newest only. */
  pending: readonly TermEndScoreRow[]
  /** In the outbox, or beyond it. */
  recorded: readonly TermEndScoreRow[]
  /** The records that carry the pending rows, oldest first. */
  unsent: readonly Submission[]
  /** By student, which record carried the recorded row. */
  carriers: ReadonlyMap<string, { qid: string; sid: string }>
  /** The saved result, while it stands in the field untouched: the next digit replaces it. */
  rawValue: string | null
  input: string
  laps: Round
  runGroup: GroupChoice | null
}

/** A sheet that holds nothing is of the day on which it is filled in, unless the teacher has set another. */
export function followsDay({ pending, recorded, unsent, laps, input, dateChosen }: Sheet): boolean {
  const isEmpty = pending.length + recorded.length + unsent.length + laps.length === 0 && !input.trim()
  return isEmpty && !dateChosen
}

export const rowKey = ({ student_uid, name }: TermEndScoreRow): string => student_uid || name

export function scoreRow({ uid, student }: Pupil, raw: string): TermEndScoreRow {
  return {
    student_uid: uid,
    name: textOf(student.name),
    className: textOf(student.className || student['class_name']),
    gender: student.gender || student['sex'] || '',
    raw,
  }
}

/** The student's newest result on the phone. A name that two students share is nobody's. */
export function rowOf(
  { pending, recorded }: Pick<Sheet, 'pending' | 'recorded'>,
  { key, uid, certain }: Pupil,
): TermEndScoreRow | undefined {
  const isTheirs = (row: TermEndScoreRow) => rowKey(row) === key
  return uid || certain ? (pending.find(isTheirs) ?? recorded.find(isTheirs)) : undefined
}

/** What stands in the field is not saved for the student whose turn it is. */
export function hasUnsaved(sheet: Sheet, current: Pupil | undefined): boolean {
  const typed = sheet.input.trim()
  return typed !== '' && !(current?.certain && rowOf(sheet, current)?.raw === typed)
}

export function withPending(sheet: Sheet, rows: readonly TermEndScoreRow[]): Sheet {
  return { ...sheet, pending: replaced(sheet.pending, rows) }
}

/** The pending rows that no record carries yet. */
export function unnumbered({ pending, unsent }: Sheet): TermEndScoreRow[] {
  const carried = new Map(unsent.flatMap(({ payload }) => payload.rows.map((row) => [rowKey(row), row.raw])))
  return pending.filter((row) => carried.get(rowKey(row)) !== row.raw)
}

/** The outbox has the record: its rows are recorded, and stay pending only where a newer result waits. */
export function withGiven(sheet: Sheet, { qid, payload: { rows, sid } }: Submission): Sheet {
  const unsent = sheet.unsent.filter((record) => record.qid !== qid)
  const waiting = new Set(unsent.flatMap(({ payload }) => payload.rows.map(rowKey)))
  const given = new Map(rows.map((row) => [rowKey(row), row.raw]))
  return {
    ...sheet,
    unsent,
    pending: sheet.pending.filter((row) => waiting.has(rowKey(row)) || given.get(rowKey(row)) !== row.raw),
    recorded: replaced(sheet.recorded, rows),
    carriers: new Map([...sheet.carriers, ...rows.map((row) => [rowKey(row), { qid, sid }] as const)]),
  }
}

/** Without the student's pending result. Others that were to travel with it need a new record. */
export function withoutPending(sheet: Sheet, key: string): Sheet {
  const isOthers = (row: TermEndScoreRow) => rowKey(row) !== key
  return {
    ...emptiedFor(sheet, key),
    pending: sheet.pending.filter(isOthers),
    unsent: sheet.unsent.filter(({ payload }) => payload.rows.every(isOthers)),
  }
}

export function withoutRecorded(sheet: Sheet, key: string): Sheet {
  return {
    ...(sheet.rawValue === null ? sheet : emptiedFor(sheet, key)),
    recorded: sheet.recorded.filter((row) => rowKey(row) !== key),
    carriers: new Map([...sheet.carriers].filter(([student]) => student !== key)),
  }
}

/** It is this student's turn, and the field shows what is saved for them. */
export function turnedTo(sheet: Sheet, pupil: Pupil): Sheet {
  const saved = rowOf(sheet, pupil)?.raw
  const turn = turnTo(sheet, placeIn(sheet, pupil))
  return { ...sheet, ...turn, rawValue: saved ?? null, input: saved ?? '' }
}

/** The turn passes on from a student who has a result by now. The field is empty. */
export function turnedOn(sheet: Sheet, pupils: readonly Pupil[]): Sheet {
  return emptied({ ...sheet, ...turnAfter(sheet, lineOf(sheet, pupils)) })
}

/** The sheet as an earlier visit has left it. */
export function turnedBack(sheet: Sheet, pupils: readonly Pupil[]): Sheet {
  const current = pupils.find(({ key }) => key === sheet.current)
  const isUnderWay = current && turnFound(sheet, lineOf(sheet, pupils)).current
  return isUnderWay || hasUnsaved(sheet, current) ? sheet : turnedToFirstOf(sheet, pupils)
}

/** It is the turn of the first of these who has no result. The field is empty. */
export function turnedToFirstOf(sheet: Sheet, pupils: readonly Pupil[]): Sheet {
  const next = lineOf(sheet, pupils).find(({ free }) => free)
  return emptied({ ...sheet, current: next?.key ?? '', interrupted: null })
}

const placeIn = (sheet: Sheet, pupil: Pupil): InLine => ({
  key: pupil.key,
  free: pupil.certain && !rowOf(sheet, pupil),
})

const lineOf = (sheet: Sheet, pupils: readonly Pupil[]) => pupils.map((pupil) => placeIn(sheet, pupil))

const emptied = (sheet: Sheet): Sheet => ({ ...sheet, rawValue: null, input: '' })

const emptiedFor = (sheet: Sheet, key: string): Sheet => (sheet.current === key ? emptied(sheet) : sheet)

function replaced(rows: readonly TermEndScoreRow[], newer: readonly TermEndScoreRow[]): TermEndScoreRow[] {
  const keys = new Set(newer.map(rowKey))
  return [...rows.filter((row) => !keys.has(rowKey(row))), ...newer]
}
