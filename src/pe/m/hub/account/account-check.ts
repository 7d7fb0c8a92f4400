/*
 * Finds out from the app which teacher is signed in and turns the whole exchange into one promise.
 * `ask` sends a request, `hear` judges the reply and either asks again or finishes, and every
 * outcome passes through `end`, which stops the timers and settles. The deadline covers all
 * requests together, not each one.
 */
import type { AccountChannel, AppMessage, NoReply } from '../../../../kit/account/channel.ts'
import { isSignedInPhase } from '../../../../kit/account/phases.ts'
import type { Clock, Stop } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'

const WHOLE_CHECK_MS = 8000
const BOOTING_REST_MS = 350
/**
 * Counts every request, the first and the fallback included. Fifteen requests have at most 14
 * rests between them, 14 × 350 = 4900 ms, which is within the deadline if replies are quick.
 */
const MOST_REQUESTS = 15

export const ACCOUNT_UNCLEAR = '账号状态无法确认，请返回工作台重新检查'
const SIGNED_OUT = '教师账号已退出或学校未确认，请重新登录'

export type AccountMethod = 'status' | 'navigationStatus' | 'analysisScope'

export interface AccountCheck {
  done: Promise<void>
  cancel(): void
}

/** Marks the failure of a check that was cancelled: it says nothing about the account. */
export class CheckCancelled extends HubError {}

/**
 * Asks the app which teacher is signed in, waits while the app is still starting, and hands the account to
 * `accept`. `navigationStatus` falls back to `status` once.
 */
export function askForAccount(
  clock: Pick<Clock, 'after'>,
  bridge: AccountChannel,
  first: AccountMethod,
  accept: (account: unknown) => void,
): AccountCheck {
  let method = first
  let requests = 0
  let stopAsking: Stop | undefined
  let rest: Stop | undefined
  // Replaced at once, since the promise runs its executor synchronously.
  let settle: (error?: Error) => void = () => undefined
  const done = new Promise<void>((resolve, reject) => {
    settle = (error) => (error ? reject(error) : resolve())
  })
  const deadline = clock.after(WHOLE_CHECK_MS, () => end(new HubError('账号检查超时，请返回工作台重试')))

  // May be called again, for instance by `cancel` after the end: a settled promise ignores it.
  const end = (error?: Error) => {
    deadline()
    rest?.()
    stopAsking?.()
    settle(error)
  }
  const ask = () => {
    requests += 1
    stopAsking = bridge.send({ method }, hear)
  }
  const hear = (reply: AppMessage | NoReply) => {
    if (typeof reply === 'string') return end(new HubError(ACCOUNT_UNCLEAR))
    // Changing `method` makes this branch impossible the next time, so there is one fallback at
    // most.
    if (method === 'navigationStatus' && reply['ok'] !== true) {
      method = 'status'
      return ask()
    }
    const snapshot = reply['ok'] === true ? readSnapshot(reply['snapshot']) : undefined
    if (snapshot?.phase === 'booting' && requests < MOST_REQUESTS) {
      rest = clock.after(BOOTING_REST_MS, ask)
      return
    }
    if (!isSignedInPhase(snapshot?.phase) || snapshot?.account?.['role'] !== 'teacher')
      return end(new HubError(SIGNED_OUT))
    // Whatever `accept` throws is replaced by the general message.
    try {
      accept(snapshot.account)
    } catch {
      return end(new HubError(ACCOUNT_UNCLEAR))
    }
    end()
  }

  ask()
  return { done, cancel: () => end(new CheckCancelled('账号状态已变化，请重新核对')) }
}

function readSnapshot(value: unknown): { phase: unknown; account?: AppMessage } | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const { phase, account } = value as { phase?: unknown; account?: unknown }
  return typeof account === 'object' && account !== null
    ? { phase, account: account as AppMessage }
    : { phase }
}
