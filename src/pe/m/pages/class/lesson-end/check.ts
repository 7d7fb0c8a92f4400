/*
 * Sorts the pupils marked certain into three groups: input typed but not saved, no score yet, and
 * no score while absent or on leave. Pupils who are done fall out, empty groups are dropped, and
 * the remaining pupils are only counted as unclear.
 */
import type { LessonAttendance } from '../../../shell/lessons/attendance.ts'
import type { RowStanding } from '../records/standing.ts'
import type { Pupil } from '../test/class-test.ts'

/** Who still needs the teacher before the lesson ends. */
export interface LessonCheck {
  groups: readonly { title: string; students: readonly { pupil: Pupil; away: string }[] }[]
  /** Students to whom no score could be given. */
  unclear: number
}

interface Facts {
  pupils: readonly Pupil[]
  standings: ReadonlyMap<string, RowStanding>
  /** Something is typed for the student that is not the score. */
  unsaved(uid: string): boolean
  attendance: LessonAttendance | null
}

export function checkLesson({ pupils, standings, unsaved, attendance }: Facts): LessonCheck {
  const away = awayIn(attendance)
  const isDone = (uid: string) => {
    const { shown, active = [] } = standings.get(uid) ?? {}
    return shown !== undefined || active.length > 0
  }
  // Unsaved input is asked first, so a pupil who already has a score is still listed for it. The
  // empty string equals no title below, which is how a finished pupil drops out.
  const groupOf = ({ uid }: Pupil) => {
    if (unsaved(uid)) return '还有输入未保存'
    if (isDone(uid)) return ''
    return away.has(uid) ? '核对是否补测' : '待录'
  }
  const certain = pupils.filter((pupil) => pupil.certain)
  const groups = ['还有输入未保存', '待录', '核对是否补测'].map((title) => ({
    title,
    students: certain
      .filter((pupil) => groupOf(pupil) === title)
      .map((pupil) => ({ pupil, away: away.get(pupil.uid) ?? '' })),
  }))
  return {
    groups: groups.filter(({ students }) => students.length > 0),
    unclear: pupils.length - certain.length,
  }
}

function awayIn(attendance: LessonAttendance | null): ReadonlyMap<string, string> {
  const { absent = [], leave = [] } = attendance ?? {}
  // A later entry replaces an earlier one for the same key, so a student in both lists is shown
  // with the leave, not with 缺勤.
  return new Map([
    ...absent.map(({ student_uid }) => [student_uid, '缺勤'] as const),
    ...leave.map(({ student_uid, kind }) => [student_uid, kind === '见习' ? kind : '请假'] as const),
  ])
}
