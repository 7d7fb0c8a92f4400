import type { HalfDay } from '../../../kit/time/cloud-days.ts'
import type { AttendanceRecord } from '../../api/endpoints/attendance.ts'
import { dayRangeUtc8 } from '../../catalogue/utc8-dates.ts'
import type { Training } from '../../create-training.ts'
import type { RecordSnapshot } from './queue/submission.ts'

/** By athlete. */
export type SessionRecords = ReadonlyMap<string, AttendanceRecord>

export type DayRecords = Readonly<Record<HalfDay, SessionRecords>>

/** The whole school's records of one day. Of several for one athlete and half day, the last holds. */
export async function readDayRecords(
  { attendanceApi }: Pick<Training, 'attendanceApi'>,
  date: string,
): Promise<DayRecords> {
  const { start, end } = dayRangeUtc8(date)
  const { success, data } = await attendanceApi.list({ from: start, to: end })
  if (!success || !Array.isArray(data)) throw new Error('原签到记录尚未取得')
  const day = { morning: new Map<string, AttendanceRecord>(), afternoon: new Map<string, AttendanceRecord>() }
  for (const record of data)
    day[record.session === 'afternoon' ? 'afternoon' : 'morning'].set(record.athleteId, record)
  return day
}

/** What a correction says that the teacher saw. */
export function snapshotOf(record: AttendanceRecord | undefined): RecordSnapshot | null {
  if (!record) return null
  const { id, status, modifiedAt = null, checkInTime = null } = record
  return { id, status, modifiedAt, checkInTime }
}
