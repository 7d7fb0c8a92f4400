/*
 * Gives the paired computer and each recoverable record a fingerprint of the computer identity
 * behind it, or a state that says why there is none. The identities are hashed one after another,
 * so the account or the records can change in between. The operation snapshot is therefore
 * confirmed along the way, and the records are read a second time before the result is returned.
 */
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { identityKey } from '../link/proof/computer-identity.ts'
import type { IdentityFingerprint, MHub, TransferSource } from '../mhub-api.ts'

type Deps = Pick<HubServices, 'surroundings' | 'epochs' | 'scope' | 'pairs' | 'digests'>

/** Lets a teacher compare, digit by digit, the paired computer with the ones that the records were made for. */
export async function identitySummary(
  hub: Deps,
  entriesNow: () => TransferSource[],
): ReturnType<MHub['scoreRecoveryIdentitySummary']> {
  if (!hub.surroundings.insideApp()) throw new HubError('请先确认当前教师账号与学校')
  const operation = hub.epochs.snapshot()
  hub.epochs.require(operation)
  const offered = entriesNow()
  const pairedIdentity = hub.pairs.computer()?.computerIdentity
  // No stored pairing at all is told apart from one that is there but yields no identity.
  const without = hub.pairs.rawText() === null ? 'no-pair' : 'invalid'

  const describe = async (
    identity: unknown,
    missing: IdentityFingerprint['state'],
  ): Promise<IdentityFingerprint> => {
    if (!identity) return { state: missing }
    const key = identityKey(identity)
    if (!key) return { state: 'invalid' }
    // The prefix makes this digest differ from a plain digest of the same key. A failed digest
    // leaves only this identity `unverifiable`, whereas a failed `confirm` below rejects the whole
    // summary.
    const fingerprint = await hub.digests
      .text(`lanyue/score-recovery-identity/v1\n${key}`)
      .catch(() => undefined)
    await hub.epochs.confirm(operation)
    return fingerprint ? { state: 'fingerprint', fingerprint } : { state: 'unverifiable' }
  }

  const entries: ({ qid: string } & IdentityFingerprint)[] = []
  for (const { qid, originalComputerIdentity } of offered) {
    entries.push({ qid, ...(await describe(originalComputerIdentity, 'no-proof')) })
  }
  const paired = await describe(pairedIdentity, without)
  // Identities that are missing or invalid return before the check inside `describe`, so this one
  // also covers a summary without a single digest.
  await hub.epochs.confirm(operation)
  // The comparison is of the JSON text, so a changed field, a new record or another order all end
  // the summary.
  if (JSON.stringify(entriesNow()) !== JSON.stringify(offered)) {
    throw new HubError('账号或旧成绩原件已变化，请重新核对')
  }
  return { entries, paired }
}
