import { deepFreeze, listOf } from '../../kit/plain-data.ts'
import { type HalfDay, halfDayAt } from '../../kit/time/cloud-days.ts'

export interface SessionPlan {
  /** Monday is 1, Sunday 7. */
  days: readonly number[]
  /** HH:MM by weekday: who checks in after it is late. */
  cutoffs: Readonly<Record<string, string>>
}

/** A school's weekly training times. */
export type TrainingSchedule = Record<HalfDay, SessionPlan>

/** A stored schedule may lack any of its parts. */
type StoredSchedule = Partial<Record<HalfDay, Partial<SessionPlan> | null>> | null | undefined

const USUAL_CUTOFF = '07:30'

export const DEFAULT_SCHEDULE: TrainingSchedule = deepFreeze({
  morning: { days: [1, 2, 3, 4, 5], cutoffs: { 1: '07:10', 2: '07:20', 3: '07:20', 4: '07:20', 5: '07:20' } },
  afternoon: { days: [2, 4], cutoffs: { 2: '15:30', 4: '15:30' } },
})

export const SESSION_LABELS = { morning: '上午', afternoon: '下午' } as const

/** By weekday minus one. */
export const WEEKDAY_LABELS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日'] as const

export const AttendanceSchedule = {
  DEFAULT_SCHEDULE,
  SESSION_LABELS,
  WEEKDAY_LABELS,
  currentSession,
  isSessionActive,
  cutoffFor,
}

export function currentSession(time = Date.now()): HalfDay {
  return halfDayAt(time)
}

export function isSessionActive(schedule: StoredSchedule, session: HalfDay, weekday: number): boolean {
  return listOf(schedule?.[session]?.days).includes(weekday)
}

export function cutoffFor(schedule: StoredSchedule, session: HalfDay, weekday: number): string {
  return schedule?.[session]?.cutoffs?.[weekday] || USUAL_CUTOFF
}
