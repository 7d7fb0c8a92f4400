import { textOf } from '../../../../../kit/plain-data.ts'
import type { BatchContent } from '../../../../final/local-batch/build.ts'
import type { LocalRosterEntry } from '../../../hub/records.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import { pupilsOf, sortPupils } from '../work/pupils.ts'

/**
 * The class as the content of an empty batch. `own`: the phone's own roster as it is stored now, where the class
 * was drawn from it. No uid goes along: the computer finds each student by name, class and number.
 */
export function rosterContent(
  roster: ClassRoster | undefined,
  own: readonly LocalRosterEntry[] | undefined,
  projects: readonly string[],
): BatchContent {
  if (!roster?.students.length) throw new Error('请先选择班级和名单')
  if (own && !isUnchanged(roster, own)) throw new Error('手机里名单已变化，请重新打开本页核对')
  const listed = pupilsOf(roster.students, textOf)
  return {
    ok: true,
    projects: projects.map((name) => ({ key: name, name, kind: 'raw' })),
    students: (own ? listed : sortPupils(listed, 'number')).map(({ name, number, sex }, at) => ({
      name,
      className: roster.className,
      studentNumber: number,
      studentUid: '',
      gender: sex,
      source: { table: '手机本机名单', row: at + 1 },
    })),
  }
}

function isUnchanged({ className, students }: ClassRoster, own: readonly LocalRosterEntry[]): boolean {
  const stored = own
    .filter((row) => (row.className || '未分班') === className)
    .map(({ uid, name, number }) => [uid, name, textOf(number)])
  const shown = students.map(({ student_uid, name, student_number }) => [
    student_uid,
    name,
    textOf(student_number),
  ])
  return JSON.stringify(stored) === JSON.stringify(shown)
}
