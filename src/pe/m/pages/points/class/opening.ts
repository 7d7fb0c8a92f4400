import { textOf } from '../../../../../kit/plain-data.ts'
import type { ClassRow, HubConfig, StudentRow } from '../../../hub/records.ts'
import { type ClassAddress, readClassAddress } from '../../../recording/class/roster.ts'
import { type ClassScope, resolveScope } from '../../../score-entry/class-scope/resolve.ts'
import { type LessonResolution, resolveLesson } from '../../../shell/lessons/resolution.ts'

/** The class of an address, as far as a configuration can tell it. */
export interface FoundClass {
  classId: string
  students: StudentRow[]
  /** Why no points can be given; empty when they can. */
  problem: string
  /** The computer lists the class. */
  listed: boolean
  /** It lists the class, and no student in it. */
  zeroRoster: boolean
  /** The name could mean another class as well. */
  ambiguous: boolean
}

export interface OpenClass extends FoundClass {
  state: 'open'
  place: ClassAddress
  lesson: LessonResolution
}

/** The phone has no computer, or that does not list the class among its PE classes. */
export interface RefusedClass {
  state: 'refused'
  place: ClassAddress
  scope: ClassScope
}

/** Decides for which class, PE class and lesson the page works. */
export function openPointsClass(config: HubConfig, address: URL, today: string): OpenClass | RefusedClass {
  const asked = readClassAddress(address)
  const found = findClass(config, asked)
  const { className } = asked
  const classId = found.classId || asked.classId
  const scope = resolveScope(config, { peClassId: asked.peClassId, rosterClassId: classId, className })
  const active = scope.state === 'active'
  const place = { className, classId, peClassId: active ? scope.peClassId : asked.peClassId }
  if (config.__local || !(active || found.problem)) return { state: 'refused', place, scope }

  const lesson = resolveLesson(config, address.search, { ...place, date: today })
  const problem = lesson.ok || lesson.absent ? found.problem : lesson.reason
  return { ...found, state: 'open', place, lesson, problem, students: problem ? [] : found.students }
}

/** Unlike a roll call, points also go to students who carry only the class's name, as long as that is unique. */
export function findClass(config: HubConfig, { className, classId: asked }: ClassAddress): FoundClass {
  const { classes, students } = config
  const nobody = { classId: '', students: [], listed: false, zeroRoster: false, ambiguous: true }
  if (!Array.isArray(classes) || !Array.isArray(students)) {
    return { ...nobody, problem: '电脑名单尚未完整同步，请刷新后核对；旧草稿与原来那组积分仍保留' }
  }
  const rows = classes.filter((row) => (row.name || row.className) === className)
  const named = students.filter((student) => student.className === className)
  const ids = [...new Set([...rows.map(idOf), ...named.map(classOf)])].filter(Boolean)
  const unassigned = named.filter((student) => !classOf(student))
  const ambiguous =
    ids.length > 1 || rows.length > 1 || (unassigned.length > 0 && unassigned.length < named.length)
  if (!asked && ambiguous)
    return { ...nobody, problem: '发现同名班级，请返回课堂首页核对班级编号后再登记积分' }

  const listed = rows.some((row) => !asked || idOf(row) === asked)
  const classId = asked || ids[0] || ''
  const zeroRoster =
    listed &&
    !ambiguous &&
    className !== '' &&
    classId !== '' &&
    named.length === 0 &&
    !students.some((student) => classOf(student) === classId)
  const members = named.filter((student) => classOf(student) === classId || !(ambiguous || classOf(student)))
  if (asked && ((!listed && rows.length > 0) || (!zeroRoster && members.length === 0))) {
    return { ...nobody, problem: '班级编号与名单不匹配，请返回课堂首页重新核对班级' }
  }
  const unknown = !asked && !listed && classes.length > 0
  return { classId, students: unknown ? [] : members, problem: '', listed, zeroRoster, ambiguous }
}

const idOf = (row: ClassRow) => textOf(row.class_id) || textOf(row.id)
const classOf = (student: StudentRow) => textOf(student.classId)
