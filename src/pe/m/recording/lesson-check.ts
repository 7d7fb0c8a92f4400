import type { HubConfig } from '../hub/records.ts'
import { type LessonResolution, type LessonScope, resolveLesson } from '../shell/lessons/resolution.ts'

/** Whether the lesson of an open page still takes place. Only the computer's own timetable can say so. */
export function checkLesson(config: HubConfig | null, search: string, scope: LessonScope): LessonResolution {
  if (!config?.ok || config.__local) return { ok: false, reason: '当前没有可核对的课表，请连接原电脑后重试' }
  return resolveLesson(config, search, scope)
}
