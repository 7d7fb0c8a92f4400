import { type LessonCallWorld, noteLessonCall, standingCall } from '../../../recording/lesson-call.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import type { LessonAttendance } from '../../../shell/lessons/attendance.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'

export type NoteLesson = (
  record: NumberedRecord<{ date: string; mode: string }>,
  attendance: LessonAttendance,
) => void

/** Notes a sign-in as the lesson's roll call, where it is of the lesson's day. To be called before and after it leaves. */
export function noteFor(world: LessonCallWorld, lesson: LessonContext): NoteLesson {
  return (record, attendance) => {
    if (record.payload.date !== lesson.date) return
    // One that may never leave must not stand in place of one that has.
    if (standingCall(world, lesson) && !world.handOver.has(record)) return
    noteLessonCall(world, lesson, record, attendance)
  }
}
