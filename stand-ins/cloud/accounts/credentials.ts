/*
 * Gives accounts their phone number and password, through routes to register, reset, recover and
 * bind. A client first asks for a code and then sends it back with the new credentials; each route
 * spends the code under its own purpose before setCredentials writes the pair. Reset and recover
 * finish with shutOut, so that nothing opened under the old password goes on.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { text } from '../ground/fields.ts'
import { anyone, type Family, route, type World } from '../ground/route.ts'
import { hashPassword } from '../ground/secrets.ts'
import type { Db } from '../ground/store.ts'
import { newPassword, phone, role } from './fields.ts'
import { signedIn } from './guards.ts'
import { acceptInvite } from './schools.ts'
import { endAllSessions, liveAccount } from './sessions.ts'
import { purposes, sendSmsCode, spendSmsCode } from './sms-codes.ts'
import { type Account, accountByPhone, accounts, type Role } from './tables.ts'
import { liveTicket, voidTickets } from './tickets.ts'

const AGREEMENT_VERSION = '2026-09-10'

const codeWish = v.strictObject({
  role,
  phone,
  purpose: v.picklist(purposes),
  recoveryTicket: v.optional(text(64)),
})
/**
 * The common form, which registration and recovery extend. It is strict, so an unknown key is
 * refused and not silently dropped.
 */
const proven = v.strictObject({
  role,
  phone,
  password: newPassword,
  code: v.string(),
  challengeId: v.string(),
})
const registration = v.strictObject({
  ...proven.entries,
  agreementVersion: v.optional(v.string()),
  name: text(24),
  inviteCode: v.optional(text(64)),
})
const recovery = v.strictObject({ ...proven.entries, recoveryTicket: text(64) })

/** Every way to a phone number and a password; each takes a code that was sent to that number. */
export const credentialFamily: Family = {
  name: 'credentials',
  routes: [
    route('POST /auth/password/code', { who: anyone, body: codeWish }, (call) => {
      // Called for its refusal alone: no recovery code goes out unless the ticket already leads to
      // a live account of this role.
      if (call.body.purpose === 'recover')
        accountToRecover(call, call.body.role, call.body.recoveryTicket ?? '')
      return { data: sendSmsCode(call, call.body.phone, call.body.purpose) }
    }),

    route('POST /auth/password/register', { who: anyone, body: registration }, (call) => {
      const { role, name, agreementVersion, inviteCode = '' } = call.body
      // A version left out differs as well and is refused like an outdated one, before the code is
      // spent.
      if (agreementVersion !== AGREEMENT_VERSION) {
        throw new Refusal(422, 'AGREEMENT_REQUIRED', '请阅读并同意当前版本协议')
      }
      spendSmsCode(call, 'register', call.body)
      // The row is added without credentials because setCredentials needs the account's id to tell
      // it from another holder of the number.
      const account = call.db(accounts).add({ role, name, phone: null, password: null, closed: false })
      setCredentials(call, account, call.body)
      // Only a parent joins a school in this step; a teacher founds or joins one after signing in.
      if (role === 'parent') acceptInvite(call.db, account, inviteCode)
      return {}
    }),

    route('POST /auth/password/reset', { who: anyone, body: proven }, (call) => {
      // The code comes first, so only somebody who received it learns that the number is not
      // registered.
      spendSmsCode(call, 'reset', call.body)
      const account = accountByPhone(call.db, call.body.role, call.body.phone)
      if (!account) throw new Refusal(404, 'LOGIN_INVALID', '这个手机号还没有注册')
      setCredentials(call, account, call.body)
      shutOut(call.db, account)
      return {}
    }),

    route('POST /auth/password/recover', { who: anyone, body: recovery }, (call) => {
      // The ticket picks the account, not the phone number, which is how an account can move to a
      // new number.
      const account = accountToRecover(call, call.body.role, call.body.recoveryTicket)
      spendSmsCode(call, 'recover', call.body)
      setCredentials(call, account, call.body)
      shutOut(call.db, account)
      return {}
    }),

    route('POST /auth/password/bind', { who: signedIn, body: proven }, (call) => {
      const { account, body } = call
      // A role left out counts as teacher, so a parent has to name theirs.
      if (body.role !== account.role) throw new Refusal(409, 'ACCOUNT_CONFLICT', '账号归属冲突')
      spendSmsCode(call, account.role === 'teacher' ? 'bind' : 'migrate', body)
      setCredentials(call, account, body)
      return {}
    }),
  ],
}

/** Whoever held a token or a ticket of this account holds nothing now. */
export function shutOut(db: Db, account: Account): void {
  endAllSessions(db, account.id)
  voidTickets(db, account.id)
}

/**
 * A ticket that is not live and one for an account of another role end in the same refusal, since
 * an undefined account has no role that could match. The ticket is looked up and not spent,
 * because it serves twice: for the code request and for the recovery itself.
 */
function accountToRecover(world: World, role: Role, recoveryTicket: string): Account {
  const ticket = liveTicket(world, 'recovery', recoveryTicket)
  const account = ticket && liveAccount(world.db, ticket.accountId)
  if (account?.role !== role) throw new Refusal(401, 'TICKET_INVALID', '恢复凭证无效或已过期')
  return account
}

/**
 * A number may belong to one account per role, so a teacher and a parent can share it. Finding the
 * account itself as the holder is no conflict, which lets a reset keep the number. The row is
 * built from the account passed in, so a stale copy would bring back old values in its other
 * fields.
 */
export function setCredentials(
  { db, settings }: World,
  account: Account,
  wish: { phone: string; password: string },
): void {
  const holder = accountByPhone(db, account.role, wish.phone)
  if (holder && holder.id !== account.id) throw new Refusal(409, 'PHONE_ALREADY_BOUND', '手机号已绑定')
  db(accounts).put({
    ...account,
    phone: wish.phone,
    password: hashPassword(wish.password, settings.passwordCost),
  })
}
