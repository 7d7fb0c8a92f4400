/*
 * Signs people in by two paths that both end in a session. With a password, the first request
 * hands out a login ticket and the list of schools, and the second spends that ticket at a school
 * which is selected, founded or joined. A platform code is itself a ticket of another kind, and
 * one request trades it for a session at the first school listed.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { id, text } from '../ground/fields.ts'
import { anyone, type Family, route } from '../ground/route.ts'
import { passwordFits } from '../ground/secrets.ts'
import type { Db } from '../ground/store.ts'
import { role } from './fields.ts'
import { acceptInvite, foundSchool, schoolsOf } from './schools.ts'
import { liveAccount, openSession } from './sessions.ts'
import { type Account, accountByPhone, profileOf, requireMembership } from './tables.ts'
import { issueTicket, spendTicket } from './tickets.ts'

const login = v.strictObject({ role, phone: v.string(), password: v.pipe(v.string(), v.maxLength(1024)) })

const platformCode = v.strictObject({ code: v.string(), name: v.optional(v.string()) })

const schoolChoice = v.variant('action', [
  v.strictObject({ loginTicket: v.string(), action: v.literal('select'), schoolId: id }),
  v.strictObject({ loginTicket: v.string(), action: v.literal('create'), name: text(48) }),
  v.strictObject({ loginTicket: v.string(), action: v.literal('join'), inviteCode: text(16) }),
])

/** A password gives a ticket, and the ticket one session at one school. */
export const signInFamily: Family = {
  name: 'sign-in',
  routes: [
    route('POST /auth/password/login', { who: anyone, body: login }, (call) => {
      const { db, body } = call
      // The role is part of the lookup, so one number can belong to a teacher's account and to a
      // parent's.
      const account = accountByPhone(db, body.role, body.phone)
      // An unknown number, an account without a password and a wrong password all get the same
      // answer.
      if (!account?.password || !passwordFits(body.password, account.password)) {
        throw new Refusal(401, 'LOGIN_INVALID', '手机号或密码不正确')
      }
      const { ticket, expiresAt } = issueTicket(call, 'login', account.id)
      return {
        data: { loginTicket: ticket, expiresAt, schools: schoolsOf(db, account), user: profileOf(account) },
      }
    }),

    route('POST /auth/password/session', { who: anyone, body: schoolChoice }, (call) => {
      const ticket = spendTicket(call, 'login', call.body.loginTicket)
      if (!ticket) throw new Refusal(401, 'TICKET_INVALID', '本次登录已过期，请重新登录')
      // The account may have been closed in the five minutes that a ticket lives. `openSession`
      // checks this too, but only after `chosenSchool` has founded or joined a school.
      const account = liveAccount(call.db, ticket.accountId)
      return { data: openSession(call, account.id, chosenSchool(call.db, account, call.body)) }
    }),

    route('POST /auth/wx-login', { who: anyone, body: platformCode }, (call) => {
      const ticket = spendTicket(call, 'platform', call.body.code)
      if (!ticket) throw new Refusal(401, 'TICKET_INVALID', '登录凭证已失效，请重试')
      const account = liveAccount(call.db, ticket.accountId)
      const schools = schoolsOf(call.db, account)
      // An account without any school still gets a session, with the fallback as its school id.
      const { sessionToken } = openSession(call, account.id, schools[0]?.schoolId ?? '')
      return { data: { token: sessionToken, user: profileOf(account), schools } }
    }),
  ],
}

function chosenSchool(db: Db, account: Account, choice: v.InferOutput<typeof schoolChoice>): string {
  // Selecting needs a membership that exists already. It stands before the check for parents
  // because it is the one action open to them.
  if (choice.action === 'select') return requireMembership(db, account.id, choice.schoolId).schoolId
  if (account.role === 'parent') throw new Refusal(403, 'SCHOOL_FORBIDDEN', '家长只能进入孩子的学校')
  return choice.action === 'create'
    ? foundSchool(db, account, choice.name)
    : acceptInvite(db, account, choice.inviteCode)
}
