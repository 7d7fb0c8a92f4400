import * as v from 'valibot'
import type { OpenedSession } from '../../cloud/accounts/sessions.ts'
import type { Account } from '../account.ts'
import { Refusal } from '../refusal.ts'
import type { CloudClient } from './client.ts'

/** A request of the password forms: the role, the action and the action's own fields, all texts. */
export const passwordRequest = v.objectWithRest(
  { role: v.picklist(['teacher', 'parent']), action: v.string() },
  v.string(),
)
type PasswordRequest = v.InferOutput<typeof passwordRequest>

type Action = (fields: Record<string, string>) => Promise<object | undefined>

/** Carries out what the password forms ask. Login ticket and token stay in the app; the page gets the outcome. */
export function createPasswordActions(
  cloud: CloudClient,
  account: Account,
): (request: PasswordRequest) => Promise<object> {
  /** A new object for each sign-in: a reply for one that was cancelled finds another in its place. */
  let attempt: { loginTicket?: string } = {}

  const open =
    (name: string): Action =>
    (fields) =>
      cloud.post(`/auth/password/${name}`, fields)
  const signed =
    (name: string): Action =>
    (fields) =>
      cloud.postSigned(`/auth/password/${name}`, fields)

  const actions: Record<string, Action> = {
    code: open('code'),
    register: open('register'),
    reset: open('reset'),
    recover: open('recover'),
    bind: signed('bind'),
    name: signed('name'),
    addSchool: signed('add-school'),

    async login(fields) {
      attempt = {}
      const own = attempt
      const { loginTicket, schools, expiresAt } = await cloud.post<{
        loginTicket: string
        schools: { role: string }[]
        expiresAt: number
      }>('/auth/password/login', fields)
      own.loginTicket = loginTicket
      // The cloud calls a teacher without further rights a member; the forms do not know that word.
      const offered = schools.map((school) =>
        school.role === 'member' ? { ...school, role: 'teacher' } : school,
      )
      return { schools: offered, expiresAt }
    },

    async session({ role: _role, actionName: action = 'select', ...choice }) {
      const own = attempt
      const { loginTicket = '' } = own
      const opened = await cloud.post<OpenedSession>('/auth/password/session', {
        loginTicket,
        action,
        ...choice,
      })
      if (attempt !== own) {
        await cloud.revoke(opened.sessionToken)
        throw new Refusal('TICKET_INVALID')
      }
      const earlier = account.token()
      account.signIn(opened)
      await cloud.revoke(earlier)
      return {}
    },

    async close(fields) {
      await signed('close')(fields)
      account.signOut()
      return {}
    },

    async cancel() {
      attempt = {}
      return {}
    },
  }

  return async ({ action, ...fields }) => {
    const { role } = fields
    try {
      const run = Object.hasOwn(actions, action) ? actions[action] : undefined
      if (!run) throw new Refusal('INPUT_INVALID')
      return { role, action, outcome: 'success', ...(await run(fields)) }
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      return { role, action, outcome: 'failed', code: error.code, message: error.message }
    }
  }
}
