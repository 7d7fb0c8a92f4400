import { type AppMessage, accountChannel, type ChannelEnv } from '../../../../kit/account/channel.ts'
import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import type { TeamCloud } from '../../../team-cloud/create-team-cloud.ts'
import type { OwnerIds } from '../../hub/records.ts'

/** Keeps a teacher from being shown the badges of whoever had the phone before. */
export interface AccountCheck {
  readonly inApp: boolean
  /** Whether the cloud may be read: the app has a teacher signed in, or there is no app to ask. */
  readonly ready: Promise<boolean>
  /** Whether the cloud session is that teacher's. Another one is removed. */
  verifySession(): boolean
}

const WAIT_MS = 10_000

export function checkAccount(env: ChannelEnv & Pick<Env, 'page'>, cloud: TeamCloud): AccountCheck {
  const channel = accountChannel(env)
  if (!channel.available()) {
    return { inApp: false, ready: Promise.resolve(true), verifySession: cloud.hasCloudSession }
  }
  let teacher: OwnerIds | undefined

  function verifySession(): boolean {
    const session = cloud.getSession()
    const isOwn =
      !!session && session.accountId === teacher?.accountId && session.schoolId === teacher.workspaceId
    if (!isOwn) cloud.clearSession()
    return isOwn
  }

  const ready = new Promise<boolean>((settle) => {
    const stop = channel.send({ method: 'status', waitMs: WAIT_MS }, (reply) => {
      teacher = typeof reply === 'string' ? undefined : teacherOf(reply)
      if (teacher) verifySession()
      settle(teacher !== undefined)
    })
    env.page.on('pagehide', () => {
      stop()
      teacher = undefined
      settle(false)
    })
  })
  return { inApp: true, ready, verifySession }
}

function teacherOf({ ok, snapshot }: AppMessage): OwnerIds | undefined {
  const { phase, account } = fieldsOf(snapshot)
  const { role, accountId, workspaceId } = fieldsOf(account)
  if (ok !== true || phase !== 'signedIn' || role !== 'teacher') return undefined
  return typeof accountId === 'string' && typeof workspaceId === 'string'
    ? { accountId, workspaceId }
    : undefined
}
