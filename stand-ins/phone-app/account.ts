import { randomInt } from 'node:crypto'
import type { AccountIdentity, OwnerIds } from '../../src/pe/m/hub/records.ts'
import { defaultOwner, otherSchool, otherTeacher } from '../owners.ts'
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

type Phase = 'booting' | 'signedOut' | 'linking' | 'exchanging' | 'persisting' | 'signedIn' | 'offline'

/** The account as the app keeps it: who is signed in, and how far a sign-in has come. */
export interface Account {
  state(): AppState
  set(state: AppState): void
  /** The signed-in account, also while the cloud cannot be reached. */
  identity(): AccountIdentity | null
  /** The signed-in account; refuses when there is none. */
  requireIdentity(): AccountIdentity
  /** Grows whenever another account or school, or nobody, takes over. */
  revision(): number
  /** Refuses while the cloud cannot be reached. */
  requireCloud(): void
  signIn(owner: OwnerIds, role: AccountIdentity['role']): void
  signOut(): void
  startLink(): void
  /** Every ask brings a link one step further, until the account is signed in. */
  pollLink(): void
  snapshot(): Record<string, unknown>
}

const DAY_MS = 86_400_000
const LINK_CODE_LETTERS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

export function createAccount(first: AppState): Account {
  const expiresAt = Date.now() + 30 * DAY_MS
  let state: AppState = 'signedOut'
  let phase: Phase = 'signedOut'
  let identity: AccountIdentity | null = null
  let revision = 1
  let link: { code: string; expiresAt: number; ahead: Phase[] } = { code: '', expiresAt: 0, ahead: [] }

  function become(next: AppState, nextPhase: Phase, who: AccountIdentity | null): void {
    if (scopeOf(who) !== scopeOf(identity)) revision += 1
    state = next
    phase = nextPhase
    identity = who
    link.ahead = []
  }

  function signIn(owner: OwnerIds, role: AccountIdentity['role']): void {
    const { accountId, workspaceId } = owner
    become(stateFor(owner, role), 'signedIn', { accountId, workspaceId, role, expiresAt })
  }

  // While the app starts it cannot say who is signed in, but the sign-in lasts.
  const known = (): AccountIdentity | null => (phase === 'booting' ? null : identity)

  const account: Account = {
    state: () => state,
    set(next) {
      if (next === 'booting') become(next, 'booting', identity)
      else if (next === 'signedOut' || next === 'locked') become(next, 'signedOut', null)
      else signIn(owners[next], next === 'parent' ? 'parent' : 'teacher')
      if (next === 'offline') become(next, 'offline', identity)
    },
    identity: known,
    requireIdentity() {
      const who = known()
      if (!who) throw new Refusal('SIGNED_OUT')
      return who
    },
    revision: () => revision,
    requireCloud() {
      if (phase === 'offline' || phase === 'booting') throw new Refusal('NETWORK_UNAVAILABLE')
    },
    signIn,
    signOut: () => become('signedOut', 'signedOut', null),
    startLink() {
      if (identity) throw new Refusal('LINK_NOT_AVAILABLE')
      const letters = Array.from({ length: 6 }, () => LINK_CODE_LETTERS[randomInt(LINK_CODE_LETTERS.length)])
      const ahead: Phase[] = ['linking', 'exchanging', 'persisting', 'signedIn']
      link = { code: letters.join(''), expiresAt: Date.now() + 600_000, ahead }
      phase = 'linking'
    },
    pollLink() {
      phase = link.ahead.shift() ?? phase
      if (phase === 'signedIn' && !identity) signIn(defaultOwner, 'teacher')
    },
    snapshot: () => ({
      phase,
      account: known(),
      persistence: known() ? 'secure' : 'none',
      revokePending: false,
      errorCode: null,
      ...(phase === 'linking' && { code: link.code, expiresAt: link.expiresAt }),
    }),
  }
  account.set(first)
  return account
}

/** The text under which pages file everything that belongs to one teacher at one school. */
export function scopeOf(identity: AccountIdentity | null): string {
  return identity ? JSON.stringify([identity.accountId, identity.workspaceId]) : ''
}

const parent = { accountId: 'p1', workspaceId: defaultOwner.workspaceId }
const owners = { teacher: defaultOwner, offline: defaultOwner, otherTeacher, otherSchool, parent }

function stateFor(owner: OwnerIds, role: AccountIdentity['role']): AppState {
  if (role === 'parent') return 'parent'
  if (owner.accountId !== defaultOwner.accountId) return 'otherTeacher'
  return owner.workspaceId === defaultOwner.workspaceId ? 'teacher' : 'otherSchool'
}
