/*
 * Decides which stored destination a computer takes over, and turns that decision into a protected
 * record. prepareBinding reads the app's record for this computer, takes stock of the stored texts
 * and makes a plan; proveWork then tests the plan against digests and the computer's receipts, and
 * propose words the record that is committed. The stock is compared before and after the commit,
 * and the caller does so again through requireUnchanged once it has written the pairing. A failure
 * on the way throws and leaves the stored texts as they are.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { errorFlags, HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { bindingError } from '../link/binding/requests.ts'
import { PAIR_KEY } from '../link/pair-record.ts'
import { identityKey, sameComputer, validIdentity } from '../link/proof/computer-identity.ts'
import type { AccountRevision, Check, StorageBindingReply, WitnessProposal } from '../link/services.ts'
import type { PairCandidate, PairedComputer, StorageWitness } from '../records.ts'
import { commitWitness, verifyLiveComputer } from './admission.ts'
import { type BindingPlan, planBinding, type Recovery } from './binding-plan.ts'
import { askForReceipts, requireMatchingReceipt, requireMatchingRecord } from './binding-receipts.ts'
import { readJson } from './earlier-work.ts'
import { takeStock } from './stored-work.ts'

export interface PreparedBinding {
  recovery: Recovery
  record: StorageWitness
  selected: StorageBindingReply
  revision: AccountRevision
  /** What the saved pairing carries of the committed record. */
  triple: { version: 1; witnessId: string; revision: number }
  /** For use after the pairing itself has been written. */
  requireUnchanged(): void
}

type Deps = Pick<
  HubServices,
  | 'scope'
  | 'bridge'
  | 'pairs'
  | 'trust'
  | 'connection'
  | 'digests'
  | 'transport'
  | 'witnesses'
  | 'outbox'
  | 'receipts'
>

/**
 * Settles which earlier work belongs to the computer being admitted, proves it, and has the app keep the
 * decision. Nothing stored is moved, rewritten or deleted. Only under the queue write lock.
 */
export async function prepareBinding(
  env: Pick<Env, 'local'>,
  hub: Deps,
  previous: PairedComputer | null,
  candidate: PairCandidate,
  scope: string,
  check: Check,
  previousVerified = false,
): Promise<PreparedBinding> {
  const identity = candidate.computerIdentity
  if (!validIdentity(identity)) throw bindingError('电脑缺少完整设备身份，请升级后重新扫码；原件仍保留')
  // One object goes to the first read, to the commit and, through the result, to the caller's
  // read-back. Pass it on as it is and do not copy it.
  const revision: AccountRevision = {}
  const before = await hub.witnesses.read({ computerIdentity: identity }, scope, check, revision)
  const witness = before.binding
  // Matters only when the app has no record yet. The cheap conditions come first, so the computer
  // is asked only if the earlier pairing has the same identity and the caller has not proven it
  // already.
  const live =
    !witness &&
    previous !== null &&
    sameComputer(identity, previous.computerIdentity) &&
    (previousVerified || (await isLive(env, hub, previous, scope, check)))

  // Taken after the waiting above, so later comparisons start from the texts that the plan is
  // really built on.
  const stock = takeStock(env, hub.scope.ownedKey(PAIR_KEY))
  await check()
  const plan = planBinding({
    texts: stock.texts,
    scope,
    identity,
    witness,
    ownTarget: hub.connection.destinationOf(candidate),
    previous:
      live && previous
        ? {
            target: hub.connection.destinationOf(previous),
            sameToken: previous.token === candidate.token,
          }
        : undefined,
  })
  // Must come before the proposal: a plan that the digests or the computer contradict may not
  // reach the app.
  await proveWork(hub, plan, candidate, check)

  const proposal = await propose(hub, {
    plan,
    candidate,
    scope,
    witness,
    previous: live ? previous : null,
  })
  // Names the selection revision from the first read, so the commit refers to the state on which
  // the plan rests.
  const selector = {
    expectedRevision: before.selectionRevision,
    tokenDigest: await hub.digests.text(candidate.token),
    previousTokenDigest: previous ? await hub.digests.text(previous.token) : null,
  }
  const unchanged = async () => {
    await check()
    stock.requireUnchanged()
  }
  await unchanged()
  const selected = await commitWitness(hub, {
    computer: candidate,
    scope,
    proposal,
    previous: witness,
    check,
    revision,
    selector,
  })
  // The commit waits for answers too, so work that changed meanwhile stops the pairing before it
  // is written.
  await unchanged()
  const record = selected.binding
  if (!record) throw bindingError('原电脑资料选源未能安全保存，原件仍保留')
  return {
    recovery: plan.recovery,
    record,
    selected,
    revision,
    triple: { version: 1, witnessId: record.witnessId, revision: record.revision },
    requireUnchanged: () => stock.requireUnchanged(true),
  }
}

