/*
 * Gives a page of the app a session without a login of its own. The signed-in app asks for a
 * ticket tied to its session, and the page trades it for a new session with the same account and
 * school.
 */
import * as v from 'valibot'
import { Refusal } from '../../common/refusal.ts'
import { anyone, type Family, route } from '../ground/route.ts'
import { signedIn } from './guards.ts'
import { openSession, sessions } from './sessions.ts'
import { issueTicket, spendTicket, ticketsSince } from './tickets.ts'

const TICKETS_A_MINUTE = 5

const exchange = v.strictObject({ ticket: v.string() })

/** The app vouches for one of its pages with a ticket, which the page exchanges for a session of its own. */
export const pageSessionFamily: Family = {
  name: 'page-sessions',
  routes: [
    route('POST /app-account/h5-ticket', { who: signedIn }, (call) => {
      const { db, now, account, session } = call
      // Counts before issuing: the fifth ticket finds four and passes, the sixth finds five and is
      // refused.
      if (ticketsSince(db, 'page', account.id, now - 60_000) >= TICKETS_A_MINUTE) {
        throw new Refusal(429, 'REQUEST_LIMITED', '操作较频繁，请稍后重试')
      }
      return { data: issueTicket(call, 'page', account.id, session.id) }
    }),

    route('POST /app-account/h5-exchange', { who: anyone, body: exchange }, (call) => {
      const ticket = spendTicket(call, 'page', call.body.ticket)
      // A ticket is not enough by itself: the app's session must still exist, and it supplies the
      // account and school.
      const voucher = call.db(sessions).get(ticket?.sessionId ?? '')
      if (!voucher) throw new Refusal(401, 'TICKET_INVALID', '短票已失效')
      return { data: openSession(call, voucher.accountId, voucher.schoolId, voucher.id) }
    }),
  ],
}
