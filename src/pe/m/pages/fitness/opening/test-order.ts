import { inGroups } from '../../../../../kit/group-by.ts'
import { sexCode } from '../../../../fitness-task/items.ts'
import type { EntryPicker, PickerStudent } from '../../../score-entry/controls/entry-picker.ts'

export interface TestedStudent extends PickerStudent {
  gender?: unknown
  sex?: unknown
}

export interface OrderOptions {
  /** `roster`, `name` or `initial`; anything else is by number. */
  order?: string | undefined
  /** `male` or `female`; anything else is everybody. */
  gender?: string | undefined
}

interface CandidateOptions extends OrderOptions {
  includeAssigned?: boolean | undefined
  allowedIds?: readonly string[] | undefined
}

const GROUP_SIZE = 8
const byName = new Intl.Collator('zh-CN').compare

/** Who is shown and grouped first. It never stands for an order of finishing. */
export function createTestOrder(picker: EntryPicker) {
  function orderTestingStudents<Student extends TestedStudent>(
    students: readonly Student[],
    { order, gender }: OrderOptions = {},
  ): Student[] {
    const wanted = gender === 'male' || gender === 'female' ? sexCode(gender) : 0
    const chosen = students.filter((student) => !wanted || sexCode(student.gender ?? student.sex) === wanted)
    if (order === 'roster') return chosen
    const sort = order === 'name' || order === 'initial' ? order : 'number'
    return chosen.sort((a, b) => picker.compareStudents(a, b, sort))
  }

  function filterTestingCandidates<Student extends TestedStudent>(
    students: readonly Student[],
    assigned: readonly string[],
    query: string,
    options: CandidateOptions = {},
  ): Student[] {
    const { includeAssigned, allowedIds } = options
    const found = new Set(
      picker.filterCandidates(students, includeAssigned ? [] : assigned, query, { allowedIds }),
    )
    return orderTestingStudents(students, options).filter((student) => found.has(student))
  }

  function groupCandidates<Student extends TestedStudent>(
    students: readonly Student[],
    groupSize: unknown,
    options?: OrderOptions,
  ): Student[][] {
    const size = Math.max(1, Math.floor(Number(groupSize) || GROUP_SIZE))
    return inGroups(orderTestingStudents(students, options), size)
  }

  return {
    orderTestingStudents,
    filterTestingCandidates,
    groupCandidates,
    filterCandidates: picker.filterCandidates,
    memberKey: picker.key,
    studentInitials: picker.initialsOf,
  }
}

/** By number, those without one last, then by name. */
export function compareStudents(a: TestedStudent, b: TestedStudent): number {
  const [one, other] = [a, b].map(
    ({ student_number = '' }) => /^-?\d+$/.exec(String(student_number).trim())?.[0],
  )
  const byNumber = one && other ? Number(one) - Number(other) : Number(!one) - Number(!other)
  return byNumber || byName(a.name ?? '', b.name ?? '')
}

/** The first result that still waits for its student and was not skipped; -1 when there is none. */
export function nextPendingAssign(
  laps: readonly ({ assigned?: boolean; ids?: readonly string[] } | null | undefined)[],
  assignedKeys: readonly string[] = [],
  skipped: Readonly<Record<number, boolean>> = {},
): number {
  return laps.findIndex((lap, at) => {
    if (!lap || lap.assigned || skipped[at]) return false
    // Rows of older drafts may have lost their mark.
    return !(lap.ids?.length && lap.ids.every((key) => assignedKeys.includes(key)))
  })
}
