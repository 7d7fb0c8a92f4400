/*
 * Keeps the page's offline session in step with what the phone app says. A fallback uses the
 * session already held, or asks the app for a grant and adopts it once the open vault is closed. A
 * refresh prolongs the held session, takes a new one or revokes it. Since each question to the app
 * is a wait, sign-out is checked again after it, before anything is changed.
 */
import { type HostSnapshot, hostIdentityText } from '../host-snapshot.ts'
import type { OfflineTrainingSession } from '../offline-session.ts'
import { type AppReply, explicitlyEndedTrainingSession } from './app-calls.ts'
import { type Attempt, failed, type LinkDeps, type LinkResult } from './deps.ts'
import type { LinkFailure } from './status.ts'

/** Takes, renews and gives up the phone app's offline session. */
export interface OfflineGrant {
  /** What a link comes to when the cloud is out of reach. */
  fallBack(attempt: Attempt): Promise<LinkResult>
  /** Fails when the vault of an ended session cannot be saved; the session then stays marked as revoked. */
  refresh(): Promise<boolean>
  finishRevoked(): Promise<void>
}

const OFFLINE: LinkResult = { ok: true, offline: true }

export function createOfflineGrant({ env, identity, vault, session, app, status }: LinkDeps): OfflineGrant {
  const { offline } = identity
  const hasEnded = (reply: AppReply | undefined) => explicitlyEndedTrainingSession(reply, env.clock.now())
  // Turns a missing reply, a failed one and one with an unusable snapshot alike into undefined.
  const grantIn = (reply: AppReply | undefined) =>
    reply?.ok && offline.canAdoptOfflineTrainingSession(reply.snapshot) ? reply.snapshot : undefined

  /** Saving the open vault takes time, so the app is asked once more just before it locks. */
  async function adopt(offered: HostSnapshot, { current, mayLeave }: Attempt): Promise<LinkResult> {
    let grant = offered
    let reason: LinkFailure = 'network'
    try {
      await vault.closeTrainingStorage({
        // Reads `grant` at the time of the call, so once `beforeClose` has replaced it, the
        // confirmed grant is the one tested, not the first offer.
        canClose: () => current() && offline.canAdoptOfflineTrainingSession(grant) && mayLeave(),
        async beforeClose() {
          const reply = await app.ask('trainingSession')
          if (!current()) throw new Error('账号已改变')
          const named = reply?.ok && hostIdentityText(reply.snapshot)
          // Only a reply that names someone else counts as a change of account. No reply at all
          // leaves `reason` at 'network', so the link may be tried again.
          if (hasEnded(reply) || (named && named !== hostIdentityText(offered))) {
            reason = 'session_expired'
            throw new Error('原生账号或学校已改变')
          }
          const confirmed = grantIn(reply)
          if (!confirmed) throw new Error('本机授权暂时无法复核')
          grant = confirmed
        },
      })
    } catch {
      // The messages thrown above go no further than here: the caller learns only `reason`, or
      // 'signed_out' if a sign-out began meanwhile.
      return failed(current() ? reason : 'signed_out')
    }
    if (!current()) return failed('signed_out')
    // No wait follows from here on, so no sign-out can slip in between clearing the app session
    // and adopting the grant.
    session.clearAppSession()
    return offline.adoptOfflineTrainingSession(grant) ? OFFLINE : failed('network')
  }

  async function finishRevoked(): Promise<void> {
    const current = status.watch()
    await vault.closeTrainingStorage({ canClose: current })
    // Reached only when the vault has closed without an error. Until then the revoked mark keeps
    // naming the owner whose vault may still be saved.
    if (current()) offline.clearRevokedTrainingSession()
  }

  return {
    finishRevoked,
    async fallBack(attempt) {
      if (!attempt.current()) return failed('signed_out')
      // A held session settles the matter without asking the app: valid it serves, expired it
      // means signed out.
      if (offline.hasOfflineTrainingSession())
        return offline.getOfflineTrainingSession() ? OFFLINE : failed('signed_out')
      const grant = grantIn(await app.ask('trainingSession'))
      if (!attempt.current()) return failed('signed_out')
      return grant ? adopt(grant, attempt) : failed('network')
    },
    async refresh() {
      const current = status.watch()
      // Taken before the wait, so a session that runs out while the app is answering can still be
      // prolonged.
      const valid = offline.getOfflineTrainingSession()
      const reply = await app.ask('trainingSession')
      if (!current()) return false
      const grant = grantIn(reply)
      const ended = hasEnded(reply)
      const held = offline.hasOfflineTrainingSession()
      // A link has come online meanwhile: the open vault is no longer the grant's.
      if (!held && identity.linkedTeacher()) return false
      // A held session is prolonged only by the same revision for the same teacher and school. If
      // revision 4 is held and the app offers 5, this fails and the branch below revokes the held
      // one.
      if (grant && !ended && (!held || continues(grant, valid)))
        return offline.adoptOfflineTrainingSession(grant)
      // Without a usable reply, a held session that is still valid is left alone; one that has
      // expired is revoked.
      if (ended || grant || (held && !offline.getOfflineTrainingSession())) {
        // Revoking comes before the vault is saved, so the session is no longer given out during
        // that wait.
        offline.revokeOfflineTrainingSession()
        await finishRevoked()
      }
      return false
    },
  }
}

function continues({ revision, account }: HostSnapshot, held: OfflineTrainingSession | undefined): boolean {
  if (!held) return false
  return (
    revision === held.revision && account?.accountId === held.userId && account.workspaceId === held.schoolId
  )
}
