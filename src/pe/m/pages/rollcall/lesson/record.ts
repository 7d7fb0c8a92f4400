import type { HubConfig } from '../../../hub/records.ts'
import {
  type LessonCall,
  type LessonCallWorld,
  noteLessonCall,
  standingCall,
  withoutLesson,
} from '../../../recording/lesson-call.ts'
import { lessonOfDraft } from '../../../recording/roll-call-drafts.ts'
import { attendanceScope } from '../../../shell/lessons/attendance.ts'
import { createContext, type LessonContext, lessonOfIdentity } from '../../../shell/lessons/resolution.ts'
import { type Mark, type Marks, simpleMark } from '../marking/marks.ts'
import type { SentRollCall } from '../records/message.ts'

/** The lesson's roll call: in the computer's books, or signed in as a line-up. */
export interface NotedCall extends Pick<LessonCall, 'qid' | 'verdict'> {
  allPresent: boolean
  marks: Marks
}

/** Notes who was at the lesson, or on that day in the class without one, as this roll call has it. */
export function noteAttendance(
  world: LessonCallWorld,
  lesson: LessonContext | undefined,
  sent: SentRollCall,
): void {
  const { payload } = sent
  const isLessons = lesson?.date === payload.date
  const { absent, late, leave } =
    payload.mode === 'exceptions' ? payload : { absent: [], late: [], leave: [] }
  const away = leave.map(({ student_uid, kind }) => ({ student_uid, kind }))
  noteLessonCall(world, isLessons ? lesson : withoutLesson(payload, payload.date), sent, {
    absent,
    late,
    leave: away,
  })
}

/** The lesson that a draft with this id was taken for; nothing where there was none. */
export function lessonFor(
  config: HubConfig,
  id: string,
  { payload: { classId, peClassId } }: SentRollCall,
): LessonContext | undefined {
  const lesson = lessonOfDraft(id)
  return (
    lesson && createContext(config, lesson.date, lessonOfIdentity(lesson.lessonIdentity), classId, peClassId)
  )
}

export function readNoted(world: LessonCallWorld, lesson: LessonContext): NotedCall | undefined {
  const call = standingCall(world, lesson)
  if (!call || (call.scope !== undefined && call.scope !== attendanceScope(lesson))) return undefined
  const { qid, verdict, mode } = call
  // The list's own is in its draft while it is on its way, for the computer to which it goes.
  if (verdict !== 'committed' && mode !== 'queue') return undefined
  return { qid, verdict, allPresent: mode === 'all-present', marks: marksOf(call) }
}

function marksOf({ attendance }: Partial<LessonCall>): Marks {
  const { absent = [], late = [], leave = [] } = attendance ?? {}
  const away = ({ kind }: { kind: string }): Mark => ({
    state: kind === '见习' ? '见习' : '请假',
    reason: '',
    returnDate: '',
  })
  return new Map([
    ...absent.map(({ student_uid }) => [student_uid, simpleMark('缺勤')] as const),
    ...late.map(({ student_uid }) => [student_uid, simpleMark('迟到')] as const),
    ...leave.map((row) => [row.student_uid, away(row)] as const),
  ])
}
