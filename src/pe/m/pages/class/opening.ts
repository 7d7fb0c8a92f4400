import type { HubConfig } from '../../hub/records.ts'
import { type ClassOpening, openClass } from '../../recording/class/opening.ts'
import { type ClassScope, resolveScope } from '../../score-entry/class-scope/resolve.ts'
import { enteredLesson } from '../../shell/lessons/resolution.ts'

/** `closed`: why nothing is added to the lesson's tests any more. */
export type TestsOpening<Scope extends { state: string; peClassId: string }> = ClassOpening<Scope> & {
  closed?: string
}

/**
 * As every page of a class opens. So does one for a lesson that is over, or was changed on the computer: its heat may
 * still wait for the runners.
 */
export function openTests(config: HubConfig, address: URL, today: string): TestsOpening<ClassScope> {
  const opened = openClass(config, address, today, resolveScope)
  if (opened.state !== 'open' || opened.lesson.ok) return opened
  const { roster, peClassId, lesson } = opened
  const { classId, className } = roster
  const entered = enteredLesson(config, address.search, { classId, className, peClassId })
  return entered ? { ...opened, lesson: entered, closed: lesson.reason } : opened
}
