import { entryOf, type Fields, mapsIn, textOf } from '../../../kit/plain-data.ts'
import { type EntranceRecord, PHONE_ENTRY } from '../record.ts'

export type IncomingRecord = Pick<
  EntranceRecord,
  'batch' | 'classId' | 'class_id' | 'className' | 'student_uid' | 'name'
>

/** Where the computer keeps its roster. */
export type RosterStorage = Pick<Storage, 'getItem'>

type RefusalCode =
  | 'ENTRANCE_BATCH_SEALED'
  | 'ENTRANCE_BATCH_MISMATCH'
  | 'ENTRANCE_CLASS_UNRESOLVED'
  | 'ENTRANCE_CLASS_MISMATCH'
  | 'ENTRANCE_UID_MISMATCH'
  | 'ENTRANCE_IDENTITY_AMBIGUOUS'
  | 'ENTRANCE_IDENTITY_REJECTED'

const CLASSES_KEY = 'mingtai.classes.v1'
const STUDENTS_KEY = 'mingtai.students.v1'
const ROSTER_PREFIX = 'roster:'
const LONGEST_QUOTED_NAME = 40

/**
 * The class under which the computer may book a phone's record; null for a record that names no class id.
 * Throws an error with a `code` when the batch is closed, or class or student are in any doubt.
 */
export function entranceHubGuard(
  data: IncomingRecord,
  sealedMap?: Fields | null,
  phoneBatch?: string | null,
  ls?: RosterStorage | null,
): { classId: string; className: string } | null {
  checkBatch(data, sealedMap, phoneBatch || PHONE_ENTRY)
  const classId = textOf(data.classId) || textOf(data.class_id)
  if (!classId) return null

  const classes = readRows(ls, CLASSES_KEY).filter((row) => idOf(row, 'id', 'class_id') === classId)
  const className = soleClassName(data, classes)
  const students = readRows(ls, STUDENTS_KEY).filter((row) => textOf(row['classId']) === classId)
  checkStudent(data, students, className)
  return { classId, className }
}

/** The phone's results always go into one batch, so only its seal counts, whatever the record names. */
function checkBatch(data: IncomingRecord, sealed: Fields | null | undefined, batch: string): void {
  if (entryOf(sealed, batch)) {
    refuse(
      'ENTRANCE_BATCH_SEALED',
      `体育中考批次「${batch}」已封账，本次手机提交被拒绝并保留待传——请先在电脑端解封`,
    )
  }
  if (data.batch && data.batch !== batch) {
    refuse(
      'ENTRANCE_BATCH_MISMATCH',
      `手机中考来件批次与实际写入的「${batch}」不一致，本次不入账，请核对后重送`,
    )
  }
}

function soleClassName(data: IncomingRecord, [found, ...others]: readonly Fields[]): string {
  const sent = textOf(data.className)
  if (!found || others.length > 0) {
    const quoted = sent && `「${sent.slice(0, LONGEST_QUOTED_NAME)}」`
    refuse(
      'ENTRANCE_CLASS_UNRESOLVED',
      `这条中考记录的班级${quoted}在电脑上不存在或不唯一（可能已删除或合并）——本次不入账；请在电脑核对班级后，在手机重新选班再录`,
    )
  }
  const name = textOf(found['name'])
  if (sent && compact(sent) !== compact(name)) {
    refuse('ENTRANCE_CLASS_MISMATCH', `手机中考登记班级「${sent}」与目标班「${name}」不一致——本次不入账`)
  }
  return name
}

/** An id that fits nobody is never made up for by the name: that could book the result on a namesake. */
function checkStudent(data: IncomingRecord, students: readonly Fields[], className: string): void {
  const who = textOf(data.name) || '未知学生'
  const uid = textOf(data.student_uid)
  if (uid) {
    const twin = uid.startsWith(ROSTER_PREFIX) ? uid.slice(ROSTER_PREFIX.length) : ROSTER_PREFIX + uid
    if ([uid, twin].some((id) => students.filter((student) => hasId(student, id)).length === 1)) return
    refuse(
      'ENTRANCE_UID_MISMATCH',
      `${who} 的 uid（${uid}）与班级「${className}」名册不符——可能已移出、错人或名单未同步，不按姓名猜测归属，本次不入账`,
    )
  }
  const name = compact(data.name)
  const namesakes = name ? students.filter((student) => compact(student['name']) === name).length : 0
  if (namesakes > 1) {
    refuse(
      'ENTRANCE_IDENTITY_AMBIGUOUS',
      `目标班内有 ${namesakes} 名同名学生且 uid 未对上，无法确定是哪一位——本次不入账`,
    )
  }
  if (namesakes === 0) {
    refuse(
      'ENTRANCE_IDENTITY_REJECTED',
      `${who} 不在班级「${className}」的电脑名册内——可能已移出或名单未同步，本次不入账`,
    )
  }
}

/** An empty id names nobody, with or without the prefix. */
function hasId(student: Fields, id: string): boolean {
  if (id === '' || id === ROSTER_PREFIX) return false
  return idOf(student, 'student_uid', 'id') === id || ROSTER_PREFIX + textOf(student['id']) === id
}

function idOf(row: Fields, field: string, otherwise: string): string {
  return textOf(row[field]) || textOf(row[otherwise])
}

function compact(name: unknown): string {
  return textOf(name).replace(/\s/g, '')
}

/** A roster that cannot be read is an empty one, in which no class is found. */
function readRows(ls: RosterStorage | null | undefined, key: string): Fields[] {
  try {
    const rows: unknown = JSON.parse(ls?.getItem(key) ?? '[]')
    return mapsIn(rows)
  } catch {
    return []
  }
}

function refuse(code: RefusalCode, message: string): never {
  throw Object.assign(new Error(message), { code })
}
