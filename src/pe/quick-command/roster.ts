import { trimmed } from '../../kit/plain-data.ts'

export interface QuickRosterEntry {
  student_uid?: string
  /** Stands in where `student_uid` is empty. */
  id?: string
  name: string
  className?: string
  classId?: string
  /** Stands in where `classId` is empty. */
  class_id?: string
}

/** The students that a name may mean, each once: 100 for the same characters, 90 for the same sound, 88 for a part. */
export type NameMatcher = <Row extends QuickRosterEntry>(
  token: string,
  roster: readonly Row[],
) => { hits?: readonly { student?: Row | undefined; score?: number }[] } | null | undefined

/** What a sentence is read against. */
export interface QuickContext {
  students?: readonly QuickRosterEntry[]
  /** Class names; of two that are said alike the first is meant. */
  classes?: readonly string[]
  /** The class chosen on the page, which decides between classes of one name. */
  activeClassId?: string
  /** Without it only the same characters name a student. */
  matcher?: NameMatcher | undefined
  now?: Date | number
}

export function uidOf(entry: QuickRosterEntry): string {
  return trimmed(entry.student_uid) || trimmed(entry.id)
}

export function classIdOf(entry: QuickRosterEntry): string {
  return trimmed(entry.classId) || trimmed(entry.class_id)
}

export function classNameOf(entry: QuickRosterEntry, { classes }: QuickContext): string {
  return trimmed(entry.className) || trimmed(entry.classId) || trimmed(classes?.[0])
}

/** The students of all classes of this name. */
export function studentsOf(className: string, context: QuickContext): QuickRosterEntry[] {
  return (context.students ?? []).filter((entry) => classNameOf(entry, context) === className)
}

/** How many students the class of this one has. */
export function classSize(student: QuickRosterEntry, context: QuickContext): number {
  const classId = classIdOf(student)
  if (!classId) return studentsOf(classNameOf(student, context), context).length
  return (context.students ?? []).filter((entry) => classIdOf(entry) === classId).length
}
