/*
 * Puts questions to the phone app over the account channel and turns its loose answers into typed
 * ones. The methods go through ask, which gives nothing when the app is absent or silent; volume
 * key events come from the channel directly. The ticket and the vault's key are checked in form
 * before they are passed on. Two functions at the end separate a sign-in that is over from an app
 * that merely failed to answer.
 */
import { type AppMessage, accountChannel } from '../../../kit/account/channel.ts'
import { isTicket } from '../../../kit/account/ticket.ts'
import type { Stop } from '../../../kit/env/env.ts'
import { textOf } from '../../../kit/plain-data.ts'
import type { TrainingEnv } from '../../training-env.ts'
import { bytesOfHex } from '../../vault/format.ts'
import type { KeySource } from '../../vault/opening.ts'
import { type HostSnapshot, hostIdentityText, readHostSnapshot } from '../host-snapshot.ts'

export type VolumeKey = 'down' | 'up'

export interface AppReply {
  ok: boolean
  snapshot: HostSnapshot
  errorCode: string
  /**
   * The raw answer, from which the ticket and the key are read; they are unchecked at this point.
   */
  fields: AppMessage
}

export type TicketResult = { ticket: string } | { reason: 'signed_out' | 'session_expired' | 'network' }

/** What the training application asks of the phone app. */
export interface AppCalls {
  available(): boolean
  /** Nothing when the app does not answer. */
  ask(method: 'status' | 'trainingSession' | 'logout'): Promise<AppReply | undefined>
  requestHostH5Ticket(): Promise<TicketResult>
  trainingKey: KeySource
  armVolumeKeys(armed: boolean): Promise<boolean>
  onVolumeKey(listener: (key: VolumeKey) => void): Stop
}

/**
 * Holds for a single question. trainingKey asks two in a row, so it can take up to 24 seconds.
 */
const WAIT_MS = 12_000

export function createAppCalls(env: TrainingEnv): AppCalls {
  const channel = accountChannel(env)
  const available = () => env.INTEGRATED_TRAINING && channel.available()

  async function ask(method: string, params?: object): Promise<AppReply | undefined> {
    if (!available()) return undefined
    const fields = await channel.ask({ method, params, waitMs: WAIT_MS, endsWithBridge: true })
    // The channel gives a string in place of fields when it has no answer to hand over; callers
    // see that as undefined.
    if (typeof fields === 'string') return undefined
    const snapshot = readHostSnapshot(fields['snapshot'])
    return {
      ok: fields['ok'] === true,
      snapshot,
      errorCode: snapshot.errorCode || textOf(fields['errorCode']),
      fields,
    }
  }

  return {
    available,
    ask,
    async requestHostH5Ticket() {
      const reply = await ask('h5Ticket')
      const { ticket, expiresAt } = reply?.fields ?? {}
      // The ticket must outlast this moment: one with expiresAt equal to now is refused. Without a
      // code that ends the sign-in, the refusal then counts as a network failure, which may be
      // tried again.
      if (reply?.ok && isTicket(ticket) && typeof expiresAt === 'number' && expiresAt > env.clock.now())
        return { ticket }
      return { reason: endOf(reply) ?? 'network' }
    },
    async trainingKey({ userId, schoolId }, exists) {
      const held = await ask('trainingSession')
      const revision = held?.snapshot.revision
      // Compares the whole identity as text, such as [2,"teacher","a1","s1"]. A parent, another
      // school or a missing revision never matches, so no key is asked for in the wrong name.
      if (
        !held?.ok ||
        hostIdentityText(held.snapshot) !== JSON.stringify([revision, 'teacher', userId, schoolId])
      ) {
        throw new Error('APP账号或学校不一致，请重新登录')
      }
      // The app is told to create a key just when the caller says that nothing exists yet; a new
      // key could not open records written under an old one.
      const create = exists ? 'no' : 'yes'
      const reply = await ask('trainingKey', {
        accountId: userId,
        schoolId,
        revision: String(revision),
        create,
      })
      const key = reply?.ok && reply.fields['trainingKey']
      // Exactly 64 lowercase hex digits, which make 32 bytes; anything else ends in the error
      // below.
      if (typeof key === 'string' && /^[0-9a-f]{64}$/.test(key)) return bytesOfHex(key)
      throw new Error('本机加密密钥无法读取，请更新APP或重试；原记录已保留')
    },
    armVolumeKeys: async (armed) => (await ask('volumeKeyArm', { armed: String(armed) }))?.ok === true,
    onVolumeKey: (listener) =>
      channel.onEvent('volumeKey', ({ key }) => {
        if (key === 'down' || key === 'up') listener(key)
      }),
  }
}

/** Whether the app says outright that the sign-in is over. Silence is no such word. */
export function explicitlyEndedTrainingSession(reply: AppReply | undefined, now: number): boolean {
  // An offline account with expiresAt 1000 is over at now 1000. Where the host named no time,
  // expiresAt is NaN, the comparison is false, and the session goes on.
  if (endOf(reply)) return true
  if (!reply?.ok) return false
  const { phase, account } = reply.snapshot
  return phase === 'signedOut' || (phase === 'offline' && account !== undefined && account.expiresAt <= now)
}

/**
 * Other codes, and a missing reply, give undefined, so callers treat them as trouble that may
 * pass.
 */
function endOf(reply: AppReply | undefined): 'signed_out' | 'session_expired' | undefined {
  const code = reply?.errorCode
  if (code === 'SIGNED_OUT') return 'signed_out'
  return code === 'SESSION_EXPIRED' || code === 'SESSION_REVOKED' ? 'session_expired' : undefined
}
