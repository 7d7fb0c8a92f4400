import { isCount, isMap } from '../plain-data.ts'
import type { AppMessage } from './channel.ts'
import { type AccountErrorCode, isAccountErrorCode } from './codes.ts'
import { type AccountPhase, isPhase, isSignedInPhase } from './phases.ts'

/** Who is signed in, and for which school (`workspaceId`). */
export interface AccountIdentity {
  accountId: string
  workspaceId: string
  role: 'teacher' | 'parent'
  /** Until when the app vouches for it. */
  expiresAt: number
}

/** The account as the phone app tells it. */
export interface HostAccountSnapshot {
  phase: AccountPhase
  account: AccountIdentity | null
  persistence: (typeof PERSISTENCES)[number]
  /** The app has yet to tell the cloud of a sign-out. */
  revokePending: boolean
  errorCode: AccountErrorCode | null
  /** The link code and its end; checked in the phase `linking` only. */
  code?: string | undefined
  expiresAt?: number | undefined
  /** The outcome of a `password` request. Whoever reads it checks it. */
  auth?: unknown
  /** Changes with the account. Whoever reads it checks it. */
  revision?: unknown
}

export type SnapshotResult = { snapshot: HostAccountSnapshot } | { error: AccountErrorCode }

/** No 0, 1, I or O: the code is read off one screen and typed into another. */
export const LINK_CODE_SIGNS = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

const LINK_CODE = new RegExp(`^[${LINK_CODE_SIGNS}]{6}$`)
const ID = /^[\w-]{1,128}$/
const PERSISTENCES = ['secure', 'temporary', 'none'] as const

/** The snapshot, or null when any of it breaks its form. */
export function safeSnapshot(value: unknown): HostAccountSnapshot | null {
  if (!isMap(value)) return null
  const {
    phase,
    account,
    persistence,
    revokePending,
    errorCode,
    code,
    expiresAt,
    auth,
    revision,
    ...others
  } = value
  const sound =
    Object.keys(others).length === 0 &&
    isPhase(phase) &&
    PERSISTENCES.some((known) => known === persistence) &&
    typeof revokePending === 'boolean' &&
    (errorCode === null || isAccountErrorCode(errorCode)) &&
    (account === null || isIdentity(account)) &&
    (phase !== 'linking' || (matches(code, LINK_CODE) && isCount(expiresAt)))
  const snapshot = { phase, account, persistence, revokePending, errorCode, code, expiresAt, auth, revision }
  return sound ? (snapshot as HostAccountSnapshot) : null
}

/** A reply that must be a snapshot or one of the app's codes, and nothing more: else `INVALID_RESPONSE`. */
export function readSnapshotReply(reply: AppMessage): SnapshotResult {
  const { ok, snapshot: told, errorCode } = reply
  const exact = Object.keys(reply).length === 3
  const snapshot = exact && ok === true && safeSnapshot(told)
  if (snapshot) return { snapshot }
  return { error: exact && ok === false && isAccountErrorCode(errorCode) ? errorCode : 'INVALID_RESPONSE' }
}

/** The account that the snapshot shows as signed in, whatever its expiry. */
export function signedInAccount(snapshot: HostAccountSnapshot | null | undefined): AccountIdentity | null {
  return snapshot && isSignedInPhase(snapshot.phase) ? snapshot.account : null
}

function isIdentity(value: unknown): boolean {
  if (!isMap(value) || Object.keys(value).length !== 4) return false
  const { accountId, workspaceId, role, expiresAt } = value
  const known = role === 'teacher' || role === 'parent'
  return known && matches(accountId, ID) && matches(workspaceId, ID) && isCount(expiresAt)
}

const matches = (value: unknown, form: RegExp) => typeof value === 'string' && form.test(value)
