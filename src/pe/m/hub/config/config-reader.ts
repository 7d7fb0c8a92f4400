import type { Env } from '../../../../kit/env/env.ts'
import { errorFlags, HubError } from '../hub-error.ts'
import type { ConfigReader, HubServices } from '../hub-services.ts'
import { sameComputer } from '../link/computer-identity.ts'
import { sameBinding } from '../link/pair-record.ts'
import { bindingError } from '../link/storage-requests.ts'
import { readLocalRoster } from '../local-roster.ts'
import type { HubConfig, PairOperation } from '../records.ts'
import type { ConfigCache } from './config-cache.ts'
import { localConfigOf } from './local-config.ts'

const HOME_RELOADED_KEY = 'pe-m-home-config-reloaded.v1'

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'witnesses'
  | 'transport'
  | 'trust'
  | 'connection'
  | 'bus'
>

/** Reads the computer's configuration, and says what a page may work with when the computer cannot be used. */
export function createConfigReader(
  env: Pick<Env, 'clock' | 'page' | 'local' | 'session'>,
  hub: Deps,
  cache: ConfigCache,
): ConfigReader {
  let reading: { operation: PairOperation; result: Promise<HubConfig> } | undefined
  let localOnly = false
  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason !== 'masked') localOnly = false
  })

  const isLoopback = () => ['127.0.0.1', 'localhost'].includes(env.page.address().hostname)

  const localConfig = () => {
    localOnly = hub.surroundings.insideApp()
    return localConfigOf(readLocalRoster(env, hub))
  }

  const verifiedAndReady = () => hub.epochs.verified && hub.witnesses.ready()

  const admit = async () => {
    const before = hub.epochs.verified && hub.scope.stored() ? hub.epochs.snapshot() : undefined
    await hub.account.verifyNativeAccount()
    if (before) await hub.epochs.confirm(before)
  }

  const readNetwork = async (operation: PairOperation): Promise<HubConfig> => {
    const { scope } = operation
    const destination = hub.connection.destination()
    const generation = hub.epochs.accountGeneration
    const inApp = hub.surroundings.insideApp()
    const computer = inApp ? hub.pairs.computer() : null
    const requireSame = async () => {
      await hub.epochs.confirm(operation)
      const paired = inApp ? hub.pairs.computer() : null
      const same =
        hub.scope.stored() === scope &&
        hub.connection.destination() === destination &&
        (!inApp || sameBinding(hub.pairs.bindingOf(paired, scope), hub.pairs.bindingOf(computer, scope)))
      if (!same) throw new HubError('教师账号、学校或电脑连接已切换，请刷新页面')
    }

    const owner = hub.pairs.token() ? await hub.trust.trustedOwner(computer, scope, !inApp) : undefined
    await hub.epochs.confirm(operation)
    if (computer && owner) {
      if (!sameComputer(computer.computerIdentity, owner.computerIdentity)) {
        throw bindingError('当前网络电脑与受保护的原电脑身份不一致，请重新扫码核对')
      }
      await hub.trust.verifyPairIdentity(computer, owner, scope)
    }
    await requireSame()
    const headers = hub.transport.authHeaders(owner?.ticket ? { 'X-PE-Owner-Ticket': owner.ticket } : {})
    const path = `/__pe/hub/config?ts=${env.clock.now()}`
    const reply = (await hub.transport.fetchJSON(path, { headers }, true)) as Partial<HubConfig> | null
    await requireSame()
    if (reply?.ok !== true) throw new HubError(textOf(reply?.['error']) || '电脑端尚未保存名单')
    hub.pairs.verifyOwner(reply, scope)
    const config = reply as HubConfig
    if (computer) cache.persistOffline(config, scope, computer)
    cache.keepForSession(config, scope, computer)
    localOnly = false
    if (computer) hub.transport.setNetworkPair(operation)
    hub.connection.set('connected')
    env.page.emit('pe-m-config', { config, scope, destination, generation })
    return config
  }

  /** Whoever asks while a read for the same teacher and computer is under way gets its outcome. */
  const readShared = (operation: PairOperation) => {
    if (reading && hub.epochs.holds(reading.operation)) return reading.result
    const mine = {
      operation,
      result: readNetwork(operation).finally(() => {
        if (reading === mine) reading = undefined
      }),
    }
    reading = mine
    return mine.result
  }

  const afterFailure = async (error: unknown, force: boolean, operation: PairOperation) => {
    await hub.epochs.confirm(operation)
    const inApp = hub.surroundings.insideApp()
    const flags = errorFlags(error)
    if (flags.storageBindingPending || flags.storageBindingUnavailable) throw error
    const hasToken = hub.pairs.token() !== ''
    const refusal =
      flags.ownerMismatch || (flags.auth && hasToken)
        ? 'auth'
        : flags.computerAccountRequired && 'computer-account'
    if (refusal) {
      cache.refuse()
      hub.connection.set(refusal)
    } else if (!hasToken) {
      hub.connection.set('local')
      return localConfig()
    } else {
      const copy = force ? null : cache.trusted()
      if (copy) {
        localOnly = false
        hub.connection.set('cached')
        return copy
      }
      hub.connection.set('offline')
    }
    if (!inApp || force) throw error
    return localConfig()
  }

  const reader: ConfigReader = {
    get localOnly() {
      return localOnly
    },
    set localOnly(value) {
      localOnly = value
    },
    isLoopback,
    cached: cache.trusted,
    persistOffline: cache.persistOffline,
    keepForSession: cache.keepForSession,
    readThisSession: cache.readThisSession,

    async getConfig(force = false, accountChecked = false) {
      if (hub.surroundings.insideApp() && (!accountChecked || !verifiedAndReady())) await admit()
      if (hub.scope.restrictedRole()) {
        throw new HubError('当前身份不能访问教学班名单，请先切换到教师身份')
      }
      const operation = hub.epochs.snapshot()
      hub.epochs.require(operation)
      const ownComputer = !hub.surroundings.insideApp() && isLoopback()
      if (!hub.pairs.token() && !ownComputer) {
        hub.connection.set('local')
        return localConfig()
      }
      try {
        return await readShared(operation)
      } catch (error) {
        return await afterFailure(error, force, operation)
      }
    },

    async getConfigFast() {
      if (hub.surroundings.insideApp() && !verifiedAndReady()) await admit()
      const usable = hub.pairs.token() !== '' && !hub.scope.restrictedRole()
      const copy = usable ? cache.trusted() : null
      if (!copy) return reader.getConfig()
      localOnly = false
      hub.connection.set('cached')
      // The page is drawn from the copy before it asks for news.
      env.clock.after(0, () => reader.getConfig().catch(() => undefined))
      return copy
    },

    homeInitial() {
      hub.scope.required()
      const copy = cache.trusted()
      if (copy) localOnly = false
      else env.session.remove(HOME_RELOADED_KEY)
      hub.connection.set(copy ? 'cached' : 'local')
      return copy ?? localConfig()
    },
  }
  return reader
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}
