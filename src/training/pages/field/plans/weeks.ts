import { listOf } from '../../../../kit/plain-data.ts'
import type { Microcycle, PlanSession, TrainingPlan } from '../../../api/endpoints/plans.ts'
import { WEEKDAY_LABELS } from '../../../catalogue/attendance-schedule.ts'

export interface Week extends Microcycle {
  sessions: PlanSession[]
}

/** The weeks that have sessions, in order. A session without a week belongs to the first. */
export function weeksOf({ sessions, microcycles }: TrainingPlan): Week[] {
  const weekOf = (session: PlanSession) => session.weekNo || 1
  return [...new Set(listOf(sessions).map(weekOf))]
    .sort((one, other) => one - other)
    .map((weekNo) => ({
      ...listOf(microcycles).find((cycle) => cycle.weekNo === weekNo),
      weekNo,
      sessions: listOf(sessions).filter((session) => weekOf(session) === weekNo),
    }))
}

/** Such as 03-05 周三. */
export function sessionDate(date: string): string {
  const noon = new Date(`${date}T12:00:00`)
  return Number.isNaN(noon.getTime()) ? date : `${date.slice(5)} ${WEEKDAY_LABELS[(noon.getDay() + 6) % 7]}`
}

/** The parts of a session's content that say something. */
export function contentOf({ content }: PlanSession): { label: string; text: string }[] {
  return [
    { label: '目标', text: content?.objectives ?? '' },
    { label: '热身', text: content?.warmup ?? '' },
    { label: '基本部分', text: listOf(content?.mainItems).join('；') },
    { label: '放松', text: content?.cooldown ?? '' },
    { label: '器材', text: listOf(content?.equipmentNeeds).join('、') },
  ].filter(({ text }) => text)
}
