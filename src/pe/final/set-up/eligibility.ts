/*
 * Compares what the page shows with what the computer has told before an exam is set up. The
 * checks narrow step by step, from connection and owner to the class and then to its students, and
 * each relies on those before it. Both rosters pass through the same tidying, so margins around a
 * text make no difference.
 */
import { type Fields, fieldsOf, rowsOf } from '../../../kit/plain-data.ts'
import { ownerOf, trimmedString } from './members.ts'

/** The class as the page shows it, and what the computer has told. */
export interface SetUpClass {
  config: unknown
  owner: unknown
  classId: string
  className: string
  students: unknown
  destination: string
}

export interface SetUpStudent {
  student_uid: string
  name: string
  classId: string
  student_number: string
}

/**
 * A refusal is a value with a reason for the teacher; `makePayload` turns it into an exception.
 */
export type Eligibility = { ok: true; roster: SetUpStudent[] } | { ok: false; reason: string }

const MOST_STUDENTS = 5000

/** Whether an exam may be set up for the class: page and computer have to agree on every student. */
export function eligible(asked: SetUpClass): Eligibility {
  // `as const` keeps `ok` the literal false, which the union needs to tell the two outcomes apart.
  const refused = (reason: string) => ({ ok: false, reason }) as const
  const config = fieldsOf(asked.config)
  const [classId, className] = [trimmedString(asked.classId), trimmedString(asked.className)]
  if (!isOwnComputer(config, asked)) return refused('请先连接原电脑并核对教师账号和学校')

  const classes = rowsOf(config['classes']).filter(
    (row) =>
      (trimmedString(row['id']) || trimmedString(row['class_id'])) === classId &&
      (trimmedString(row['name']) || trimmedString(row['className'])) === className,
  )
  // Blank values are refused explicitly, since a row without id and name would otherwise match
  // them.
  if (!classId || !className || classes.length !== 1) return refused('电脑同步班级不唯一，请重新选择班级')

  const theirs = rowsOf(config['students'])
    .map(studentOf)
    .filter((student) => student.classId === classId)
  const ours = rowsOf(asked.students).map(studentOf)
  // Equal lengths are needed for the comparison below, which only walks through the page's
  // students.
  if (ours.length === 0 || ours.length !== theirs.length || ours.length > MOST_STUDENTS) {
    return refused('当前名单与电脑同步班级不一致，请刷新核对')
  }

  // Whole students are compared as JSON text, which works because `studentOf` writes the members
  // in one fixed order.
  const unmatched = new Map(theirs.map((student) => [student.student_uid, JSON.stringify(student)]))
  const areKnown = theirs.every((one) => one.student_uid && one.name && one.className === className)
  // A map smaller than the list means that two students share a `student_uid`.
  if (!areKnown || unmatched.size < theirs.length) return refused('电脑同步名单缺少唯一身份，请在电脑核对')
  const agree = ours.every(
    (one) => unmatched.get(one.student_uid) === JSON.stringify(one) && unmatched.delete(one.student_uid),
  )
  if (!agree) return refused('当前名单与电脑同步身份不一致，请刷新核对')
  return { ok: true, roster: ours.map(({ className: _, ...student }) => student) }
}

/**
 * Blank ids are ruled out on the computer's side, or two missing owners would count as the same
 * one.
 */
function isOwnComputer(config: Fields, { owner, destination }: SetUpClass): boolean {
  const [there, here] = [ownerOf(config['owner']), ownerOf(owner)]
  return (
    config['ok'] === true &&
    !config['__local'] &&
    there.accountId !== '' &&
    there.workspaceId !== '' &&
    there.accountId === here.accountId &&
    there.workspaceId === here.workspaceId &&
    !['', 'local'].includes(trimmedString(destination))
  )
}

function studentOf({ student_uid, name, classId, student_number, className }: Fields) {
  return {
    student_uid: trimmedString(student_uid),
    name: trimmedString(name),
    classId: trimmedString(classId),
    student_number: trimmedString(student_number),
    className: trimmedString(className),
  }
}
