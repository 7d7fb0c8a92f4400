import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { attendanceConfirmed, attendanceKey, attendanceScope, createAttendanceReader } from './attendance.ts'
import { createContext, lessonInSearch, lessonLabel, resolveLesson, withLesson } from './resolution.ts'

/** Carries the lesson that the teacher entered from page to page, and checks it anew on each of them. */
export const PE_M_LESSON = publish('PE_M_LESSON', {
  create: createContext,
  resolve: resolveLesson,
  withQuery: withLesson,
  fromSearch: lessonInSearch,
  label: lessonLabel,
  attendanceKey,
  attendanceScope,
  attendanceConfirmed,
  attendanceFor: createAttendanceReader(browserEnv()),
})
