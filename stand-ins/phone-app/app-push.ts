import * as v from 'valibot'
import { Refusal } from './refusal.ts'

export const pushFailures = [
  'NOT_CONFIGURED',
  'AUTH_REQUIRED',
  'ACCOUNT_CHANGED',
  'CONSENT_REQUIRED',
  'PERMISSION_DENIED',
  'REGISTRATION_FAILED',
  'STORAGE_UNAVAILABLE',
  'PUSH_BUSY',
  'STOP_FAILED',
  'TIMEOUT',
  'CLOSED',
] as const

type PushFailure = (typeof pushFailures)[number]
type Switching = 'enable' | 'disable'

/** The app's push plugin. Nothing is ever delivered. */
export interface AppPush {
  enabled(): boolean
  /** The next switching fails with this code; with `only`, the next one in that direction. */
  failNext(code: PushFailure, only?: Switching): void
  /** What pages reach as the plugin `AppPush`. */
  calls: Record<'status' | Switching, (argument: unknown) => object>
}

const REGISTRATION_ID = 'stand-in-phone'

const consented = v.object({ consent: v.literal(true) })

/** `cover` lays the system's question over the page, and resolves when it is gone. */
export function createAppPush(cover: () => Promise<void>): AppPush {
  let enabled = false
  let failure: { code: PushFailure; only: Switching | undefined } | undefined

  const status = () => ({ configured: true, enabled, registrationId: enabled ? REGISTRATION_ID : '' })

  function turn(way: Switching): object {
    if (failure && (failure.only ?? way) === way) {
      const { code } = failure
      failure = undefined
      throw new Refusal(code)
    }
    enabled = way === 'enable'
    return status()
  }

  return {
    enabled: () => enabled,
    failNext(code, only) {
      failure = { code, only }
    },
    calls: {
      status,
      async enable(wish) {
        if (!v.is(consented, wish)) throw new Refusal('CONSENT_REQUIRED')
        await cover()
        return turn('enable')
      },
      disable: () => turn('disable'),
    },
  }
}
