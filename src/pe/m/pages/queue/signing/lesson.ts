import { attempt } from '../../../../../kit/attempt.ts'
import { type LessonCallWorld, noteLessonCall, withoutLesson } from '../../../recording/lesson-call.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import type { LessonAttendance } from '../../../shell/lessons/attendance.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import type { LineUpClass } from '../line-up-class.ts'

export type NoteLesson = (
  record: NumberedRecord<{ date: string; mode: string }>,
  attendance: LessonAttendance,
) => void

/**
 * Notes a sign-in as the roll call of the lesson, or of the class where there is no lesson of that day. To be called
 * before and after it leaves.
 */
export function noteFor(
  world: LessonCallWorld,
  group: LineUpClass,
  lesson: LessonContext | undefined,
): NoteLesson {
  return (record, attendance) => {
    const { date } = record.payload
    if (lesson?.date === date) noteLessonCall(world, lesson, record, attendance)
    // No more than a warning hangs on this one.
    else attempt(() => noteLessonCall(world, withoutLesson(group, date), record, attendance))
  }
}
