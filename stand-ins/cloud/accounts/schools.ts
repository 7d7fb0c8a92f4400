/*
 * Records who belongs to which school: it lists a person's schools, founds new ones and admits
 * people by invite. Founding and accepting both end in a membership row, which is what the list is
 * drawn from. At the start, startData puts in two schools with the people and invites to use them.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { defaultOwner, otherSchool, otherTeacher, parentOwner, trialAccess } from '../../owners.ts'
import { id, text } from '../ground/fields.ts'
import { type Family, route, type World } from '../ground/route.ts'
import { hashPassword } from '../ground/secrets.ts'
import type { Db } from '../ground/store.ts'
import { signedIn } from './guards.ts'
import { type Account, accounts, invites, membershipOf, memberships, type Role, schools } from './tables.ts'

const newSchool = v.strictObject({ name: text(48) })
const invitation = v.strictObject({ code: text(16), schoolId: v.optional(id) })

export const schoolFamily: Family = {
  name: 'schools',
  routes: [
    route('GET /schools/mine', { who: signedIn }, ({ db, account }) => ({ data: schoolsOf(db, account) })),

    route('POST /schools', { who: signedIn, body: newSchool }, ({ db, account, body }) => {
      // Founding makes the founder an owner, so it is closed to parents, who enter by invite.
      if (account.role !== 'teacher') throw new Refusal(403, 'SCHOOL_FORBIDDEN', '家长只能进入孩子的学校')
      return { data: { school: db(schools).get(foundSchool(db, account, body.name)) } }
    }),

    ...(['POST /schools/join', 'POST /schools/join-share'] as const).map((address) =>
      route(address, { who: signedIn, body: invitation }, ({ db, account, body }) => {
        // Read before the invite is accepted; afterwards the school would be in the list in either
        // case.
        const earlier = schoolsOf(db, account).map(({ schoolId }) => schoolId)
        const schoolId = acceptInvite(db, account, body.code)
        // False for a newcomer, and spreading false adds nothing, so the reply then carries no
        // message.
        const note = earlier.includes(schoolId) && { message: '你已在这所学校' }
        return { data: { school: db(schools).get(schoolId) }, ...note }
      }),
    ),
  ],
  startData,
}

/** To its clients a teacher without further rights is a member. */
export function schoolsOf(db: Db, account: Account) {
  // Roles other than teacher, such as owner or parent, go out unchanged.
  return db(memberships)
    .where(({ accountId }) => accountId === account.id)
    .map(({ schoolId, role }) => ({
      schoolId,
      name: db(schools).get(schoolId)?.name,
      role: role === 'teacher' ? 'member' : role,
    }))
}

/** The id of the new school, whose administrator the founder is. */
export function foundSchool(db: Db, founder: Account, name: string): string {
  const schoolId = db(schools).add({ name }).id
  db(memberships).add({ schoolId, accountId: founder.id, role: 'owner' })
  return schoolId
}

/** The id of the invite's school. Who is a member already keeps their role. */
export function acceptInvite(db: Db, account: Account, code: string): string {
  // The lookup uses capitals, so a code may be typed in either case, but the ids of invites have
  // to be stored in capitals.
  const invite = db(invites).get(code.toUpperCase())
  // An unknown code and one for the other role get the same refusal, since undefined matches no
  // role.
  if (invite?.role !== account.role) throw new Refusal(422, 'INVITE_INVALID', '邀请码无效')
  const { schoolId, role } = invite
  // The invite is not used up and can admit others. An owner who accepts a teacher's invite to
  // their own school stays its owner, because nothing is written.
  if (!membershipOf(db, account.id, schoolId)) db(memberships).add({ schoolId, accountId: account.id, role })
  return schoolId
}

/**
 * Schools and accounts are put under the fixed ids of the owners module, so that other code can
 * name them. The memberships come after the accounts because they need the ids that open returns.
 */
function startData({ db, settings }: World): void {
  const [home, second] = [defaultOwner.workspaceId, otherSchool.workspaceId]
  db(schools).put({ id: home, name: defaultOwner.schoolName })
  db(schools).put({ id: second, name: otherSchool.schoolName })

  // All these accounts share one trial password, hashed separately for each at the configured
  // cost.
  const open = (id: string, role: Role, name: string, phone: string) => {
    const password = hashPassword(trialAccess.password, settings.passwordCost)
    return db(accounts).put({ id, role, name, phone, password, closed: false }).id
  }
  const first = open(defaultOwner.accountId, 'teacher', defaultOwner.teacherName, trialAccess.teacherPhone)
  const colleague = open(
    otherTeacher.accountId,
    'teacher',
    otherTeacher.teacherName,
    trialAccess.otherTeacherPhone,
  )
  const parent = open(parentOwner.accountId, 'parent', '王浩宇家长', trialAccess.parentPhone)

  db(memberships).add({ schoolId: home, accountId: first, role: 'owner' })
  // So the first teacher has two schools with different rights: owner in one, plain teacher in the
  // other.
  db(memberships).add({ schoolId: second, accountId: first, role: 'teacher' })
  db(memberships).add({ schoolId: home, accountId: colleague, role: 'teacher' })
  db(memberships).add({ schoolId: home, accountId: parent, role: 'parent' })

  // An invite works for one role only. The parent above already belongs to the home school, so
  // childInvite brings them just the note that they are a member, while otherChildInvite adds the
  // second school.
  db(invites).put({ id: trialAccess.schoolInvite, schoolId: second, role: 'teacher' })
  db(invites).put({ id: trialAccess.childInvite, schoolId: home, role: 'parent' })
  db(invites).put({ id: trialAccess.otherChildInvite, schoolId: second, role: 'parent' })
}
