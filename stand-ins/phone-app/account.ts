import type { AccountErrorCode } from '../../src/kit/account/codes.ts'
import type { AccountPhase } from '../../src/kit/account/phases.ts'
import type { AccountIdentity, HostAccountSnapshot } from '../../src/kit/account/snapshot.ts'
import { DAY_MS } from '../../src/kit/time/cloud-days.ts'
import type { OpenedSession } from '../cloud/accounts/sessions.ts'
import { defaultOwner, otherSchool, otherTeacher, parentOwner } from '../owners.ts'
import { Refusal } from './refusal.ts'

/** What the phone app can be in when a page asks it for the account. */
export const appStates = [
  'teacher',
  'otherTeacher',
  'otherSchool',
  'parent',
  'locked',
  'offline',
  'booting',
  'signedOut',
] as const
export type AppState = (typeof appStates)[number]

/** In the phone's secure storage, or only for the present. */
export const persistences = ['secure', 'temporary'] as const
export type Persistence = (typeof persistences)[number]

interface LinkCode {
  code: string
  expiresAt: number
}

/** The account as the app keeps it: who is signed in, and how far a sign-in has come. */
export interface Account {
  state(): AppState
  set(state: AppState): void
  phase(): AccountPhase
  /** Whoever is signed in stays so, with the cloud in reach or without. */
  reachCloud(reached: boolean): void
  persistence: Persistence
  /** The signed-in account, also while the cloud cannot be reached. */
  identity(): AccountIdentity | null
  /** The signed-in account; refuses when there is none. */
  requireIdentity(): AccountIdentity
  /** Grows whenever another account or school, or nobody, takes over. */
  revision(): number
  /** Refuses while the cloud cannot be reached. */
  requireCloud(): void
  /** That of the app's own session with the cloud, once it has one. */
  token(): string | undefined
  keepToken(token: string): string
  signIn(session: OpenedSession): void
  signOut(reason?: AccountErrorCode): void
  expire(): void
  showLink(link: LinkCode): void
  advanceLink(phase: 'linking' | 'exchanging' | 'persisting'): void
  /** Shows a failure that changes nothing else. */
  report(failure: AccountErrorCode): void
  snapshot(): Omit<HostAccountSnapshot, 'revokePending'>
}

export function createAccount(first: AppState): Account {
  const expiresAt = Date.now() + 30 * DAY_MS
  let state: AppState = 'signedOut'
  let phase: AccountPhase = 'signedOut'
  let identity: AccountIdentity | null = null
  let token: string | undefined
  let errorCode: AccountErrorCode | null = null
  let revision = 1
  let link: LinkCode | undefined

  function become(next: AppState, nextPhase: AccountPhase, who: AccountIdentity | null): void {
    if (scopeOf(who) !== scopeOf(identity)) {
      revision += 1
      token = undefined
    }
    state = next
    phase = nextPhase
    identity = who
    errorCode = null
  }

  // While the app starts it cannot say who is signed in, but the sign-in lasts.
  const known = (): AccountIdentity | null => (phase === 'booting' ? null : identity)

  const account: Account = {
    state: () => state,
    set(next) {
      if (next === 'booting') return become(next, 'booting', identity)
      if (next === 'signedOut' || next === 'locked') return become(next, 'signedOut', null)
      const { accountId, workspaceId } = owners[next]
      const role = next === 'parent' ? 'parent' : 'teacher'
      become(next, next === 'offline' ? 'offline' : 'signedIn', { accountId, workspaceId, role, expiresAt })
    },
    phase: () => phase,
    reachCloud(reached) {
      if (identity)
        become(reached ? stateFor(identity) : 'offline', reached ? 'signedIn' : 'offline', identity)
    },
    persistence: 'secure',
    identity: known,
    requireIdentity() {
      const who = known()
      if (!who) throw new Refusal(phase === 'expired' ? 'SESSION_EXPIRED' : 'SIGNED_OUT')
      return who
    },
    revision: () => revision,
    requireCloud() {
      if (phase === 'offline' || phase === 'booting') throw new Refusal('NETWORK_UNAVAILABLE')
    },
    token: () => token,
    keepToken(kept) {
      token = kept
      return kept
    },
    signIn({ accountId, schoolId, role, expiresAt, sessionToken }) {
      const who = { accountId, workspaceId: schoolId, role, expiresAt }
      become(stateFor(who), 'signedIn', who)
      token = sessionToken
    },
    signOut(reason) {
      become('signedOut', 'signedOut', null)
      errorCode = reason ?? null
    },
    expire() {
      become('signedOut', 'expired', null)
      errorCode = 'SESSION_EXPIRED'
    },
    showLink(shown) {
      link = shown
      account.advanceLink('linking')
    },
    advanceLink: (next) => become(state, next, null),
    report(failure) {
      errorCode = failure
    },
    snapshot: () => ({
      phase,
      account: known(),
      persistence: known() ? account.persistence : 'none',
      errorCode,
      ...(phase === 'linking' && link),
    }),
  }
  account.set(first)
  return account
}

/** The text under which pages file everything that belongs to one teacher at one school. */
export function scopeOf(identity: AccountIdentity | null): string {
  return identity ? JSON.stringify([identity.accountId, identity.workspaceId]) : ''
}

const owners = {
  teacher: defaultOwner,
  offline: defaultOwner,
  otherTeacher,
  otherSchool,
  parent: parentOwner,
}

function stateFor({ accountId, workspaceId, role }: AccountIdentity): AppState {
  if (role === 'parent') return 'parent'
  if (accountId !== defaultOwner.accountId) return 'otherTeacher'
  return workspaceId === defaultOwner.workspaceId ? 'teacher' : 'otherSchool'
}
