/*
 * Serves the teacher's attendance register: reading marks, booking them by hand in batches, and
 * checking athletes in by the clock. Both batch routes go through bookBatch, which checks the date
 * and any snapshot before bookByHand writes; check-in takes its own path and derives a status from
 * the current time. The paths meet in markId, which gives an athlete one key per day and session,
 * so each looks up the mark that the other left. Days are stored as text, and asRecord turns them
 * into instants for the caller.
 */
import * as v from 'valibot'
import { cloudDay, DAY_MS, type HalfDay, halfDayAt } from '../../../src/kit/time/cloud-days.ts'
import { dayRangeUtc8, timeStrUtc8 } from '../../../src/training/catalogue/utc8-dates.ts'
import { Refusal } from '../../common/refusal.ts'
import { teacher } from '../accounts/guards.ts'
import { batchOf, day, id, queryNumber } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { requireAthletes } from './athletes.ts'
import { type Mark, markStatuses, marks } from './tables.ts'

/**
 * Both ends count: today and the day 30 days before it are accepted, the day before that is
 * refused.
 */
const DAYS_BACK = 30

/** Who comes after this minute is late, unless the caller names another. */
const CUTOFFS: Record<HalfDay, string> = { morning: '07:30', afternoon: '16:30' }

export const halfDay = v.picklist(['morning', 'afternoon'])
export const clockTime = v.pipe(v.string(), v.isoTime())

const status = v.picklist(markStatuses)
const instant = v.nullable(v.number())
const snapshot = v.strictObject({ id, status, modifiedAt: instant, checkInTime: instant })
/**
 * There are three cases of expected: left out, nothing is compared; null, there must be no mark
 * yet; a snapshot, the stored mark must still equal it.
 */
const item = v.strictObject({ athleteId: id, status, date: v.optional(day), expected: v.nullish(snapshot) })
const dayBatch = v.strictObject({ items: batchOf(item) })
const sessionBatch = v.strictObject({ items: batchOf(item), session: halfDay })
const arrival = v.strictObject({ athleteId: id, status: v.optional(status) })
const arrivals = v.strictObject({
  items: batchOf(arrival),
  session: v.optional(halfDay),
  cutoff: v.optional(clockTime),
  /** Also on a day without training, which this cloud never refuses. */
  force: v.optional(v.boolean()),
})
const span = v.strictObject({ from: v.optional(queryNumber()), to: v.optional(queryNumber()) })

interface Booking {
  school: SchoolDb
  now: number
}

type Place = Pick<Mark, 'athleteId' | 'date' | 'session'>

export const attendanceFamily: Family = {
  name: 'attendance',
  routes: [
    route(
      'GET /attendance',
      { who: teacher, query: span },
      ({ school, query: { from = 0, to = Infinity } }) => ({
        data: school(marks)
          .all()
          .map(asRecord)
          .filter(({ date }) => date >= from && date < to),
      }),
    ),

    route('POST /attendance/batch', { who: teacher, body: dayBatch }, (call) => ({
      count: bookBatch(call, call.body.items, 'morning'),
    })),

    route(
      'POST /attendance/batch-session-v2',
      { who: teacher, body: sessionBatch, operationId: 'required' },
      (call) => {
        const { items, session } = call.body
        return { count: bookBatch(call, items, session), session }
      },
    ),

    route('POST /attendance/check-in', { who: teacher, body: arrivals }, (call) => {
      requireAthletes(call.school, call.body.items)
      return { data: call.body.items.map((one) => asRecord(checkIn(call, one, call.body))) }
    }),
  ],
}

/** Who is here is on time or late by the cloud's own clock, and stays so when checked in again. */
export function checkIn(
  { school, now }: Booking,
  { athleteId, status }: v.InferOutput<typeof arrival>,
  { session = halfDayAt(now), cutoff = CUTOFFS[session] }: Omit<v.InferOutput<typeof arrivals>, 'items'>,
): Mark {
  const place = { athleteId, date: cloudDay(now), session }
  const row = { ...place, id: markId(place) }
  // These two need no clock and skip the look at an earlier mark. A status of on_time or late sent
  // by the caller falls through, and the time decides instead.
  if (status === 'leave' || status === 'absent')
    return school(marks).add({ ...row, status, checkInTime: null })
  const earlier = school(marks).get(row.id)
  // Keeps the first arrival: in at 07:25 and again at 07:40 stays on time with the first instant.
  // An earlier leave or absent passes on and becomes an arrival.
  if (earlier?.status === 'on_time' || earlier?.status === 'late') return earlier
  // The comparison is of text and strict, so a time equal to the cutoff is still on time.
  return school(marks).add({
    ...row,
    status: timeStrUtc8(now) > cutoff ? 'late' : 'on_time',
    checkInTime: now,
  })
}

function bookBatch(booking: Booking, batch: v.InferOutput<typeof item>[], session: HalfDay): number {
  const [today, earliest] = [cloudDay(booking.now), cloudDay(booking.now - DAYS_BACK * DAY_MS)]
  requireAthletes(booking.school, batch)
  for (const { athleteId, status, date = today, expected } of batch) {
    if (date < earliest || date > today) {
      throw new Refusal(422, 'ATTENDANCE_DATE_INVALID', `补签日期须在最近 ${DAYS_BACK} 天内，且不能晚于今天`)
    }
    const place = { athleteId, date, session }
    if (expected !== undefined && !isAsSeen(booking.school(marks).get(markId(place)), expected)) {
      throw new Refusal(409, 'ATTENDANCE_STALE', '原签到记录已变化，请重新读取')
    }
    bookByHand(booking, place, status)
  }
  // Counts items, so two for the same athlete and day count as two.
  return batch.length
}

/** It makes up no time of arrival, and keeps one that was measured. */
export function bookByHand({ school, now }: Booking, place: Place, status: Mark['status']): void {
  // Read before the write below, which goes to the same id.
  const earlier = school(marks).get(markId(place))
  // originalStatus holds the first status through later corrections: absent, then late, then leave
  // still shows absent. A mark first made by hand has null there until its next correction.
  school(marks).add({
    ...place,
    id: markId(place),
    status,
    checkInTime: earlier?.checkInTime ?? null,
    modifiedAt: now,
    originalStatus: earlier?.originalStatus ?? earlier?.status ?? null,
  })
}

function isAsSeen(mark: Mark | undefined, seen: v.InferOutput<typeof snapshot> | null): boolean {
  if (!mark || !seen) return !mark && !seen
  // Check-in writes no modifiedAt, while a snapshot must state it, so a missing one is compared as
  // null.
  return (
    mark.id === seen.id &&
    mark.status === seen.status &&
    (mark.modifiedAt ?? null) === seen.modifiedAt &&
    mark.checkInTime === seen.checkInTime
  )
}

/** On the wire a day is its first instant. */
export function asRecord(mark: Mark) {
  return { ...mark, date: dayRangeUtc8(mark.date).start }
}

function markId({ athleteId, date, session }: Place): string {
  return `${athleteId}_${date}_${session}`
}
