/*
 * Holds one storage record in memory and tells whether data tied to the paired computer may be
 * touched. `ensureReady` fetches the record through `load`, which reads, checks and installs it;
 * `requireReady` and `ready` only look at what is held and never wait. Outside the app, or with no
 * paired computer, the gate stands open. A held record counts as long as token, storage generation
 * and stored scope match those of its installation.
 */
import { errorFlags, HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { PairCandidate, StorageWitness } from '../../records.ts'
import { sameComputer } from '../proof/computer-identity.ts'
import type { AccountRevision, StorageWitnesses } from '../services.ts'
import { askProtectedStorage, bindingError } from './requests.ts'
import { validWitness } from './witness.ts'

const BOOTSTRAP = '这台手机的旧电脑资料需要首次核对，请连接原电脑继续；原件仍保留'
const NOT_READY = '原电脑资料来源正在读取或尚未核对，旧草稿仍保留，请稍后重试'

type Deps = Pick<
  HubServices,
  'surroundings' | 'epochs' | 'scope' | 'bridge' | 'pairs' | 'digests' | 'connection' | 'pill' | 'bus'
>

interface Loaded {
  scope: string
  storageGeneration: number
  token: string
  witness: StorageWitness
}

/** The error of a pairing whose protected record was never made on this phone. */
export function bootstrapError(): HubError {
  return new HubError(BOOTSTRAP, { storageBindingUnavailable: true, storageBootstrapRequired: true })
}

/** Keeps the protected record of the current pairing at hand, and lets nobody touch its data before. */
export function createStorageWitnesses(hub: Deps): StorageWitnesses {
  let loaded: Loaded | undefined
  let loading: Promise<void> | undefined
  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason !== 'masked') loaded = undefined
  })

  const witnesses: StorageWitnesses = {
    async read(selection, scope, check, revision) {
      const reply = await askProtectedStorage(hub, 'hubStorageBindingRead', selection, scope, revision)
      // This comes before the reply is judged, so a change during the request ends with the error
      // of `check` and not with a complaint about the record.
      await check()
      const { binding, selectedTokenDigest } = reply
      const byToken = 'tokenDigest' in selection
      const identity = byToken ? undefined : selection.computerIdentity
      // A selection by token must be answered with that very digest if a binding came back.
      // Without a binding, or in a selection by identity, the digest has to be exactly null.
      const expected = byToken && binding ? selection.tokenDigest : null
      if ((binding && !validWitness(binding, scope, identity)) || selectedTokenDigest !== expected) {
        throw bindingError('受保护的资料选源与当前账号或令牌不一致，请人工核对')
      }
      return reply
    },

    install(witness, scope, { token }) {
      loaded = { scope, storageGeneration: hub.epochs.storageGeneration, token, witness }
    },

    loaded({ token }) {
      const counts =
        loaded?.token === token &&
        loaded.storageGeneration === hub.epochs.storageGeneration &&
        loaded.scope === hub.scope.stored()
      return counts && loaded ? loaded.witness : null
    },

    async ensureReady() {
      if (!hub.surroundings.insideApp()) return
      const computer = hub.pairs.computer()
      const scope = hub.scope.required()
      if (!computer || witnesses.loaded(computer)) return
      // The load under way may have begun for another computer or scope, so its success proves
      // nothing for this caller, who starts over. If it fails, the waiting callers get its error.
      if (loading) {
        await loading
        return witnesses.ensureReady()
      }
      // Cleared on failure too, so that a later call can try again. `requireReady` also reads it
      // to tell a pending record from an unavailable one.
      loading = load(computer, scope).finally(() => {
        loading = undefined
      })
      await loading
    },

    requireReady() {
      if (witnesses.ready()) return
      throw new HubError(
        NOT_READY,
        loading ? { storageBindingPending: true } : { storageBindingUnavailable: true },
      )
    },

    ready() {
      if (!hub.surroundings.insideApp()) return true
      const computer = hub.pairs.computer()
      return !computer || witnesses.loaded(computer) !== null
    },
  }

  const load = async (computer: PairCandidate, scope: string) => {
    const operation = hub.epochs.snapshot()
    const check = () => {
      if (!hub.epochs.holds(operation)) throw bindingError('账号来源已变化，请重新核对')
    }
    const revision: AccountRevision = {}
    try {
      const tokenDigest = await hub.digests.text(computer.token)
      await check()
      const { binding } = await witnesses.read({ tokenDigest }, scope, check, revision)
      if (!binding) throw bootstrapError()
      // Coming back from `read` passes through one more await, so the epochs are compared again
      // right before the record is installed.
      await check()
      witnesses.install(binding, scope, computer)
      // A different identity is no failure here, because the record was selected by token: it
      // stays installed and the user only sees a notice.
      if (!sameComputer(computer.computerIdentity, binding.computerIdentity)) {
        hub.pill.show('已按受保护来源校正电脑身份，旧资料仍属于原电脑')
      }
    } catch (error) {
      const { auth, unreachable } = errorFlags(error)
      // Only these two kinds of failure change the connection state, and `auth` wins if both flags
      // are set. The error goes on to the caller in every case.
      if (auth) hub.connection.set('auth')
      else if (unreachable) hub.connection.set('offline')
      throw error
    }
  }

  return witnesses
}
