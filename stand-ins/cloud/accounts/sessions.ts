/*
 * Opens, looks up and ends the sessions that bearer tokens stand for. Opening checks the account,
 * makes a token and stores a row under the token's digest, so the token itself leaves only in the
 * reply. A later lookup digests the presented token again to find that row. Where a sign-in is
 * required, the account is checked once more, so closing an account shuts out its sessions even
 * while their rows remain.
 */
import { DAY_MS } from '../../../src/kit/time/cloud-days.ts'
import { Refusal } from '../../common/refusal.ts'
import type { World } from '../ground/route.ts'
import { digestOf, newSecret } from '../ground/secrets.ts'
import { type Db, table } from '../ground/store.ts'
import { type Account, accounts, profileOf, type Role } from './tables.ts'

export interface Session {
  /** The digest of the token. */
  id: string
  accountId: string
  schoolId: string
  expiresAt: number
  /** For a page's session: that of the phone app which vouched for it, and with which it ends. */
  appSessionId: string | null
}

/** The `data` of every reply that opens a session. */
export interface OpenedSession {
  sessionToken: string
  accountId: string
  schoolId: string
  expiresAt: number
  role: Role
  user?: object
  parent?: object
}

export const sessions = table<Session>('session')

/**
 * Counted from the opening. A lookup never extends it, so a session ends after 30 days however
 * often it is used.
 */
const SESSION_MS = 30 * DAY_MS

export function openSession(
  { db, now }: World,
  accountId: string,
  schoolId: string,
  appSessionId: string | null = null,
): OpenedSession {
  const account = liveAccount(db, accountId)
  const { role } = account
  const sessionToken = newToken(account)
  const expiresAt = now + SESSION_MS
  db(sessions).put({ id: digestOf(sessionToken), accountId, schoolId, expiresAt, appSessionId })
  // A reply has one of the two keys, never both: `user` for a teacher, `parent` for any other
  // role.
  const profile = { [role === 'teacher' ? 'user' : 'parent']: profileOf(account) }
  return { sessionToken, accountId, schoolId, expiresAt, role, ...profile }
}

export function liveSession({ db, now }: World, token: string): Session | undefined {
  const session = db(sessions).get(digestOf(token))
  return session && now < session.expiresAt ? session : undefined
}

export function requireSession(world: World, token: string): { session: Session; account: Account } {
  const session = liveSession(world, token)
  if (!session) throw new Refusal(401, 'AUTH_REQUIRED', '登录已过期，请重新登录')
  return { session, account: liveAccount(world.db, session.accountId) }
}

export function liveAccount(db: Db, accountId: string): Account {
  const account = db(accounts).get(accountId)
  if (!account || account.closed) throw new Refusal(401, 'ACCOUNT_CLOSED', '账号已注销')
  return account
}

export function endSession(db: Db, sessionId: string): void {
  // Ending an app's session also ends the page sessions that name it; ending a page's session
  // leaves the app's alone.
  db(sessions).removeWhere(({ id, appSessionId }) => id === sessionId || appSessionId === sessionId)
}

export function endAllSessions(db: Db, accountId: string): void {
  db(sessions).removeWhere((session) => session.accountId === accountId)
}

/** Clients read the role from the middle part. The cloud trusts no claim: it looks the whole token up. */
function newToken({ id, role }: Account): string {
  const part = (value: object) => Buffer.from(JSON.stringify(value)).toString('base64url')
  // The token says `coach` where the rest of the code, and the reply beside it, say `teacher`.
  const claims = { sub: id, role: role === 'teacher' ? 'coach' : 'parent' }
  return [part({ typ: 'session' }), part(claims), newSecret()].join('.')
}
