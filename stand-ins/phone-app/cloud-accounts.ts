/*
 * Answers the password forms from member records held in memory, and signs the shared `account` in
 * or out as a result. A request enters through the one returned function, which picks a handler by
 * `action` and turns a `Refusal` into a `failed` outcome. Signing in takes two requests: `login`
 * checks the password and leaves a ticket, then `session` spends it on a school. `register`,
 * `reset`, `recover` and `bind` rely on an earlier `code` request, whose challenge they use up.
 * Members, challenges and ticket live in the closure, so a new call of `createCloudAccounts`
 * starts afresh.
 */
import { randomUUID } from 'node:crypto'
import * as v from 'valibot'
import type { AccountIdentity } from '../../src/pe/m/hub/records.ts'
import { defaultOwner, otherSchool, otherTeacher } from '../owners.ts'
import type { Account } from './account.ts'
import { Refusal } from './refusal.ts'

/** What a person needs to try the password forms by hand. */
export const trialAccess = {
  teacherPhone: '13800000001',
  parentPhone: '13800000003',
  password: 'lanyue-2026',
  smsCode: '246810',
  schoolInvite: 'HEWAN-26',
  childInvite: 'CHILD-26',
  recoveryTicket: 'RECOVER-26',
}

/** A request of the password forms: the role, the action and the action's own fields, all texts. */
export const passwordRequest = v.objectWithRest(
  { role: v.picklist(['teacher', 'parent']), action: v.string() },
  v.string(),
)
type PasswordRequest = v.InferOutput<typeof passwordRequest>

interface School {
  schoolId: string
  name: string
  role: 'owner' | 'teacher' | 'parent'
}

/**
 * The same number can stand for a teacher and a parent as two members, because `byPhone` compares
 * role and phone together.
 */
interface Member {
  accountId: string
  role: AccountIdentity['role']
  phone: string
  password: string
  schools: School[]
}

/**
 * Five minutes. `session` refuses at equality, so a login at time t can be completed until just
 * before t + 300,000 ms.
 */
const TICKET_MS = 300_000

