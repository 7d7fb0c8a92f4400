import { trimmed } from '../../kit/plain-data.ts'
import { distinctIds } from '../points/values.ts'
import type { ClassPointsAction, ParseResult } from './command.ts'
import { commandOf } from './confirm-card.ts'
import type { StudentResolution } from './names.ts'
import { normClass } from './numerals.ts'
import {
  classIdOf,
  classNameOf,
  type QuickContext,
  type QuickRosterEntry,
  studentsOf,
  uidOf,
} from './roster.ts'
import { classIn } from './surroundings.ts'

/** The listed class that these words name. */
export function matchClass(said: string, { classes }: QuickContext): string | undefined {
  const key = normClass(said)
  return key ? classes?.find((name) => normClass(name) === key) : undefined
}

/** Nobody where the words before the name are about another class of the roster. */
export function ofNamedClass(
  found: StudentResolution,
  before: string,
  context: QuickContext,
): StudentResolution {
  const named = normClass(classIn(before))
  if (!named || found.status !== 'ok' || matchClass(named, context) === undefined) return found
  return normClass(classNameOf(found.student, context)) === named ? found : { status: 'none' }
}

/** Points for everyone in a class, or a refusal where class or members cannot be told by their ids. */
export function classPoints(className: string, delta: number, context: QuickContext): ParseResult {
  const students = studentsOf(className, context)
  const ids = distinctIds(students.map(classIdOf))
  if (ids.length && !students.every(classIdOf)) {
    return { ok: false, reason: 'class_identity', hint: ['这个班有尚未核对班级编号的学生，请先整理名单。'] }
  }
  const classId = ids.length > 1 ? ids.find((id) => id === trimmed(context.activeClassId)) : (ids[0] ?? '')
  if (classId === undefined) {
    return {
      ok: false,
      reason: 'ambiguous_class',
      hint: ['有同名班级，请先在课堂选择具体班级，再执行整班积分。'],
    }
  }
  const memberUids = sortedUids(students.filter((entry) => classIdOf(entry) === classId))
  if (!memberUids.length || memberUids.includes('')) {
    return { ok: false, reason: 'class_identity', hint: ['这个班缺少可核对的学生标识，请先整理名单。'] }
  }
  const headcount = memberUids.length
  return {
    ok: true,
    cmd: commandOf({ type: 'classpoints', className, classId, delta, headcount, memberUids }),
  }
}

/** The members of the class, as long as they are exactly those whom the card counted. */
export function confirmedMembers(
  action: ClassPointsAction,
  context: QuickContext,
): QuickRosterEntry[] | undefined {
  const students = studentsOf(action.className, context)
  const classId = trimmed(action.classId)
  if (!classId && students.some(classIdOf)) return undefined
  const members = students.filter((entry) => classIdOf(entry) === classId)
  const same = JSON.stringify(sortedUids(members)) === JSON.stringify(action.memberUids)
  return same && members.length > 0 && members.length === action.headcount ? members : undefined
}

function sortedUids(members: readonly QuickRosterEntry[]): string[] {
  return members.map(uidOf).sort()
}
