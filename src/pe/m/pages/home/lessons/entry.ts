import { membersText } from '../../../shell/config-refresh/compare.ts'
import { createContext } from '../../../shell/lessons/resolution.ts'
import type { EffectiveLesson } from '../../../shell/schedule/days.ts'
import type { HomeContext } from '../context.ts'
import { lessonClassOf } from './class.ts'

/** All that decides when a lesson takes place, and for whom. */
const MEMBERS = [
  'schedule',
  'scheduleOverrides',
  'classProgress',
  'students',
  'classes',
  'peClasses',
  'removedPeClasses',
]

/** Whether the timetable on the screen is still the computer's. */
export async function askTimetable({ hub, config }: HomeContext): Promise<'same' | 'changed' | 'unknown'> {
  try {
    const now = await hub.getConfig(true)
    if (!now.ok || hub.connection().mode !== 'connected') return 'unknown'
    return membersText(now, MEMBERS) === membersText(config, MEMBERS) ? 'same' : 'changed'
  } catch {
    return 'unknown'
  }
}

/**
 * Turns the page to the lesson's class, and to the lesson itself where its records can be booked under it. False,
 * with a word to the teacher, when it is not certain which class that is: nothing may be opened then.
 */
export function takeLessonClass(home: HomeContext, lesson: EffectiveLesson): boolean {
  const { config, hub } = home
  const { id, name } = lessonClassOf(config, lesson) ?? {}
  const entry = name === undefined ? undefined : home.findClass(name, id ?? '')
  if (!entry) {
    void hub.sheet('课表班级与学生名单尚未对应，请先核对班级。', [{ k: 'known', label: '知道了' }])
    return false
  }
  home.selectClass(entry)
  const { state, peClassId } = home.peScope()
  home.takeLesson(
    state === 'active' ? createContext(config, hub.localDate(), lesson, entry.id, peClassId) : undefined,
  )
  return true
}
