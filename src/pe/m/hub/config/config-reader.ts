import type { Env } from '../../../../kit/env/env.ts'
import { verifyTeacher } from '../account/confirm-teacher.ts'
import { errorFlags, HubError, type HubErrorFlags } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { HubConfig, PairOperation } from '../records.ts'
import type { ConfigCache } from './config-cache.ts'
import { localConfigOf } from './local-config.ts'
import { readLocalRoster } from './local-roster.ts'
import type { ConfigReader } from './services.ts'

const HOME_RELOADED_KEY = 'pe-m-home-config-reloaded.v1'
/** Within this time nobody else has signed in at a computer that was asked whose it is. */
const OWNER_HOLDS_MS = 10_000

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'witnesses'
  | 'trust'
  | 'transport'
  | 'live'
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
  /** The page has had its computer's roster: its work is bound to that computer, whatever this one says later. */
  let hasRoster = false
  /** When the computer was asked whose it is, and named this teacher. */
  let ownerAskedAt = Number.NEGATIVE_INFINITY
  hub.bus.on('scopeChanged', ({ reason }) => {
    if (reason === 'masked') return
    localOnly = false
    hasRoster = false
  })
  hub.bus.on('connected', () => {
    hasRoster = true
  })

  const isLoopback = () => ['127.0.0.1', 'localhost'].includes(env.page.address().hostname)

  const localConfig = () => {
    localOnly = hub.surroundings.insideApp()
    return localConfigOf(readLocalRoster(env, hub))
  }

  const takeCopy = () => {
    const copy = cache.trusted()
    if (copy) {
      localOnly = false
      hasRoster = true
    }
    return copy
  }

  const verifiedAndReady = () => hub.epochs.verified && hub.witnesses.ready()

  /** The answer is as old as its question: it may have waited while the phone lay in a pocket. */
  const hearOwner = async <T>(question: () => Promise<T>): Promise<T> => {
    const asked = env.clock.now()
    const answer = await question()
    ownerAskedAt = asked
    return answer
  }

  /** Whoever asks while a read for the same teacher and computer is under way gets its outcome. */
  const readShared = (operation: PairOperation) => {
    if (reading && hub.epochs.holds(reading.operation)) return reading.result
    const mine = {
      operation,
      result: hearOwner(() => hub.live.readConfig(operation)).finally(() => {
        if (reading === mine) reading = undefined
      }),
    }
    reading = mine
    return mine.result
  }

  /** What follows when the computer refuses this teacher or phone; false when it has not. */
  const takeRefusal = ({ ownerMismatch, auth }: HubErrorFlags): boolean => {
    if (!ownerMismatch && !(auth && hub.pairs.token())) return false
    // That is how a lost phone is shut out. A colleague who has signed in there takes nobody's roster.
    if (auth) cache.refuse()
    hub.connection.set('auth')
    return true
  }

  const afterFailure = async (error: unknown, force: boolean, operation: PairOperation) => {
    await hub.epochs.confirm(operation)
    const flags = errorFlags(error)
    if (flags.storageBindingPending || flags.storageBindingUnavailable) throw error
    const refused = takeRefusal(flags)
    if (!refused && !hub.pairs.token() && !flags.computerAccountRequired) {
      hub.connection.set('local')
      return localConfig()
    }
    const copy = force ? null : takeCopy()
    const unreached = copy ? 'cached' : 'offline'
    if (!refused) hub.connection.set(flags.computerAccountRequired ? 'computer-account' : unreached)
    if (copy) return copy
    if (!hub.surroundings.insideApp() || force || hasRoster) throw error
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
      if (hub.surroundings.insideApp() && (!accountChecked || !verifiedAndReady())) await verifyTeacher(hub)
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
      if (hub.surroundings.insideApp() && !verifiedAndReady()) await verifyTeacher(hub)
      const usable = hub.pairs.token() !== '' && !hub.scope.restrictedRole()
      const copy = usable ? takeCopy() : null
      if (!copy) return reader.getConfig()
      hub.connection.set('cached')
      // The page is drawn from the copy before it asks for news. A teacher who has left by then is not asked for.
      const operation = hub.epochs.snapshot()
      env.clock.after(0, () => {
        if (hub.epochs.holds(operation)) reader.getConfig().catch(() => undefined)
      })
      return copy
    },

    async confirmOwner(operation, anew = false) {
      await hub.transport.ensureNetworkPairVerified()
      await hub.epochs.confirm(operation)
      const computer = hub.surroundings.insideApp() ? hub.pairs.computer() : null
      const age = env.clock.now() - ownerAskedAt
      if (!computer || (!anew && age >= 0 && age < OWNER_HOLDS_MS)) return
      try {
        await hearOwner(() => hub.trust.trustedOwner(computer, operation.scope))
      } catch (error) {
        await hub.epochs.confirm(operation)
        const flags = errorFlags(error)
        if (!takeRefusal(flags) && flags.computerAccountRequired) hub.connection.set('computer-account')
        throw error
      }
      await hub.epochs.confirm(operation)
    },

    homeInitial() {
      hub.scope.required()
      const copy = takeCopy()
      if (!copy) env.session.remove(HOME_RELOADED_KEY)
      hub.connection.set(copy ? 'cached' : 'local')
      return copy ?? localConfig()
    },
  }
  return reader
}