/** Sign-in with phone number and password, as the app carries it out with the cloud. */
export function createCloudAccounts(account: Account): (request: PasswordRequest) => Record<string, unknown> {
  const members = firstMembers()
  const challenges = new Map<string, string>()
  // There is one ticket at a time: a second login replaces the first. It holds the member object
  // itself, so schools that `session` adds stay with the member.
  let ticket: { member: Member; expiresAt: number } | undefined

  const byPhone = ({ role, phone }: PasswordRequest): Member | undefined =>
    members.find((member) => member.role === role && member.phone === phone)

  // Looks the member up at each call, so an identity that is not in the list, or was closed, is
  // refused like no identity at all.
  function signedInMember(): Member {
    const member = members.find(({ accountId }) => accountId === account.identity()?.accountId)
    if (!member) throw new Refusal('AUTH_REQUIRED')
    return member
  }

  // The challenge must have been issued for this very phone. A wrong code leaves it in place for
  // another try; a right one deletes it, so it cannot serve that phone twice.
  function useCode({ phone, code, challengeId = '' }: PasswordRequest): void {
    if (challenges.get(challengeId) !== phone || code !== trialAccess.smsCode)
      throw new Refusal('CODE_INVALID')
    challenges.delete(challengeId)
  }

  const actions: Record<string, (request: PasswordRequest) => object> = {
    code({ phone = '' }) {
      const challengeId = randomUUID()
      challenges.set(challengeId, phone)
      return { challengeId, retryAfterSeconds: 60 }
    },

    login(request) {
      const member = byPhone(request)
      if (!member || member.password !== request['password']) throw new Refusal('LOGIN_INVALID')
      ticket = { member, expiresAt: Date.now() + TICKET_MS }
      return { schools: member.schools, expiresAt: ticket.expiresAt }
    },

    register(request) {
      const { role, phone = '', password = '', inviteCode } = request
      if (!request['agreementVersion']) throw new Refusal('AGREEMENT_REQUIRED')
      if (byPhone(request)) throw new Refusal('PHONE_ALREADY_BOUND')
      // The invite is checked before `useCode`, so a mistyped one does not use up the challenge. A
      // teacher starts without schools and gets the first through `session`.
      const schools = role === 'parent' ? [schoolOfChild(inviteCode)] : []
      useCode(request)
      members.push({ accountId: randomUUID(), role, phone, password, schools })
      return {}
    },

    reset(request) {
      const member = byPhone(request)
      if (!member) throw new Refusal('AUTH_REQUIRED')
      useCode(request)
      member.password = request['password'] ?? ''
      return {}
    },

    // `phone` is the new number here and cannot find the member, so the first member of the role
    // is taken.
    recover(request) {
      const member = members.find(({ role }) => role === request.role)
      if (!member || request['recoveryTicket'] !== trialAccess.recoveryTicket)
        throw new Refusal('TICKET_INVALID')
      useCode(request)
      Object.assign(member, { phone: request['phone'], password: request['password'] })
      return {}
    },

    bind(request) {
      const member = signedInMember()
      if (byPhone(request)) throw new Refusal('PHONE_ALREADY_BOUND')
      useCode(request)
      Object.assign(member, { phone: request['phone'], password: request['password'] })
      return {}
    },

    session({ role, actionName = 'select', schoolId, name = '', inviteCode }) {
      if (!ticket || ticket.expiresAt <= Date.now()) throw new Refusal('TICKET_INVALID')
      const { member } = ticket
      // A created or joined school goes to the end of the list, where `at(-1)` picks it up below:
      // with two schools, the new one is the third and is the one signed in to. A bad invite
      // throws before the push and leaves the ticket usable.
      if (actionName === 'create') member.schools.push({ schoolId: randomUUID(), name, role: 'owner' })
      if (actionName === 'join') member.schools.push(schoolOfInvite(inviteCode))
      const school =
        actionName === 'select'
          ? member.schools.find((known) => known.schoolId === schoolId)
          : member.schools.at(-1)
      if (!school) throw new Refusal('SCHOOL_FORBIDDEN')
      // Spent only once a school is found, so a wrong `schoolId` can be corrected without a new
      // login.
      ticket = undefined
      account.signIn({ accountId: member.accountId, workspaceId: school.schoolId }, role)
      return {}
    },

    close({ password }) {
      const member = signedInMember()
      if (member.password !== password) throw new Refusal('LOGIN_INVALID')
      // Taking the member out also frees the phone number for a new `register`.
      members.splice(members.indexOf(member), 1)
      account.signOut()
      return {}
    },

    addSchool({ inviteCode }) {
      signedInMember().schools.push(schoolOfChild(inviteCode))
      return {}
    },

    cancel() {
      ticket = undefined
      return {}
    },

    name({ name }) {
      signedInMember()
      return { name }
    },
  }

  return (request) => {
    const { role, action } = request
    try {
      const run = actions[action]
      if (!run) throw new Refusal('INPUT_INVALID')
      // `cancel` only drops the local ticket, so it has to work without the cloud too.
      if (action !== 'cancel') account.requireCloud()
      return { role, action, outcome: 'success', ...run(request) }
    } catch (error) {
      // Only refusals are answers for the form; any other error goes on to the caller.
      if (!(error instanceof Refusal)) throw error
      return { role, action, outcome: 'failed', code: error.code, message: error.message }
    }
  }
}

function schoolOfInvite(code: string | undefined): School {
  if (code !== trialAccess.schoolInvite) throw new Refusal('INVITE_INVALID')
  return { schoolId: otherSchool.workspaceId, name: otherSchool.schoolName, role: 'teacher' }
}

function schoolOfChild(code: string | undefined): School {
  if (code !== trialAccess.childInvite) throw new Refusal('INVITE_INVALID')
  return { schoolId: defaultOwner.workspaceId, name: defaultOwner.schoolName, role: 'parent' }
}

/**
 * Builds new objects at each call, and each spread copies the school, so changes to one member
 * never show in another.
 */
function firstMembers(): Member[] {
  const { password, teacherPhone, parentPhone } = trialAccess
  const home = { schoolId: defaultOwner.workspaceId, name: defaultOwner.schoolName }
  const second = { schoolId: otherSchool.workspaceId, name: otherSchool.schoolName }
  return [
    {
      accountId: defaultOwner.accountId,
      role: 'teacher',
      phone: teacherPhone,
      password,
      schools: [
        { ...home, role: 'owner' },
        { ...second, role: 'teacher' },
      ],
    },
    {
      accountId: otherTeacher.accountId,
      role: 'teacher',
      phone: '13800000002',
      password,
      schools: [{ ...home, role: 'teacher' }],
    },
    { accountId: 'p1', role: 'parent', phone: parentPhone, password, schools: [{ ...home, role: 'parent' }] },
  ]
}
