import { mapsIn, trimmed } from '../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../kit/text/by-code-units.ts'
import { uid } from '../ids.ts'
import type { StoredRow } from '../ledger.ts'
import { classList, type ReadableStorage, saveClassList, type WritableStorage } from '../storage.ts'
import { distinctIds } from '../values.ts'
import { type BoardOptions, rankRows } from './ranking.ts'

/** Students of one class; a student may be in several groups. */
export interface PointsGroup {
  group_id: string
  name: string
  member_uids: string[]
}

export interface GroupTotal extends PointsGroup {
  members: number
  total: number
  count: number
}

type SavedGroups = readonly Partial<PointsGroup>[]

export const GROUPS_KEY = 'mingtai.pe-points-groups.v1'

export function groupsFromLS(storage: ReadableStorage | null | undefined, classId: string): PointsGroup[] {
  return readGroups(classList(storage, GROUPS_KEY, classId))
}

/** Saves the groups of one class; false when the storage refused. */
export function groupsToLS(
  storage: WritableStorage | null | undefined,
  classId: string,
  groups: SavedGroups,
): boolean {
  return saveClassList(storage, GROUPS_KEY, classId, readGroups(groups))
}

/** The students dealt at random into groups whose sizes differ by one at most. Nothing is saved. */
export function autoGroups(studentUids: readonly string[], groupCount: number): PointsGroup[] {
  const students = shuffled(distinctIds(studentUids))
  const count = Math.min(Math.floor(Number(groupCount)) || 0, students.length)
  return Array.from({ length: count }, (_, place) => ({
    group_id: uid('grp'),
    name: `第${place + 1}组`,
    member_uids: students.filter((_, turn) => turn % count === place),
  }))
}

/** The groups by the sum of their members' own points. Redemptions and awards to a whole group do not count. */
export function groupTotals(
  rows: readonly StoredRow[],
  groups: SavedGroups,
  options?: Omit<BoardOptions, 'excludeShop'> | null,
): GroupTotal[] {
  const board = rankRows(rows, { ...options, excludeShop: true })
  return readGroups(groups)
    .map((group) => {
      const members = board.filter(({ student_uid }) => group.member_uids.includes(student_uid))
      return {
        ...group,
        members: group.member_uids.length,
        total: members.reduce((sum, { total }) => sum + total, 0),
        count: members.reduce((sum, { count }) => sum + count, 0),
      }
    })
    .sort((a, b) => b.total - a.total || b.count - a.count || byCodeUnits(a.name, b.name))
}

/** The first group that holds the student. */
export function groupOf(groups: SavedGroups, studentUid: string): PointsGroup | undefined {
  return readGroups(groups).find((group) => group.member_uids.includes(trimmed(studentUid)))
}

function readGroups(groups: SavedGroups): PointsGroup[] {
  return mapsIn(groups)
    .map((group) => ({
      group_id: trimmed(group.group_id),
      name: trimmed(group.name),
      member_uids: distinctIds(group.member_uids),
    }))
    .filter((group) => group.group_id)
}

function shuffled(ids: readonly string[]): string[] {
  const deck = [...ids]
  for (let last = deck.length - 1; last > 0; last--) {
    const drawn = Math.floor(Math.random() * (last + 1))
    const [top = '', other = ''] = [deck[last], deck[drawn]]
    deck[last] = other
    deck[drawn] = top
  }
  return deck
}
