/*
 * Keeps the student list, groups and board of one opened class in step with later configurations.
 * Who is listed and which groups are offered stays as at the opening, while the board and the
 * check of waiting ops are computed from the configuration last given to update. Photo results sit
 * in a second signal, and a change there also recomputes the pupils and their hints.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { entryOf, fieldsOf, listOf, mapsIn, textOf } from '../../../../../kit/plain-data.ts'
import type { PointsGroup } from '../../../../points/boards/groups.ts'
import type { HubConfig, StudentRow } from '../../../hub/records.ts'
import type { PointsPendingOp } from '../drafts/format.ts'
import { blockedHint, buildIdentities, type PointsIdentity } from './identities.ts'
import { findClass, type OpenClass } from './opening.ts'

export interface Pupil extends PointsIdentity {
  photoReady: boolean
  /** Why they get no points; empty when they do. */
  hint: string
}

export interface BoardRow {
  name: string
  total: number
  n: number
}

export interface Roster {
  /** Those of the page's opening: no card moves under the teacher's finger. */
  readonly pupils: ReadonlySignal<readonly Pupil[]>
  readonly groups: readonly PointsGroup[]
  readonly board: ReadonlySignal<readonly BoardRow[]>
  /** Whether an op's student or group is in the class as it was tapped, by the computer's latest word. */
  readonly fits: ReadonlySignal<(op: PointsPendingOp) => boolean>
  /** Whether the group's members are students of the class, each of them once. */
  hasMembersOf(group: PointsGroup): boolean
  photoLoaded(photo: string, ready: boolean): void
  /** The computer has sent another configuration. */
  update(config: HubConfig): void
}

export function followRoster(first: HubConfig, { place, students, problem }: OpenClass): Roster {
  const config = signal(first)
  const loaded = signal<ReadonlyMap<string, boolean>>(new Map())

  // Reads both signals, so a computed value that calls it runs again after a new configuration or
  // a photo result.
  const pupilsOf = (list: readonly StudentRow[]): Pupil[] =>
    buildIdentities(list, config.value).map((identity) => {
      // Undefined means no result yet: the photo keeps its address but does not count as ready.
      // Only a reported false blanks the address.
      const photoReady = loaded.value.get(identity.photo)
      return {
        ...identity,
        photo: photoReady === false ? '' : identity.photo,
        photoReady: photoReady === true,
        hint: blockedHint(identity, photoReady === true),
      }
    })
  const pupils = computed(() => pupilsOf(students))

  const fits = computed(() => {
    // A later configuration needs a fresh lookup, because the students of the opening may have
    // left the class or been renamed since.
    const now = config.value === first ? pupils.value : pupilsOf(findClass(config.value, place).students)
    // Pupils with a hint are left out, so an op for a student who is blocked now does not fit.
    const names = new Map(now.filter(({ hint }) => !hint).map(({ uid, name }) => [uid, plain(name)]))
    const members = new Map(
      groupsOf(config.value, place.classId).map((group) => [group.group_id, membersText(group)]),
    )
    return (op: PointsPendingOp) => {
      if (problem) return false
      // A group that is gone gives undefined here, which equals no member text, so its ops stop
      // fitting.
      if (op.scope) return members.get(op.group_id) === membersText(op)
      return plain(op.name) !== '' && names.get(op.student_uid) === plain(op.name)
    }
  })

  return {
    pupils,
    groups: groupsOf(first, place.classId),
    board: computed(() => boardOf(config.value, place.classId)),
    fits,
    hasMembersOf({ member_uids }) {
      const uids = new Set(students.map(({ student_uid, id }) => student_uid || `roster:${id}`))
      // A repeated uid shrinks the set: a, a has size 1 but length 2 and is refused. An empty
      // group passes.
      return new Set(member_uids).size === member_uids.length && member_uids.every((uid) => uids.has(uid))
    },
    photoLoaded(photo, ready) {
      // The map is replaced, not changed in place, since a signal notifies only when its value is
      // another object. An unchanged result is skipped to spare a redraw.
      if (loaded.peek().get(photo) !== ready) loaded.value = new Map(loaded.peek()).set(photo, ready)
    },
    update(latest) {
      config.value = latest
    },
  }
}

export function groupsOf(config: HubConfig, classId: string): PointsGroup[] {
  const groups = mapsIn(entryOf(fieldsOf(config['pointsGroups']), classId))
  return groups.map(({ group_id, name, member_uids }) => ({
    group_id: textOf(group_id),
    name: textOf(name),
    member_uids: listOf(member_uids).map(textOf),
  }))
}

/**
 * Takes the first board of the class. A row without a name shows its uid, and a total or n that is
 * no number becomes 0.
 */
function boardOf(config: HubConfig, classId: string): BoardRow[] {
  const board = listOf(config['pointsBoard'])
    .map(fieldsOf)
    .find(({ class_id }) => textOf(class_id) === classId)
  return listOf(board?.['top'])
    .map(fieldsOf)
    .map(({ name, student_uid, total, n }) => ({
      name: textOf(name) || textOf(student_uid),
      total: Number(total) || 0,
      n: Number(n) || 0,
    }))
}

/**
 * NFC makes an accented letter equal whether it is stored as one character or as letter plus mark.
 */
const plain = (name: unknown) => textOf(name).trim().normalize('NFC')

/**
 * Sorted, so b, a and a, b give the same text and a mere reordering of members does not stop an
 * op.
 */
const membersText = ({ member_uids }: Pick<PointsGroup, 'member_uids'>) =>
  JSON.stringify(listOf(member_uids).map(textOf).sort())
