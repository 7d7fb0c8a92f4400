/*
 * Signs a teacher in with two requests: the first trades phone and password for a login ticket and
 * a list of schools, the second trades the ticket and one school for a session, which
 * `sessions.adopt` stores. With one school both run in a single call; with several the ticket
 * waits in `attempt` until a school is chosen. Each reply is held against the current `attempt`
 * before it is used, so a sign-in that was cancelled or begun anew meanwhile does not open a
 * session late.
 */
import { type Fields, fieldsOf } from '../../kit/plain-data.ts'
import { type CloudFailure, dataOf, failure, failureOf, rowsOf } from './envelope.ts'
import type { Sessions, TeacherSession } from './sessions.ts'
import { chooseTransport, pageTransport } from './transport.ts'
import type { CloudWorld } from './world.ts'

export type Refused = { ok: false } & CloudFailure

export type LoginResult =
  { ok: true; user: unknown; schools: Fields[]; needsSchoolSelection?: true } | Refused

/** For the desktop and a plain browser; on the phone the app signs in. */
export interface PasswordSignIn {
  /** With one school the session is open afterwards; with several it waits for `selectLoginSchool`. */
  loginWithPassword(phone: string, password: string): Promise<LoginResult>
  selectLoginSchool(schoolId: string): Promise<TeacherSession>
  cancelPasswordLogin(): void
}

export const refused = (reason: CloudFailure): Refused => ({ ok: false, ...reason })

const loginStale = () => failure('LOGIN_STALE', '登录已取消，本次登录响应已丢弃')

export function createPasswordSignIn(world: CloudWorld, sessions: Sessions): PasswordSignIn {
  /** A new object for each sign-in: a reply for an earlier one finds another in its place. */
  let attempt: { loginTicket?: unknown } = {}

  async function openSession(loginTicket: unknown, chosen: unknown): Promise<TeacherSession> {
    const own = attempt
    const schoolId = String(chosen ?? '')
    const choice = { loginTicket: String(loginTicket), action: 'select', schoolId }
    const reply = await chooseTransport(world)({
      path: '/auth/password/session',
      method: 'POST',
      body: choice,
    })
    const body = reply.body()
    // Has to come before `adopt`, which stores the session for all pages.
    if (attempt !== own) throw loginStale()
    const data = dataOf(body)
    if (!data['sessionToken']) throw failureOf(body, 'SESSION_FAILED', '云端会话开启失败')
    return sessions.adopt(data, schoolId)
  }

  return {
    async loginWithPassword(phone, password) {
      if (!world.fetch) throw { code: 'NO_FETCH' }
      attempt = {}
      const own = attempt
      const send = pageTransport(world.fetch, world.clock)
      const body = (
        await send({ path: '/auth/password/login', method: 'POST', body: { phone, password } })
      ).body()
      if (attempt !== own) return refused(loginStale())
      const { loginTicket, user = null, schools: offered } = dataOf(body)
      if (!loginTicket) return refused(failureOf(body, 'LOGIN_FAILED', '登录失败'))

      const schools = rowsOf(offered)
      const [first] = schools
      if (!first)
        return refused(failure('NO_SCHOOL', '该账号还未加入学校，请先在教师账号页加入或创建学校后再登录。'))
      if (schools.length > 1) {
        own.loginTicket = loginTicket
        return { ok: true, user, schools, needsSchoolSelection: true }
      }
      // A failure of the second step becomes a refusal here, whereas a network failure of the
      // first request rejects.
      try {
        await openSession(loginTicket, first['schoolId'])
        return { ok: true, user, schools }
      } catch (error) {
        return refused(failureOf(fieldsOf(error), 'SESSION_FAILED', '云端会话开启失败，请重新登录'))
      }
    },

    async selectLoginSchool(schoolId) {
      const { loginTicket } = attempt
      // Taken out before the request, so a ticket serves one choice: a second call ends with
      // `TICKET_INVALID`, even while the first is under way.
      attempt.loginTicket = undefined
      if (!loginTicket) throw failure('TICKET_INVALID', '本次登录已过期，请重新登录')
      return openSession(loginTicket, schoolId)
    },

    cancelPasswordLogin() {
      // An exchange still on its way holds the old object, and ends with `LOGIN_STALE` when its
      // reply comes.
      attempt = {}
    },
  }
}
