import { batch, type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../kit/env/env.ts'
import type { HostSnapshot } from './host-snapshot.ts'
import { isSameOwner, type TrainingOwner } from './people.ts'

/** The phone app's word, for a limited time, that this teacher may go on timing without the cloud. */
export interface OfflineTrainingSession extends TrainingOwner {
  revision: number
  expiresAt: number
  checkedAt: number
}

/** Nothing of it is stored: a grant lives as long as the page. */
export interface OfflineTrainingSessionStore {
  /** The valid session, for views: it ends within a second of its expiry. */
  readonly session: ReadonlySignal<OfflineTrainingSession | undefined>
  canAdoptOfflineTrainingSession(snapshot: HostSnapshot): boolean
  /** False also for a revoked grant, until the host has a newer revision of it. */
  adoptOfflineTrainingSession(snapshot: HostSnapshot): boolean
  /** The held session while it is valid. */
  getOfflineTrainingSession(): OfflineTrainingSession | undefined
  /** Whether one is held, valid or not. */
  hasOfflineTrainingSession(): boolean
  revokeOfflineTrainingSession(): void
  hasRevokedTrainingSession(): boolean
  clearRevokedTrainingSession(): void
  clearOfflineTrainingSession(): void
  /** Whose vault may still be saved after the grant has ended. */
  getTrainingRecoveryIdentity(): TrainingOwner | undefined
  subscribeOfflineTrainingSession(listener: () => void): Stop
}

const EXPIRY_CHECK_MS = 1000

export function createOfflineSessionStore(clock: Clock): OfflineTrainingSessionStore {
  const held = signal<OfflineTrainingSession>()
  const revoked = signal<OfflineTrainingSession>()
  const session = signal<OfflineTrainingSession>()
  const listeners = new Set<() => void>()
  let stopChecking: Stop | undefined

  function valid(): OfflineTrainingSession | undefined {
    const grant = held.value
    const now = clock.now()
    return grant && grant.checkedAt <= now && now < grant.expiresAt ? grant : undefined
  }

  function change(nextHeld: typeof held.value, nextRevoked: typeof revoked.value): void {
    if (nextHeld === held.peek() && nextRevoked === revoked.peek()) return
    stopChecking?.()
    stopChecking = nextHeld && clock.every(EXPIRY_CHECK_MS, () => (session.value = valid()))
    batch(() => {
      held.value = nextHeld
      revoked.value = nextRevoked
      session.value = nextHeld
    })
    for (const listener of [...listeners]) listener()
  }

  return {
    session,
    canAdoptOfflineTrainingSession: (snapshot) => grantOf(snapshot, clock.now()) !== undefined,
    adoptOfflineTrainingSession(snapshot) {
      const grant = grantOf(snapshot, clock.now())
      if (!grant) return false
      const ended = isSameOwner(revoked.value, grant) ? revoked.value : undefined
      if (ended && grant.revision <= ended.revision) return false
      const present = valid()
      const known =
        isSameOwner(present, grant) &&
        present?.revision === grant.revision &&
        present.expiresAt === grant.expiresAt
      if (!known) change(grant, ended ? undefined : revoked.value)
      return true
    },
    getOfflineTrainingSession: valid,
    hasOfflineTrainingSession: () => held.value !== undefined,
    revokeOfflineTrainingSession: () => change(undefined, held.value ?? revoked.value),
    hasRevokedTrainingSession: () => revoked.value !== undefined,
    clearRevokedTrainingSession: () => change(held.value, undefined),
    clearOfflineTrainingSession: () => change(undefined, undefined),
    getTrainingRecoveryIdentity() {
      const grant = revoked.value ?? held.value
      return grant && { userId: grant.userId, schoolId: grant.schoolId }
    },
    subscribeOfflineTrainingSession(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

function grantOf(snapshot: HostSnapshot, now: number): OfflineTrainingSession | undefined {
  const { phase, persistence, revision, account } = snapshot
  if (phase !== 'offline' || persistence !== 'secure' || revision === undefined || revision < 0)
    return undefined
  if (account?.role !== 'teacher' || !account.accountId || !account.workspaceId) return undefined
  const { accountId: userId, workspaceId: schoolId, expiresAt } = account
  return expiresAt > now ? { userId, schoolId, revision, expiresAt, checkedAt: now } : undefined
}
