import { timetableOf } from '../../../shell/schedule/days.ts'
import { type DueLessonPrompt, duePrompt } from '../../../shell/schedule/now.ts'
import type { HomeContext } from '../context.ts'
import { lessonClassOf } from './class.ts'
import type { DayClock } from './day-clock.ts'
import type { LessonReminders } from './reminders.ts'

/** The lesson that has begun without the teacher having been told; one whose class is unclear has to wait. */
export function dueLesson(
  { config }: Pick<HomeContext, 'config'>,
  reminders: Pick<LessonReminders, 'told' | 'held'>,
  { date, clock }: DayClock,
): DueLessonPrompt | undefined {
  const due = duePrompt(timetableOf(config), date, clock, reminders.told())
  return due && !reminders.held(due.key) && lessonClassOf(config, due.lesson) ? due : undefined
}
