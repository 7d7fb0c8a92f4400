import { attempt } from '../../../../../kit/attempt.ts'
import {
  type LessonCallWorld,
  noteLessonCall,
  standingCall,
  withoutLesson,
} from '../../../recording/lesson-call.ts'
import type { NumberedRecord } from '../../../recording/sending/hand-over.ts'
import type { LessonAttendance } from '../../../shell/lessons/attendance.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import type { LineUpClass } from '../line-up-class.ts'

/** The roll call of the lesson, or of the class on a day without one. */
export interface CallOfLesson {
  /** Notes a sign-in as this roll call. To be called before and after it leaves. */
  note(record: NumberedRecord<{ date: string; mode: string }>, attendance: LessonAttendance): void
  /** True once for each roll call that came from elsewhere, such as the list in another tab. */
  isNews(): boolean
}

export function followCall(
  world: LessonCallWorld,
  group: LineUpClass,
  lesson: LessonContext | undefined,
  today: () => string,
): CallOfLesson {
  const callNow = () =>
    standingCall(world, lesson?.date === today() ? lesson : withoutLesson(group, today()))?.qid
  // Without a lesson, an earlier one of the day was another lesson's.
  const known = new Set([lesson ? undefined : callNow()])

  return {
    note(record, attendance) {
      known.add(record.qid)
      const { date } = record.payload
      if (lesson?.date === date) noteLessonCall(world, lesson, record, attendance)
      // No more than a warning hangs on this one.
      else attempt(() => noteLessonCall(world, withoutLesson(group, date), record, attendance))
    },
    isNews() {
      const call = callNow()
      const isNews = call !== undefined && !known.has(call)
      known.add(call)
      return isNews
    },
  }
}
