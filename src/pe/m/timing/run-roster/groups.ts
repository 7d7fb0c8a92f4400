import type { GroupChoice, RunRosterGroup, RunRosterStudent } from './adapter.ts'
import { indexOfKey, type RunRosterLap } from './rules.ts'

export const GROUP_SIZES = [4, 6, 8]

export function readChoice(saved: Partial<GroupChoice> | null | undefined): GroupChoice {
  const { mode, size, index } = saved ?? {}
  return {
    mode: mode === 'grp' ? 'grp' : 'all',
    size: GROUP_SIZES.find((known) => known === Number(size)) ?? 6,
    index: Math.max(0, Math.floor(Number(index)) || 0),
  }
}

/**
 * The choice with the groups that the class has, its students standing by number. A class that became smaller
 * ends at its last group.
 */
export function groupOf(choice: GroupChoice, students: readonly RunRosterStudent[]): RunRosterGroup {
  const count = Math.max(1, Math.ceil(runnersOf(students).length / choice.size))
  return { ...choice, count, index: Math.min(choice.index, count - 1) }
}

/** Only the present group can be tapped, besides those who already have a time. */
export function markOthers(
  students: readonly RunRosterStudent[],
  { mode, size, index }: RunRosterGroup,
  laps: readonly RunRosterLap[],
): readonly RunRosterStudent[] {
  if (mode !== 'grp') return students
  const group = new Set(
    runnersOf(students)
      .slice(index * size, (index + 1) * size)
      .map(({ key }) => key),
  )
  return students.map((student) =>
    student.off || group.has(student.key) || indexOfKey(laps, student.key) >= 0
      ? student
      : { ...student, off: '不在本组' },
  )
}

function runnersOf(students: readonly RunRosterStudent[]): RunRosterStudent[] {
  return students.filter(({ off }) => !off)
}
