import * as v from 'valibot'
import { cloudDay, DAY_MS, type HalfDay, halfDayAt } from '../../../src/kit/cloud-days.ts'
import { Refusal } from '../../common/refusal.ts'
import { teacher } from '../accounts/guards.ts'
import { batchOf, day, id, queryNumber } from '../ground/fields.ts'
import { type Family, route } from '../ground/route.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { requireAthletes } from './athletes.ts'
import { type Mark, markStatuses, marks } from './tables.ts'

const DAYS_BACK = 30

/** Who comes after this is late. */
const CUTOFFS: Record<HalfDay, string> = { morning: '07:30', afternoon: '16:30' }

const status = v.picklist(markStatuses)
const items = batchOf(v.strictObject({ athleteId: id, status, date: v.optional(day) }))
const dayBatch = v.strictObject({ items })
const sessionBatch = v.strictObject({ items, session: v.picklist(['morning', 'afternoon']) })
const arrivals = v.strictObject({
  items: batchOf(v.strictObject({ athleteId: id, status: v.optional(status) })),
})
const span = v.strictObject({ from: v.optional(queryNumber()), to: v.optional(queryNumber()) })

interface Booking {
  school: SchoolDb
  now: number
}

export const attendanceFamily: Family = {
  name: 'attendance',
  routes: [
    route(
      'GET /attendance',
      { who: teacher, query: span },
      ({ school, query: { from = 0, to = Infinity } }) => ({
        data: school(marks).where(({ checkInTime }) => checkInTime >= from && checkInTime < to),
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
      return { data: call.body.items.map((arrival) => checkIn(call, arrival)) }
    }),
  ],
}

/** Sets the athlete's one mark of that half day. */
function bookMark(
  { school, now }: Booking,
  mark: Pick<Mark, 'athleteId' | 'date' | 'session' | 'status'>,
): Mark {
  const earlier = school(marks).get(markId(mark))
  const checkInTime = mark.date === cloudDay(now) ? now : cutoffOf(mark.date, mark.session)
  return earlier
    ? school(marks).put({ ...earlier, status: mark.status })
    : school(marks).add({ ...mark, id: markId(mark), checkInTime })
}

function bookBatch(booking: Booking, batch: v.InferOutput<typeof items>, session: HalfDay): number {
  const [today, earliest] = [cloudDay(booking.now), cloudDay(booking.now - DAYS_BACK * DAY_MS)]
  requireAthletes(booking.school, batch)
  for (const { athleteId, status, date = today } of batch) {
    if (date < earliest || date > today) {
      throw new Refusal(422, 'ATTENDANCE_DATE_INVALID', `考勤日期须在最近 ${DAYS_BACK} 天内`)
    }
    bookMark(booking, { athleteId, date, session, status })
  }
  return batch.length
}

/** Who is here is on time or late by the cloud's own clock, and stays so when checked in again. */
function checkIn(
  booking: Booking,
  { athleteId, status }: v.InferOutput<typeof arrivals>['items'][number],
): Mark {
  const { school, now } = booking
  const place = { athleteId, date: cloudDay(now), session: halfDayAt(now) }
  if (status === 'leave' || status === 'absent') return bookMark(booking, { ...place, status })
  const earlier = school(marks).get(markId(place))
  if (earlier?.status === 'on_time' || earlier?.status === 'late') return earlier
  return bookMark(booking, {
    ...place,
    status: now > cutoffOf(place.date, place.session) ? 'late' : 'on_time',
  })
}

function markId({ athleteId, date, session }: Pick<Mark, 'athleteId' | 'date' | 'session'>): string {
  return `${athleteId}_${date}_${session}`
}

function cutoffOf(date: string, session: HalfDay): number {
  return Date.parse(`${date}T${CUTOFFS[session]}:00+08:00`)
}