/** A pairing from before protected records existed: is its computer still there, and still itself? */
async function isLive(
  env: Pick<Env, 'local'>,
  hub: Deps,
  previous: PairedComputer,
  scope: string,
  check: Check,
): Promise<boolean> {
  const saved = readJson(env.local.get(hub.scope.ownedKey(PAIR_KEY)) ?? '')
  // Tests for the presence of the field, whatever it holds. Such a pairing is not from before
  // protected records, so this way of proof is closed to it.
  if (saved && 'storageBinding' in saved) return false
  try {
    await verifyLiveComputer(hub, previous, scope, check)
    return true
  } catch (error) {
    // A changed account or pairing must surface as that, so the check runs before the error is
    // judged. Other failures just mean not live, and the plan is then made without the earlier
    // pairing.
    await check()
    if (errorFlags(error).pairChanged) throw error
    return false
  }
}

/** Holds every record and receipt against its own digest and against the computer's word. */
async function proveWork(
  hub: Deps,
  plan: BindingPlan,
  candidate: PairCandidate,
  check: Check,
): Promise<void> {
  const digests = new Map<string, string>()
  for (const { item } of plan.records) {
    const digest = await hub.outbox.digestOf(item)
    const stored = hub.receipts.get(item.qid)
    // Absent digests pass and present ones must agree. A record with neither a digest nor a
    // receipt fits; one whose receipt names another destination or type does not.
    const fits =
      (!item.requestDigest || item.requestDigest === digest) &&
      (!stored ||
        (stored.destination === plan.inherited &&
          stored.type === item.type &&
          (!stored.requestDigest || stored.requestDigest === digest)))
    if (!fits) throw new HubError('原队列或回执摘要不一致，原件仍保留')
    digests.set(item.qid, digest)
  }
  // The map holds each record's qid once. With records a and b and a receipt c, the computer is
  // asked about a, b and c in one call.
  const qids = [...digests.keys(), ...plan.receipts.map(({ qid }) => qid)]
  const rows = await askForReceipts(hub, candidate, qids, check)
  for (const { item } of plan.records) {
    const digest = digests.get(item.qid) ?? ''
    // A qid without an answer is passed on as undefined, and requireMatchingRecord judges it
    // beside the phone's own receipt.
    requireMatchingRecord(item, digest, rows.get(item.qid), hub.receipts.get(item.qid))
  }
  for (const receipt of plan.receipts) requireMatchingReceipt(receipt, rows.get(receipt.qid))
}

interface Circumstances {
  plan: BindingPlan
  candidate: PairCandidate
  scope: string
  witness: StorageWitness | null
  /** The same computer's earlier pairing, when it was proven live. */
  previous: PairedComputer | null
}

async function propose(hub: Deps, circumstances: Circumstances): Promise<WitnessProposal> {
  const { plan, candidate, scope, witness, previous } = circumstances
  const identity = candidate.computerIdentity
  if (!identity) throw bindingError('电脑缺少完整设备身份，请升级后重新扫码；原件仍保留')
  // An existing record keeps its destination, its token digest and its source. Only a plan that
  // agrees with it goes on, so a new pairing cannot redirect protected work.
  if (witness) {
    if (witness.logicalDestination !== plan.inherited) {
      throw bindingError('受保护的原电脑存储目标与旧原件冲突，请人工核对')
    }
    const { version, computerIdentity, logicalDestination, finalConfigTokenDigest, source } = witness
    return {
      version,
      computerIdentity,
      logicalDestination,
      ...(finalConfigTokenDigest && { finalConfigTokenDigest }),
      source,
    }
  }
  const own = plan.inherited === hub.connection.destinationOf(candidate)
  const goesOn = previous !== null && hub.connection.destinationOf(previous) === plan.inherited
  // The earlier token comes before the new one. If a live pairing had token t1 and the new code
  // brings t2, the digest is that of t1. When the inherited destination belongs to neither
  // pairing, the field is left out.
  const finalConfigTokenDigest =
    own || goesOn ? await hub.digests.text((previous ?? candidate).token) : undefined
  const base = {
    version: 1 as const,
    computerIdentity: identity,
    logicalDestination: plan.inherited,
    ...(finalConfigTokenDigest && { finalConfigTokenDigest }),
  }
  // Neither a live pairing nor the computer's own destination supports the claim, so a stored
  // record has to. The first one is cited by its qid and the digest of its text exactly as stored.
  if (!previous && !own) {
    const [source] = plan.records
    if (!source) throw bindingError('找不到原电脑资料来源，请人工核对；原件仍保留')
    const sourceDigest = await hub.digests.text(source.text)
    return { ...base, source: { kind: source.kind, reference: source.item.qid, sourceDigest } }
  }
  // Here no stored record is cited, so the digest covers the facts of the admission instead. Null
  // holds the fourth place when there is no token digest, and the order must stay as it is for
  // equal facts to give an equal digest.
  const admitted = [scope, identityKey(identity), plan.inherited, finalConfigTokenDigest ?? null]
  const sourceDigest = await hub.digests.text(JSON.stringify(admitted))
  return { ...base, source: { kind: 'paired-live', reference: identity.deviceId, sourceDigest } }
}
