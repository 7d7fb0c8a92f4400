import { type Fields, fieldsOf } from '../../kit/plain-data.ts'
import { DAY_MS } from '../../kit/time/cloud-days.ts'
import { failure } from './envelope.ts'
import { type CloudWorld, readStored } from './world.ts'

/** The teacher's session with the cloud, as it is stored. Other pages read this form. */
export interface TeacherSession {
  token: string
  schoolId: string
  accountId: string
  /** Without it, or with 0, the phone never ends it by itself. */
  expiresAt?: number
}

/** The session is shared by all pages, so nothing of it is kept in memory. */
export interface Sessions {
  readonly storeKey: string
  /** Removes one that has expired. */
  get(): TeacherSession | null
  set(token: string, schoolId: string, expiresAt?: number, accountId?: unknown): void
  /** Stores the session that a reply of the cloud has opened, and gives it as read back. */
  adopt(opened: Fields, chosenSchool?: string): TeacherSession
  /** Also the copy of its school's teams. */
  clear(): void
  /** Notes the session of this moment. The check throws `SESSION_CHANGED` once it is another, or none. */
  watch(): { session: TeacherSession | null; check(): void }
}

export const configKey = (schoolId: unknown) => `pe-team-cloud-cfg:${schoolId}`

const sessionChanged = () => failure('SESSION_CHANGED', '账号已切换，本次旧请求已取消。')

export function createSessions(
  world: Pick<CloudWorld, 'clock' | 'local' | 'session'>,
  storeKey = 'pe-teacher-session',
): Sessions {
  /** Tells a session that was removed and stored again from one that stayed. */
  let epoch = 0

  const stored = (): Partial<TeacherSession> => fieldsOf(readStored(world.local, storeKey))

  const sessions: Sessions = {
    storeKey,
    get() {
      const session = stored()
      if (!session.token) return null
      if (!session.expiresAt || world.clock.now() <= session.expiresAt) return session as TeacherSession
      sessions.clear()
      return null
    },
    set(token, schoolId, expiresAt, accountId) {
      epoch += 1
      const session: TeacherSession = {
        token,
        schoolId,
        accountId: typeof accountId === 'string' ? accountId.trim() : '',
        expiresAt: expiresAt || world.clock.now() + 30 * DAY_MS,
      }
      world.local.set(storeKey, JSON.stringify(session))
    },
    adopt({ sessionToken, schoolId, expiresAt, accountId }, chosenSchool = '') {
      const end = Number(expiresAt) || world.clock.now() + 29 * DAY_MS
      sessions.set(String(sessionToken), String(schoolId || chosenSchool), end, accountId)
      const session = sessions.get()
      if (!session) throw failure('SESSION_EXPIRED', '云端会话过期，请重新登录')
      return session
    },
    clear() {
      epoch += 1
      const { schoolId } = stored()
      world.local.remove(storeKey)
      if (schoolId) world.session.remove(configKey(schoolId))
    },
    watch() {
      const session = sessions.get()
      const noted = epoch
      return {
        session,
        check() {
          const current = sessions.get()
          const same = (['token', 'accountId', 'schoolId'] as const).every(
            (name) => current?.[name] === session?.[name],
          )
          if (!same || epoch !== noted) throw sessionChanged()
        },
      }
    },
  }
  return sessions
}
