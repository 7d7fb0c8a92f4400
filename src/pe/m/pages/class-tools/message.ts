/*
 * Defines the results that the class tools produce and builds the message that carries one to the
 * computer. A movement task is a result too, but lies outside the shown results, so the types keep
 * it from being sent.
 */
import type { MovementTask } from '../../../class-tools/movement-tasks.ts'
import type { Participant } from '../../../class-tools/participants.ts'
import type { OwnerIds } from '../../hub/records.ts'
import type { Place } from './place.ts'

export type Source = 'roster' | 'number'

interface Drawn {
  mode: Source
  range?: { first: number; last: number }
}

/** What the computer can show to the class. */
export type ShownResult =
  | (Drawn & { kind: 'group'; groups: Participant[][] })
  | (Drawn & { kind: 'pick'; picked: Participant })
  | { kind: 'draw'; mode: 'activity'; activity: string }

export type ClassToolsResult =
  | ShownResult
  | { kind: 'task'; mode: 'activity'; task: MovementTask; categoryName: string; recycled: boolean }

export function labelOf(participant: Participant): string {
  // The two kinds of participant are told apart by the key itself, so a student, who has
  // student_number instead, does not match. The number 7 reads "数字 7", and a student numbered 7
  // reads "7号" and the name.
  if ('number' in participant) return `数字 ${participant.number}`
  const { student_number, name } = participant
  return student_number ? `${student_number}号 ${name}` : name
}

/** The students whom a result names; none where it was drawn from numbers or activities. */
export function studentsIn(result: ShownResult): Participant[] {
  if (result.mode !== 'roster') return []
  return result.kind === 'group' ? result.groups.flat() : [result.picked]
}

export function classToolsMessage(
  result: ShownResult,
  place: Place,
  owner: OwnerIds,
  excluded: readonly string[],
) {
  // The roster and the excluded ids go along only with a result drawn from the roster; for numbers
  // and activities both lists are empty.
  const { kind, mode } = result
  return {
    version: 1,
    kind,
    mode,
    classId: place.classId,
    className: place.className,
    owner: { accountId: owner.accountId, workspaceId: owner.workspaceId },
    roster: mode === 'roster' ? place.students : [],
    excludedUids: mode === 'roster' ? excluded : [],
    result,
  }
}
