import { listOf, textOf } from '../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../../hub/records.ts'
import { type ClassAddress, studentKey, studentUid } from '../../recording/class/roster.ts'
import { type ClassScope, resolveScope } from '../../score-entry/class-scope/resolve.ts'

export interface Pupil {
  /** Names the student on the photo and in marks. */
  key: string
  /** Names the student in records; empty for one who has nothing but a name. */
  uid: string
  name: string
  number: string
}

export interface LineUpClass extends ClassAddress {
  /** The phone works with its own roster. */
  local: boolean
  /** No other class of the computer has its name. */
  uniqueName: boolean
  pupils: Pupil[]
}

export type LineUpOpening =
  | { state: 'open'; group: LineUpClass }
  | { state: 'stopped'; title: string; hint: string }
  | { state: 'no-pe-class'; scope: ClassScope; classId: string }

/** The class of the address. Stricter than other pages: a photo cannot leave out those who are in doubt. */
export function openLineUp(config: HubConfig, asked: ClassAddress): LineUpOpening {
  const { className } = asked
  const stop = (title: string, hint: string): LineUpOpening => ({ state: 'stopped', title, hint })
  const students = listOf(config.students)
  const named = students.filter((student) => textOf(student.className) === className)
  const ids = listOf(config.classes)
    .filter((row) => textOf(row.name || row.className) === className)
    .map((row) => textOf(row.class_id || row.id))
  if (ids.length === 0 && named.some((student) => student.classId)) {
    return stop('班级需要核对', '学生已有班级编号，但电脑尚未下发对应班级；请先核对并同步名单。')
  }
  if (asked.classId ? !ids.includes(asked.classId) : ids.length > 1) {
    return stop('班级需要核对', '存在同名班级，请返回课堂重新选择班级，再开始队列签到。')
  }
  const classId = asked.classId || (ids[0] ?? '')

  const local = config.__local === true
  const reference = { peClassId: asked.peClassId, rosterClassId: classId, className }
  const scope = local ? undefined : resolveScope(config, reference)
  if (scope && scope.state !== 'active') return { state: 'no-pe-class', scope, classId }
  if (classId && named.some((student) => !student.classId)) {
    return stop(
      '名单归属需要核对',
      '当前班级有学生缺少班级编号，请先在电脑端核对并同步名单，再开始队列签到。',
    )
  }
  const members = classId ? students.filter((student) => textOf(student.classId) === classId) : named
  if (!className || members.length === 0) {
    return stop('未找到当前班级名单', '请返回课堂选择有学生的班级，再开始队列签到。')
  }
  const peClassId = scope?.peClassId ?? ''
  const pupils = members.map(pupilOf)
  return {
    state: 'open',
    group: { className, classId, peClassId, local, uniqueName: ids.length <= 1, pupils },
  }
}

function pupilOf(student: StudentRow): Pupil {
  const [name, number] = [textOf(student.name), textOf(student.student_number)]
  return { key: studentKey(student), uid: studentUid(student), name, number }
}
