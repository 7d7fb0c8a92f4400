import { listOf } from '../../../../kit/plain-data.ts'
import type { HalfDay } from '../../../../kit/time/cloud-days.ts'
import {
  SESSION_LABELS,
  type TrainingSchedule,
  WEEKDAY_LABELS,
} from '../../../catalogue/attendance-schedule.ts'

export const SESSIONS = ['morning', 'afternoon'] as const

/** What a day gets that is switched on for the first time. */
export const FIRST_CUTOFFS = { morning: '07:20', afternoon: '15:30' }

const isValidHHMM = (time: string | undefined) => /^([01]\d|2[0-3]):[0-5]\d$/.test(time ?? '')

/** A day that is switched off keeps its time. */
export function toggleDay(schedule: TrainingSchedule, session: HalfDay, day: number): TrainingSchedule {
  const { days, cutoffs } = schedule[session]
  const others = listOf(days).filter((other) => other !== day)
  if (listOf(days).includes(day)) return { ...schedule, [session]: { days: others, cutoffs } }
  const withDay = {
    ...schedule,
    [session]: { days: [...others, day].sort((one, other) => one - other), cutoffs },
  }
  return withCutoff(withDay, session, day, cutoffs?.[day] || FIRST_CUTOFFS[session])
}

export function withCutoff(
  schedule: TrainingSchedule,
  session: HalfDay,
  day: number,
  time: string,
): TrainingSchedule {
  const { days, cutoffs } = schedule[session]
  return { ...schedule, [session]: { days, cutoffs: { ...cutoffs, [day]: time } } }
}

/** The schedule, if each of its training days has a time; else it fails and names the first without one. */
export function checkedSchedule(schedule: TrainingSchedule): TrainingSchedule {
  for (const session of SESSIONS) {
    const { days, cutoffs } = schedule[session]
    const day = listOf(days).find((one) => !isValidHHMM(cutoffs?.[one]))
    if (day === undefined) continue
    throw new Error(`${SESSION_LABELS[session]}${WEEKDAY_LABELS[day - 1]} 截止时间应为 HH:MM（如 07:20）`)
  }
  return schedule
}
