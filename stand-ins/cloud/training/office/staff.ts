/*
 * Shows the teachers of a school, issues invite codes, and changes or removes memberships. Every
 * route first checks that its path names the caller's school. The two that act on a person go
 * through requireColleague, and then check whether the caller's own role is enough for the step.
 */
import * as v from 'valibot'
import { Refusal } from '../../../common/refusal.ts'
import { type AtSchool, administrator, teacher } from '../../accounts/guards.ts'
import { accounts, invites, type Membership, membershipOf, memberships } from '../../accounts/tables.ts'
import { type Family, found, route, type World } from '../../ground/route.ts'
import { newCode } from '../../ground/secrets.ts'

/** Without those that are mistaken for each other when read out. */
const CODE_SIGNS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'

/**
 * The owner's role is missing from the list, so nobody can be made owner by this route.
 */
const newRole = v.strictObject({ role: v.picklist(['admin', 'member', 'viewer']) })

/** The teachers of a school. To its clients one without further rights is a member. */
export const staffFamily: Family = {
  name: 'staff',
  routes: [
    route('GET /schools/:id/members', { who: teacher }, (call) => {
      requireOwnSchool(call)
      return {
        data: call
          .school(memberships)
          .where(({ role }) => role !== 'parent')
          .map(({ accountId, role }) => ({
            id: accountId,
            name: call.db(accounts).get(accountId)?.name,
            role: role === 'teacher' ? 'member' : role,
          })),
      }
    }),

    route('POST /schools/:id/invite', { who: administrator }, (call) => {
      requireOwnSchool(call)
      // The code itself is the id of the invite, so it can be looked up directly.
      const code = newCode(CODE_SIGNS, 6)
      call.db(invites).put({ id: code, schoolId: call.schoolId, role: 'teacher' })
      return { data: { code } }
    }),

    route('POST /schools/:id/members/:userId', { who: administrator, body: newRole }, (call) => {
      const colleague = requireColleague(call)
      // The guard also lets in administrators who are not the owner; this narrows it.
      if (call.membership.role !== 'owner') throw new Refusal(403, 'FORBIDDEN', '只有创建者可以调整角色')
      // The client's 'member' is stored as 'teacher', the reverse of what the list of members
      // does; 'admin' and 'viewer' are stored as sent.
      call
        .db(memberships)
        .put({ ...colleague, role: call.body.role === 'member' ? 'teacher' : call.body.role })
      return {}
    }),

    route('DELETE /schools/:id/members/:userId', { who: administrator }, (call) => {
      const colleague = requireColleague(call)
      // An administrator who is not the owner may remove only those stored as 'teacher'. Other
      // admins, and viewers too, are left to the owner.
      if (call.membership.role !== 'owner' && colleague.role !== 'teacher') {
        throw new Refusal(403, 'FORBIDDEN', '管理员只能移除普通成员')
      }
      // Only the tie to this school goes; the account is not touched.
      call.db(memberships).remove(colleague.id)
      return {}
    }),
  ],
}

/** The caller's role was checked for the school of the header, so the path may name no other. */
function requireOwnSchool({ schoolId, params }: AtSchool & { params: { id: string } }): void {
  if (params.id !== schoolId) throw new Refusal(403, 'SCHOOL_FORBIDDEN', '请先切换到这所学校')
}

function requireColleague(call: AtSchool & World & { params: { id: string; userId: string } }): Membership {
  requireOwnSchool(call)
  const member = membershipOf(call.db, call.params.userId, call.schoolId)
  // A parent is also a member of the school but no colleague, and gets the same answer as a
  // stranger.
  const colleague = found(member?.role === 'parent' ? undefined : member, '这位成员不在本校')
  // This holds for the owner as caller too, so owners cannot demote or remove themselves here.
  if (colleague.role === 'owner') throw new Refusal(403, 'FORBIDDEN', '不能修改或移除创建者')
  return colleague
}
