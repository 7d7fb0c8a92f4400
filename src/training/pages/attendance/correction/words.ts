/*
 * Turns statuses, attendance records and waiting submissions into short Chinese text. Record
 * labels, notes on changes by hand and the lines for pending submissions all pass through
 * statusLabel, so one status reads the same in each of them.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import type { AttendanceRecord, AttendanceStatus } from '../../../api/endpoints/attendance.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import type { Athlete } from '../../../store/state.ts'
import type { AttendanceOp } from '../queue/ops-file.ts'

/** In the order of the buttons. */
export const STATUSES: readonly AttendanceStatus[] = ['on_time', 'late', 'leave', 'absent']

const STATUS_LABELS = { on_time: '准时到场', late: '迟到', leave: '请假', absent: '没到' }

/**
 * A status outside the table, such as one added by the cloud later, gets the fallback wording
 * instead of an empty label.
 */
export const statusLabel = (status: string): string => entryOf(STATUS_LABELS, status) ?? '原状态待核'

export const recordLabel = (record: AttendanceRecord | undefined): string =>
  record ? statusLabel(record.status) : '未登记'

/** Nothing for a record that nobody has touched. */
export function handNote(record: AttendanceRecord | undefined): string | undefined {
  if (!record?.modifiedAt) return undefined
  return `已人工补录或修改${record.originalStatus ? ` · 最初状态：${statusLabel(record.originalStatus)}` : ''}`
}

/**
 * An athlete who is not in the given team still gets a mark: with status late it reads 队员迟到.
 */
export function pendingLine({ date, session, payload }: AttendanceOp, team: readonly Athlete[]): string {
  const marks = payload.items.map(
    ({ athleteId, status }) =>
      (team.find(({ id }) => id === athleteId)?.name ?? '队员') + statusLabel(status),
  )
  return `${date} · ${SESSION_LABELS[session]} · ${marks.join('、')}`
}
