import type { Env } from '../../../../kit/env/env.ts'
import { published } from '../../../../kit/publish.ts'
import { errorFlags, HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { AccountIdentity } from '../records.ts'
import { ACCOUNT_UNCLEAR, type AccountCheck, askForAccount, CheckCancelled } from './account-check.ts'
import { ACCOUNT_SCOPE_KEY, validAccount } from './owner-scope.ts'
import type { AccountGate } from './services.ts'

const HOME_PATH = '/pe/m/index.html'
const ANALYSIS_PATH = '/pe/m/analysis.html'
const CONNECTION_PATHS = ['/pe/m/connection.html', '/m/connection.html']

type Deps = Pick<HubServices, 'surroundings' | 'epochs' | 'scope' | 'bridge' | 'witnesses' | 'bus'>

/** The analysis page's own client of the app; it may lose the teacher between two of our questions. */
interface IdentityClient {
  onChange(listener: (identity: unknown) => void): void
}

/** The account gate and what the return guard does with it. */
export interface Gate extends AccountGate {
  /** Hides the earlier teacher: nothing counts as verified until the app has confirmed one again. */
  mask(): void
  /** Masks, and drops the account: the app withdrew it. */
  invalidate(): void
  /** The teacher asks for a check by hand. */
  expectReturn(): void
  /** A return check begins: a new mask during it raises the mark again. */
  beginReturn(): void
  endReturn(): void
}

export function createAccountGate(env: Pick<Env, 'clock' | 'session' | 'page' | 'app'>, hub: Deps): Gate {
  let checking: AccountCheck | undefined
  let returnPending = false
  let returning = false
  let followsIdentity = false
  let hadTeacher = false
  /** The generation that the masked page worked under, given back to the same teacher. */
  let workedUnder: number | undefined
  let highest = 0
  let waiting: (() => void)[] = []

  const raiseGeneration = () => {
    highest += 1
    hub.epochs.accountGeneration = highest
  }

  const clearScope = () => {
    const hadOwner = hub.scope.stored() !== ''
    workedUnder = undefined
    hub.epochs.storageGeneration += 1
    hub.epochs.verified = false
    raiseGeneration()
    env.session.remove(ACCOUNT_SCOPE_KEY)
    hub.bus.send('scopeChanged', { reason: 'cleared', hadOwner })
  }

  const setAccountScope = (account: AccountIdentity | null) => {
    if (!hub.surroundings.insideApp()) return
    if (account?.role !== 'teacher') return clearScope()
    const before = hub.scope.stored()
    const record = validAccount(account, env.clock.now())
    if (!record) throw new HubError('教师账号与学校未确认')
    env.session.set(ACCOUNT_SCOPE_KEY, JSON.stringify(record))
    hub.epochs.verified = true
    hadTeacher = true
    if (hub.scope.stored() !== before) {
      workedUnder = undefined
      hub.epochs.storageGeneration += 1
      hub.bus.send('scopeChanged', { reason: 'replaced', hadOwner: before !== '' })
    } else if (workedUnder !== undefined) {
      hub.epochs.accountGeneration = workedUnder
      workedUnder = undefined
    }
  }

  const gate: Gate = {
    setAccountScope,
    returnPending: () => returnPending,
    settled: () =>
      returnPending || returning ? new Promise((resolve) => waiting.push(resolve)) : Promise.resolve(),

    verifyIdentity(force) {
      if (!hub.surroundings.insideApp()) return Promise.resolve()
      const path = env.page.address().pathname
      if (path === ANALYSIS_PATH) followIdentity()
      if (checking) return checking.done
      if (hub.epochs.verified && !force) return Promise.resolve()
      if (!hub.bridge.available()) return Promise.reject(new HubError(ACCOUNT_UNCLEAR))
      const homeNavigation =
        force === 'navigation' && path === HOME_PATH && env.app()?.platform() === 'android'
      const method = path === ANALYSIS_PATH ? 'analysisScope' : homeNavigation ? 'navigationStatus' : 'status'
      const check = askForAccount(env.clock, hub.bridge, method, (account) =>
        setAccountScope(account as AccountIdentity),
      )
      const mine: AccountCheck = {
        cancel: check.cancel,
        done: check.done
          .catch((error: unknown) => {
            if (!(error instanceof CheckCancelled)) clearScope()
            throw error
          })
          .finally(() => {
            if (checking === mine) checking = undefined
          }),
      }
      checking = mine
      return mine.done
    },

    async verifyNativeAccount(force) {
      try {
        await gate.verifyIdentity(force)
        await hub.witnesses.ensureReady()
      } catch (error) {
        const resumable = !CONNECTION_PATHS.includes(env.page.address().pathname)
        if (errorFlags(error).storageBootstrapRequired && resumable) {
          env.page.open('connection.html#resume-current', 'replace')
        }
        throw error
      }
    },

    mask() {
      // The analysis page also works for nobody: then it has nothing to hide, and a reload would lose the chosen file.
      if (followsIdentity && !hadTeacher && !checking) return
      checking?.cancel()
      checking = undefined
      returnPending = true
      workedUnder ??= hub.epochs.accountGeneration
      hub.epochs.verified = false
      raiseGeneration()
      hub.bus.send('scopeChanged', { reason: 'masked', hadOwner: true })
    },
    invalidate() {
      gate.mask()
      clearScope()
    },
    expectReturn() {
      returnPending = true
    },
    beginReturn() {
      returnPending = false
      returning = true
    },
    endReturn() {
      returning = false
      if (returnPending) return
      const settled = waiting
      waiting = []
      for (const resolve of settled) resolve()
    },
  }

  function followIdentity() {
    const client = followsIdentity ? undefined : published<IdentityClient>('PE_M_IDENTITY')
    if (!client) return
    followsIdentity = true
    client.onChange((identity) => {
      if (identity) return
      // The client gives up the teacher whenever the page is hidden, also by its own file picker. The return check
      // tells whether she is still there.
      if (returnPending || !env.page.visible()) gate.mask()
      else gate.invalidate()
    })
  }

  return gate
}
