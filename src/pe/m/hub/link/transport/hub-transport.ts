/*
 * Guards requests to the paired computer against a change of account or pairing while they wait.
 * `fetchJSON` takes an epoch snapshot, has the computer proven on the network if needed, sends,
 * and confirms the snapshot before handing over the reply. Beneath it, `computerRequest` compares
 * its own fuller picture of the circumstances. Both share the snapshot of the last network proof,
 * which lasts until the epochs move on or the scope changes.
 */
import { errorFlags, HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { PairCandidate, PairOperation } from '../../records.ts'
import type { HubTransport } from '../services.ts'

const CHANGED = '电脑连接或账号已切换，配对状态已变化，旧请求已停止，原件仍保留'

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'scope' | 'pairs' | 'account' | 'witnesses' | 'requests' | 'config' | 'bus'
>

/** Every request to a computer: a good JSON reply, or an error that says what to do. */
export function createHubTransport(hub: Deps): HubTransport {
  let networkPair: PairOperation | undefined
  hub.bus.on('scopeChanged', ({ reason }) => {
    // Masking alone keeps the proof; any other scope change drops it, and the next request must
    // earn it again.
    if (reason !== 'masked') networkPair = undefined
  })

  /** What a request began with; it is compared whole when the reply is there. */
  const circumstances = ({ origin, token }: PairCandidate) => {
    const { accountGeneration, pairGeneration, storageGeneration, connecting } = hub.epochs
    // The raw stored text shows a pairing rewritten in storage even when no counter has moved.
    const saved = hub.surroundings.insideApp() ? hub.pairs.rawText() : null
    const counters = [accountGeneration, pairGeneration, storageGeneration, connecting]
    return JSON.stringify([hub.scope.stored(), ...counters, saved, origin, token])
  }

  const computerRequest: HubTransport['computerRequest'] = async (computer, path, options = {}) => {
    const began = circumstances(computer)
    const stillTheSame = async () => {
      // The account must settle first, or the comparison could run halfway through a switch.
      await hub.account.settled()
      let now: string | undefined
      try {
        now = circumstances(computer)
      } catch {
        // The account is gone, and with it what the request began with.
      }
      if (now !== began) throw new HubError(CHANGED, { pairChanged: true })
    }

    const headers = withToken(options.headers, computer.token)
    return await hub.requests.throughApp({ computer, path, options, headers, stillTheSame })
  }

  const transport: HubTransport = {
    computerRequest,
    async fetchJSON(path, options = {}, networkChecked = false) {
      const computer = hub.pairs.computer()
      hub.witnesses.requireReady()
      const operation = hub.epochs.snapshot()
      hub.epochs.require(operation)
      if (!computer) {
        const reply = await hub.requests.ownOrigin(path, options)
        await hub.epochs.confirm(operation)
        return reply
      }
      // `networkChecked` lets a caller skip the proof.
      if (!networkChecked && !transport.networkPairCurrent()) {
        await transport.ensureNetworkPairVerified()
        await hub.epochs.confirm(operation)
      }
      try {
        const reply = await computerRequest(computer, path, options)
        await hub.epochs.confirm(operation)
        return reply
      } catch (error) {
        // When the pairing changed meanwhile, the error from `confirm` replaces the request's own.
        // An error already marked `pairChanged` says so itself.
        if (!errorFlags(error).pairChanged) await hub.epochs.confirm(operation)
        throw error
      }
    },
    // Writes into the object it is given and returns that same object.
    authHeaders: (headers = {}) => Object.assign(headers, withToken(undefined, hub.pairs.token())),
    networkPairCurrent: () => hub.epochs.holds(networkPair),
    setNetworkPair(operation) {
      networkPair = operation
    },
    async ensureNetworkPairVerified() {
      if (!hub.surroundings.insideApp() || !hub.pairs.computer() || transport.networkPairCurrent()) return
      // This call is expected to note the proof through `setNetworkPair`; the check after it
      // throws if none was noted.
      await hub.config.getConfig(true, true)
      if (transport.networkPairCurrent()) return
      const message = '当前电脑设备身份未核对，请重新连接；原件仍保留'
      throw new HubError(message, { storageBindingUnavailable: true })
    },
  }
  return transport
}

/** The caller's headers, of which none may stand in for the token. */
function withToken(headers: Record<string, string> | undefined, token: string): Record<string, string> {
  // Names are compared in lower case: given `content-type` and `X-A`, only `X-A` survives.
  // Otherwise two spellings of one header could go out together.
  const own = Object.entries(headers ?? {}).filter(
    ([name]) => !['x-pe-hub-token', 'content-type'].includes(name.toLowerCase()),
  )
  return { ...Object.fromEntries(own), 'X-PE-Hub-Token': token, 'Content-Type': 'application/json' }
}
