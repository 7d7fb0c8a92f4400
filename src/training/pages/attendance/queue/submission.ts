/*
 * Checks the marks a teacher wants to set, builds the request body from them and compares such
 * bodies with each other. payloadOf comes first and throws an AttendanceError, so bad input is
 * neither stored nor sent. The queue then uses the comparisons to recognise a repeated submission,
 * to send older overlapping ones first and to drop those that later ones replace.
 */
import { isSet } from '../../../../kit/plain-data.ts'
import { cloudDay, DAY_MS, dayBoundsOf, type HalfDay } from '../../../../kit/time/cloud-days.ts'
import type { AttendanceStatus } from '../../../api/endpoints/attendance.ts'
import { currentSession } from '../../../catalogue/attendance-schedule.ts'
import { todayBucketUtc8 } from '../../../catalogue/utc8-dates.ts'
import { AttendanceError } from './errors.ts'

/** The cloud refuses a change when its record is no longer this one. */
export interface RecordSnapshot {
  id: string
  status: AttendanceStatus
  modifiedAt: number | null
  checkInTime: number | null
}

export interface WantedMark {
  athleteId: string
  status: AttendanceStatus
  /** Null: the teacher saw no record. */
  expected?: RecordSnapshot | null
}

export interface Submission {
  date: string
  session: HalfDay
  items: readonly WantedMark[]
}

/** The request's body. */
export interface Payload {
  session: HalfDay
  items: (WantedMark & { date: string })[]
}

const STATUSES: readonly string[] = ['on_time', 'late', 'absent', 'leave']
const MOST_ITEMS = 200
const DAYS_BACK = 30

export function attendanceDefaults(now = Date.now()): Pick<Submission, 'date' | 'session'> {
  return { date: cloudDay(now), session: currentSession(now) }
}

/** The first and the last day for which marks are taken. */
export function backFillWindow(now: number): { min: string; max: string } {
  // Both ends count, so the window spans 31 days: on 2026-03-31 it runs from 2026-03-01 to that
  // day.
  return { min: cloudDay(todayBucketUtc8(now) - DAYS_BACK * DAY_MS), max: cloudDay(now) }
}

export const isHalfDay = (value: unknown): value is HalfDay => value === 'morning' || value === 'afternoon'

/** Fails with the first thing that the cloud would refuse. */
export function payloadOf({ date, session, items }: Submission, now: number): Payload {
  if (!isHalfDay(session)) throw invalid('时段只能是上午或下午')
  const bounds = dayBoundsOf(date)
  // Turning the start back into a day catches dates that exist only in form: 2026-02-30 cannot
  // come back as itself.
  if (!bounds || cloudDay(bounds.start) !== date) throw invalid('日期无效')
  const { min, max } = backFillWindow(now)
  // Plain string comparison is enough because year, month and day stand in that order with fixed
  // widths.
  if (date < min || date > max) throw new AttendanceError('window')
  if (!Array.isArray(items) || items.length === 0 || items.length > MOST_ITEMS) throw invalid('学生人数无效')

  const seen = new Set<string>()
  const itemOf = ({ athleteId, status, expected }: WantedMark) => {
    if (typeof athleteId !== 'string' || !athleteId || seen.has(athleteId)) throw invalid('学生重复或缺失')
    seen.add(athleteId)
    if (!STATUSES.includes(status)) throw new AttendanceError('invalid_status')
    // An absent expected stays absent, while null is passed on as the statement that no record was
    // seen.
    return { athleteId, status, date, ...(expected !== undefined && { expected: checked(expected) }) }
  }
  return { session, items: items.map(itemOf) }
}

export function isSameSubmission(one: Payload, other: Payload): boolean {
  return canonicalForm(one) === canonicalForm(other)
}

/** Whether both set some athlete's mark of the same half day. */
export function overlaps(one: Payload, other: Payload): boolean {
  const taken = new Set(slotsOf(other))
  return slotsOf(one).some((slot) => taken.has(slot))
}

/** Whether the later ones set every one of its marks anew. */
export function isSuperseded(payload: Payload, later: readonly Payload[]): boolean {
  const taken = new Set(later.flatMap(slotsOf))
  // The length check matters because every is true for an empty list, which would count as
  // replaced. The later payloads work together: marks for x and y are superseded when one later
  // submission sets x and another sets y.
  return payload.items.length > 0 && slotsOf(payload).every((slot) => taken.has(slot))
}

function checked(expected: RecordSnapshot | null): RecordSnapshot | null {
  if (expected === null) return null
  const { id, status, modifiedAt, checkInTime } = expected
  // Null stands for a time that the record lacks; NaN and infinite values are refused, as JSON
  // would turn them into null.
  const timesFit = [modifiedAt, checkInTime].every((time) => time === null || Number.isFinite(time))
  if (!isSet(id) || !STATUSES.includes(status) || !timesFit) throw invalid('原记录快照无效')
  return { id, status, modifiedAt, checkInTime }
}

/**
 * A slot is one athlete's half day, such as morning|2026-03-02|x. The status is left out, so two
 * different marks for it still collide.
 */
function slotsOf({ session, items }: Payload): string[] {
  return items.map(({ date, athleteId }) => `${session}|${date}|${athleteId}`)
}

/**
 * Sorting a copy by athlete makes the order of selection irrelevant and leaves the payload
 * untouched. A missing expected is written as null, so those two compare as equal here although
 * the request tells them apart.
 */
function canonicalForm({ session, items }: Payload): string {
  const rows = [...items]
    .sort((one, other) => one.athleteId.localeCompare(other.athleteId))
    .map(({ athleteId, status, date, expected = null }) => [athleteId, status, date, expected])
  return JSON.stringify([session, rows])
}

function invalid(detail: string): AttendanceError {
  return new AttendanceError('invalid_input', { detail })
}
