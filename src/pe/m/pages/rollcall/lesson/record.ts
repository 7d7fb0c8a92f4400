import {
  type LessonCall,
  type LessonCallWorld,
  noteLessonCall,
  standingCall,
} from '../../../recording/lesson-call.ts'
import { attendanceScope } from '../../../shell/lessons/attendance.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { type Mark, type Marks, simpleMark } from '../marking/marks.ts'
import type { SentRollCall } from '../records/message.ts'

/** The lesson's roll call: in the computer's books, or signed in as a line-up. */
export interface NotedCall extends Pick<LessonCall, 'qid' | 'verdict'> {
  allPresent: boolean
  marks: Marks
}

/** Notes who was at the lesson, as this roll call has it. */
export function noteAttendance(world: LessonCallWorld, lesson: LessonContext, sent: SentRollCall): void {
  const { absent, late, leave } =
    sent.payload.mode === 'exceptions' ? sent.payload : { absent: [], late: [], leave: [] }
  const away = leave.map(({ student_uid, kind }) => ({ student_uid, kind }))
  noteLessonCall(world, lesson, sent, { absent, late, leave: away })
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
