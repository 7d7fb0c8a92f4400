import type { Env } from '../../../../kit/env/env.ts'
import { errorFlags, errorText } from '../hub-error.ts'
import type { Discovery, HubServices } from '../hub-services.ts'
import type { DiscoveryResult, DiscoverySettings } from '../mhub-api.ts'
import type { PairCandidate, PairedComputer, PairOperation } from '../records.ts'
import { searchAddresses } from './address-search.ts'
import { sameComputer, validIdentity } from './computer-identity.ts'
import { discoveryCandidates } from './discovery-candidates.ts'
import { localAddresses } from './local-addresses.ts'
import { bootstrapError } from './storage-witnesses.ts'

const LIMITS: Readonly<Record<keyof DiscoverySettings, readonly [number, number]>> = {
  concurrency: [1, 64],
  probeTimeoutMs: [20, 5000],
  budgetMs: [100, 60_000],
  cooldownMs: [0, 3_600_000],
}

const NOT_FOUND =
  '没有在当前网络找到已配对的电脑。请确认手机和电脑连接同一热点/WiFi、电脑已开启“手机登记”；仍不行请重新扫码配对。'

const REFUSALS = {
  account: '账号状态无法确认，请返回工作台重新检查',
  'not-paired': '尚未配对电脑，请扫码配对',
  'pair-changing': '正在更新电脑配对，请稍后再寻找',
  'not-saved': NOT_FOUND,
  'no-identity': '这台电脑的配对记录没有设备身份，无法自动寻找，请重新扫码配对',
  loopback: '本机地址无需寻找',
  'not-found': NOT_FOUND,
  'queue-recovery': '已找到原电脑，但旧待传核对未完成；手机原件保留，请重试',
} as const

const CONNECTION_PATH = /\/m\/connection\.html$/

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'bridge'
  | 'digests'
  | 'proofs'
  | 'hello'
  | 'trust'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'refresh'
  | 'flush'
  | 'pill'
  | 'pairing'
  | 'bus'
>

