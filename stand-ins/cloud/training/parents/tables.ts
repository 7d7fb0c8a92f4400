/*
 * Holds the bindings between parents and athletes and the leave requests, and decides which
 * athletes a parent may act for. bind writes a binding, childrenOf turns a caller's bindings into
 * athletes, and requireChild builds on that list to guard a single athlete.
 */
import type { HalfDay } from '../../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../../common/refusal.ts'
import type { AtSchool } from '../../accounts/guards.ts'
import type { SchoolDb } from '../../ground/school-rows.ts'
import { table } from '../../ground/store.ts'
import { type Athlete, athletes } from '../tables.ts'

export type Decision = 'pending' | 'approved' | 'rejected'

/** A parent follows an athlete, or has asked to. One for each pair. */
export interface Binding {
  id: string
  schoolId: string
  parentId: string
  athleteId: string
  status: Decision
}

/**
 * Borrows the parent, athlete and status fields of a binding, but its status is the decision on
 * the leave itself. One pair can have many leaves, so bindingId is not used for them.
 */
export interface Leave extends Binding {
  date: string
  session: HalfDay | 'full'
  reason: string
}

export const bindings = table<Binding>('parent-binding')
export const leaves = table<Leave>('leave')

export const bindingId = (parentId: string, athleteId: string): string => `${parentId}_${athleteId}`

export function bind(school: SchoolDb, parentId: string, athleteId: string, status: Decision): void {
  school(bindings).add({ id: bindingId(parentId, athleteId), parentId, athleteId, status })
}

/**
 * Pending and rejected bindings count only when the caller asks for that status. A binding whose
 * athlete no longer exists is dropped, because the empty array vanishes in flatMap.
 */
export function childrenOf({ school, account }: AtSchool, status: Decision = 'approved'): Athlete[] {
  return school(bindings)
    .where((binding) => binding.parentId === account.id && binding.status === status)
    .flatMap(({ athleteId }) => school(athletes).get(athleteId) ?? [])
}

/** Somebody else's child and one that does not exist get the same answer. */
export function requireChild(caller: AtSchool, athleteId: string): Athlete {
  const child = childrenOf(caller).find(({ id }) => id === athleteId)
  if (!child) throw new Refusal(403, 'CHILD_FORBIDDEN', '尚未绑定这个孩子，无法查看')
  return child
}
