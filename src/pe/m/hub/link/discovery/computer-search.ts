/*
 * Carries one search from the saved pairing to the moved one. `prepare` confirms the account and
 * gets the protected record, `search` tries the addresses, and `moveTo` hands the pairing to the
 * origin that proved itself. The operation taken at the start goes along through these steps and
 * is compared again after waits, because account or pairing may change meanwhile. Failures come
 * back as results with a reason.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { errorFlags } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../../mhub-api.ts'
import type { PairCandidate, PairedComputer, PairOperation } from '../../records.ts'
import { bootstrapError } from '../binding/witnesses.ts'
import { sameComputer } from '../proof/computer-identity.ts'
import { searchAddresses } from './address-search.ts'
import { discoveryCandidates } from './candidates.ts'
import { localAddresses } from './local-addresses.ts'
import { NOT_FOUND, refusal } from './results.ts'

const CONNECTION_PATH = /\/m\/connection\.html$/

type World = Pick<Env, 'app' | 'clock' | 'page'>
type Deps = Pick<
  HubServices,
  'epochs' | 'account' | 'pairs' | 'bridge' | 'digests' | 'hello' | 'trust' | 'witnesses' | 'pairing'
>

/** One search of the local network; a computer that has proven itself takes the pairing along. */
export async function findComputer(
  env: World,
  hub: Deps,
  settings: DiscoverySettings,
  saved: PairedComputer,
  operation: PairOperation,
): Promise<DiscoveryResult> {
  try {
    const ready = await prepare(env, hub, saved, operation)
    const origin = await search(env, hub, settings, ready, operation)
    if (!origin) return refusal('not-found')
    // This has its own catch because the computer is already found: a failed move must be told as
    // `queue-recovery`, not as a computer that is missing.
    try {
      await hub.pairing.moveTo(ready, origin, operation)
      return { ok: true, origin, recovered: 0 }
    } catch {
      return refusal('queue-recovery')
    }
  } catch (error) {
    // The error made by `bootstrapError` carries this flag, so a missing record ends as
    // `storage-source` and keeps its own message.
    const reason = errorFlags(error).storageBindingUnavailable ? 'storage-source' : 'error'
    return { ok: false, reason, message: errorText(error, NOT_FOUND) }
  }
}

/** The pairing with its protected binding; on the connection page the search may do without one. */
async function prepare(
  env: World,
  hub: Deps,
  saved: PairedComputer,
  operation: PairOperation,
): Promise<PairedComputer> {
  await hub.account.verifyIdentity()
  await hub.epochs.confirm(operation)
  // A record already held saves the second read. The pairing is fetched anew here, and `saved`
  // stands in only if there is none any more.
  if (hub.witnesses.loaded(saved)) return hub.pairs.computer() ?? saved
  const tokenDigest = await hub.digests.text(saved.token)
  const check = () => hub.epochs.confirm(operation)
  const { binding } = await hub.witnesses.read({ tokenDigest }, operation.scope, check, {})
  if (binding) {
    hub.witnesses.install(binding, operation.scope, saved)
    return hub.pairs.computer() ?? saved
  }
  if (CONNECTION_PATH.test(env.page.address().pathname)) return saved
  throw bootstrapError()
}

async function search(
  env: World,
  hub: Deps,
  settings: DiscoverySettings,
  saved: PairedComputer,
  operation: PairOperation,
): Promise<string | undefined> {
  const identity = saved.computerIdentity
  // Without an identity nothing could tell the right computer from another one that answers; the
  // caller reports this as `not-found`.
  if (!identity) return undefined
  // The budget starts before the phone is asked for its own addresses. If that takes 1 500 ms of
  // 20 000, 18 500 ms are left for the candidates.
  const deadline = env.clock.now() + settings.budgetMs
  const candidates = discoveryCandidates(saved.origin, await localAddresses(env, hub))
  // The probe gets the expected identity but no token. The proof then works on a copy of the
  // pairing in which only the origin is exchanged, so token and identity stay the saved ones.
  return searchAddresses(env.clock, candidates, settings, deadline, {
    probe: (origin, timeoutMs) => hub.hello.probe(origin, identity, timeoutMs),
    prove: (origin) => prove(hub, { ...saved, origin }, operation),
    // The system may ask whether the app is allowed to use the local network, which covers the page.
    async goesOn() {
      await hub.account.settled()
      return hub.epochs.holds(operation)
    },
  })
}

/** The first request that carries the token to an address, and only after the probe. */
async function prove(hub: Deps, candidate: PairCandidate, operation: PairOperation): Promise<boolean> {
  const identity = candidate.computerIdentity
  // The owner must report the paired identity before the pairing is verified against it, and the
  // operation is confirmed after each answer. An error thrown here only rules out this candidate,
  // since `searchAddresses` catches it and goes on.
  const owner = await hub.trust.trustedOwner(candidate, operation.scope)
  await hub.epochs.confirm(operation)
  if (!sameComputer(identity, owner.computerIdentity)) return false
  await hub.trust.verifyPairIdentity(candidate, owner, operation.scope)
  await hub.epochs.confirm(operation)
  return true
}
