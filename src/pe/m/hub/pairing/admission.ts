/*
 * Holds two proofs for tying a computer to earlier work: one has the app store a witness and
 * compares what comes back, the other questions the computer itself. Both run the caller's `check`
 * around their waits, so that a situation that has changed meanwhile stops them before the next
 * step.
 */
import type { HubServices } from '../hub-services.ts'
import { askProtectedStorage, bindingError } from '../link/binding/requests.ts'
import { validWitness } from '../link/binding/witness.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { AccountRevision, Check, StorageBindingReply, WitnessProposal } from '../link/services.ts'
import type { PairCandidate, PairedComputer, StorageWitness } from '../records.ts'

export interface WitnessChange {
  computer: PairCandidate
  scope: string
  proposal: WitnessProposal
  previous: StorageWitness | null
  check: Check
  revision: AccountRevision
  selector: { expectedRevision: number; tokenDigest: string; previousTokenDigest: string | null }
}

/** Has the app keep which earlier work belongs to the computer. */
export async function commitWitness(
  hub: Pick<HubServices, 'bridge' | 'scope'>,
  { computer, scope, proposal, previous, check, revision, selector }: WitnessChange,
): Promise<StorageBindingReply> {
  await check()
  // Without an earlier witness the expected revision is 0; after one with revision 4 it is 4.
  const params = { expectedRevision: previous?.revision ?? 0, proposal, selector }
  const reply = await askProtectedStorage(hub, 'hubStorageBindingCommit', params, scope, revision)
  await check()
  // A reply alone is no proof: witness, destination and token digest must all match what was asked
  // for.
  const saved =
    validWitness(reply.binding, scope, computer.computerIdentity) &&
    reply.binding.logicalDestination === proposal.logicalDestination &&
    reply.selectedTokenDigest === selector.tokenDigest
  if (!saved) throw bindingError('原电脑资料选源未能安全保存，原件仍保留')
  return reply
}

/** Fails unless the computer is there, is still itself, and still knows the teacher's classes. */
export async function verifyLiveComputer(
  hub: Pick<HubServices, 'trust' | 'transport' | 'pairs'>,
  computer: PairedComputer,
  scope: string,
  check: Check,
): Promise<void> {
  await check()
  const owner = await hub.trust.trustedOwner(computer, scope)
  await check()
  // Identity is compared before the owner's ticket is used for the roster request.
  if (!sameComputer(computer.computerIdentity, owner.computerIdentity)) {
    throw bindingError('原电脑完整设备身份不一致，请人工核对')
  }
  await hub.trust.verifyPairIdentity(computer, owner, scope)
  await check()
  const headers = { 'X-PE-Owner-Ticket': owner.ticket }
  const reply = await hub.transport.computerRequest(computer, '/__pe/hub/config', { headers })
  await check()
  const { ok, students } = (reply ?? {}) as { ok?: unknown; students?: unknown }
  // An empty list passes here; whether the roster fits the teacher is left to `verifyOwner`.
  if (ok !== true || !Array.isArray(students)) {
    throw bindingError('原电脑名单归属暂不能核对，原件仍保留')
  }
  hub.pairs.verifyOwner(reply, scope)
}
