/*
 * Names the school roles and decides which role changes and removals a coach is offered for a
 * given member.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import type { SchoolMember } from '../../api/endpoints/schools.ts'
import type { SchoolRole } from '../../identity/people.ts'

export interface RoleChange {
  label: string
  to: SchoolRole
}

const ROLE_NAMES = { owner: '创建者', admin: '管理员', viewer: '只读助教' }

const TO_VIEWER: RoleChange = { label: '设为只读', to: 'viewer' }

const ROLE_CHANGES: Readonly<Record<string, readonly RoleChange[]>> = {
  member: [{ label: '设为管理', to: 'admin' }, TO_VIEWER],
  admin: [{ label: '取消管理', to: 'member' }, TO_VIEWER],
  viewer: [{ label: '恢复成员', to: 'member' }],
}

/**
 * A plain member has no entry in the table and gets its name from the fallback, as does a role
 * unknown here.
 */
export const roleName = (role: string): string => entryOf(ROLE_NAMES, role) ?? '成员'

/** What the page offers a coach to do with a member. The cloud has the last word. */
export function rightsOver(
  member: SchoolMember,
  coach: { id: string | null; role: SchoolRole },
): { changes: readonly RoleChange[]; removable: boolean } {
  // Comes before the check of the coach's role, so even an owner gets no actions on their own row.
  if (member.id === coach.id || member.role === 'owner') return { changes: [], removable: false }
  if (coach.role === 'owner') return { changes: entryOf(ROLE_CHANGES, member.role) ?? [], removable: true }
  // An admin may remove a plain member, but not a viewer or another admin, and is offered no role
  // changes.
  return { changes: [], removable: coach.role === 'admin' && member.role === 'member' }
}