/** Looks for the paired computer at another address of the local network. It never makes a new pairing. */
export function createDiscovery(env: Pick<Env, 'app' | 'clock' | 'page'>, hub: Deps): Discovery {
  const settings: DiscoverySettings = {
    concurrency: 32,
    probeTimeoutMs: 800,
    budgetMs: 20_000,
    cooldownMs: 60_000,
  }
  let running: Promise<DiscoveryResult> | undefined
  let lastAt = 0
  let lastResult: DiscoveryResult | undefined
  let note = ''

  const resting = () => lastAt > 0 && env.clock.now() - lastAt < settings.cooldownMs
  const repaint = () => hub.connection.set(hub.connection.now().mode)

  /** The first request that carries the token to an address, and only after the probe. */
  const prove = async (origin: string, saved: PairCandidate, operation: PairOperation) => {
    const { scope } = operation
    const candidate: PairCandidate = { ...saved, origin }
    const owner = await hub.trust.trustedOwner(candidate, scope)
    await hub.epochs.confirm(operation)
    if (!sameComputer(saved.computerIdentity, owner.computerIdentity)) return false
    await hub.trust.verifyPairIdentity(candidate, owner, scope)
    await hub.epochs.confirm(operation)
    return true
  }

  const search = async (saved: PairedComputer, operation: PairOperation) => {
    const identity = saved.computerIdentity
    if (!identity) return undefined
    const deadline = env.clock.now() + settings.budgetMs
    const candidates = discoveryCandidates(saved.origin, await localAddresses(env, hub))
    return searchAddresses(env.clock, candidates, settings, deadline, {
      probe: (origin, timeoutMs) => hub.hello.probe(origin, identity, timeoutMs),
      prove: (origin) => prove(origin, saved, operation),
      // The system may ask whether the app is allowed to use the local network, which covers the page.
      async goesOn() {
        await hub.account.settled()
        return hub.epochs.holds(operation)
      },
    })
  }

  /** The pairing with its protected binding; on the connection page the search may do without one. */
  const prepare = async (saved: PairedComputer, operation: PairOperation): Promise<PairedComputer> => {
    await hub.account.verifyIdentity()
    await hub.epochs.confirm(operation)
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

  const run = async (saved: PairedComputer, operation: PairOperation): Promise<DiscoveryResult> => {
    try {
      const ready = await prepare(saved, operation)
      const origin = await search(ready, operation)
      if (!origin) return refusal('not-found')
      try {
        await hub.pairing.moveTo(ready, origin, operation)
        return { ok: true, origin, recovered: 0 }
      } catch {
        return refusal('queue-recovery')
      }
    } catch (error) {
      const reason = errorFlags(error).storageBindingUnavailable ? 'storage-source' : 'error'
      return { ok: false, reason, message: errorText(error, NOT_FOUND) }
    }
  }

  const finish = (result: DiscoveryResult): DiscoveryResult => {
    running = undefined
    lastResult = result
    lastAt = result.ok ? 0 : env.clock.now()
    note = noteOf(result)
    if (result.ok) hub.config.localOnly = false
    repaint()
    if (result.ok) {
      hub.pill.show('已重新找到电脑，正在核对…', 'ok')
      void resume()
    }
    return result
  }

  const resume = async () => {
    try {
      await hub.config.getConfig()
      await hub.refresh.refreshKnown()
      await hub.flush.flushQueue()
    } catch {
      // The loop goes on with it.
    }
  }

  /** Why no search begins; nothing when one may. */
  const obstacle = (computer: PairCandidate | undefined): keyof typeof REFUSALS | undefined => {
    if (!hub.scope.stored() || !hub.epochs.verified) return 'account'
    const saved = hub.pairs.computer()
    if (hub.scope.restrictedRole() || !saved) return 'not-paired'
    if (!hub.epochs.holds(hub.epochs.snapshot())) return 'pair-changing'
    if (computer && (computer.origin !== saved.origin || computer.token !== saved.token)) return 'not-saved'
    if (!validIdentity(saved.computerIdentity) || !hub.proofs.canVerify()) return 'no-identity'
    const host = new URL(saved.origin).hostname
    return host === 'localhost' || host.startsWith('127.') ? 'loopback' : undefined
  }

  const discovery: Discovery = {
    running: () => running !== undefined,
    note: () => note,
    clearNote() {
      note = ''
    },
    get probeTimeoutMs() {
      return settings.probeTimeoutMs
    },
    state: () => ({ running: running !== undefined, lastAt, ok: lastResult?.ok === true, note }),
    configure(options) {
      for (const name of Object.keys(LIMITS) as (keyof DiscoverySettings)[]) {
        const value = options[name]
        const [least, most] = LIMITS[name]
        if (typeof value === 'number' && value >= least && value <= most) settings[name] = value
      }
      return { ...settings }
    },
    async rediscover({ manual = false, computer } = {}) {
      if (running) return running
      const reason = obstacle(computer)
      if (reason) return refusal(reason)
      if (!manual && resting() && lastResult) return lastResult
      const saved = hub.pairs.computer()
      if (!saved) return refusal('not-paired')
      note = ''
      running = run(saved, hub.epochs.snapshot()).then(finish)
      repaint()
      return running
    },
  }
  hub.bus.on('unreachable', ({ computer }) => {
    if (!running && !resting()) void discovery.rediscover({ computer })
  })
  return discovery
}

function refusal(reason: keyof typeof REFUSALS): DiscoveryResult {
  return { ok: false, reason, message: REFUSALS[reason] }
}

function noteOf(result: DiscoveryResult): string {
  if (result.ok) return ''
  if (result.reason === 'storage-source') return result.message
  return result.reason === 'queue-recovery'
    ? '原电脑已找到，待传核对未完成'
    : '暂时没找到电脑，回到同一 Wi‑Fi/热点后会自动重连'
}
