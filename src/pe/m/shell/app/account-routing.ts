import { type AppMessage, accountChannel, type NoReply } from '../../../../kit/account/channel.ts'
import { isLinkPhase, isSignedInPhase } from '../../../../kit/account/phases.ts'
import type { Env, Stop } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { AccountIdentity } from '../../hub/records.ts'
import { type FirstStartFacts, takeFirstStart } from './first-start.ts'

const ROLE_KEY = 'pe-app-active-role'
/** Set while somebody signs in whom the home page has sent: its query, or "1". */
export const RETURN_KEY = 'pe-m-return-home'

const PATIENCE_MS = 12_000
const SECOND_ASK_MS = 9_000

const ACCOUNT_PAGE = 'account.html'
export const PARENT_HOME = '/training/index.html#/packages/parent/index'

/** What the home page shows while it is not known whose phone this is. */
interface RoutingScreen {
  asking(): void
  /** The app does not say who is signed in. Its answer may still come. */
  unavailable(): void
  /** Shows the page for this teacher; may be called again when the app has asked for a new start. */
  teacher(account: AccountIdentity): void
}

export interface AccountRouting {
  start(): void
  /** The teacher wants to try once more. */
  retry(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'page' | 'local' | 'session' | 'app' | 'bridge' | 'random'>
  hub: Pick<MHub, 'setAccountScope' | 'accountGeneration' | 'accountReturnPending'>
  screen: RoutingScreen
  firstStart: Omit<FirstStartFacts, 'role'>
}

interface Question {
  method: 'status' | 'navigationStatus'
  generation: number
}

/** Asks the app who is signed in, and opens the place where that person belongs. */
export function createAccountRouting({ env, hub, screen, firstStart }: Deps): AccountRouting {
  const channel = accountChannel(env)
  const pending = new Set<Question>()
  let finished = false
  let patience: Stop | undefined

  const isAndroid = () => env.app()?.platform() === 'android'

  function ask(method: Question['method']): void {
    if (finished || hub.accountReturnPending() || !env.page.visible()) return
    const question = { method, generation: hub.accountGeneration() }
    pending.add(question)
    channel.send({ method }, (reply) => hear(question, reply))
  }

  function waitForAnswer(): void {
    patience?.()
    patience = env.clock.after(PATIENCE_MS, unavailable)
  }

  function unavailable(): void {
    if (finished) return
    patience?.()
    screen.unavailable()
  }

  function startAgain(): void {
    finished = false
    pending.clear()
    screen.asking()
    waitForAnswer()
    ask('status')
  }

  function hear(asked: Question, message: AppMessage | NoReply): void {
    if (!pending.delete(asked) || finished) return
    if (typeof message === 'string') {
      unavailable()
      return
    }
    // The page was left meanwhile: the hub checks the account anew when the teacher is back.
    if (asked.generation !== hub.accountGeneration() || hub.accountReturnPending()) return
    if (message['ok'] !== true || !message['snapshot']) {
      if (asked.method === 'navigationStatus') ask('status')
      else if (pending.size === 0) unavailable()
      return
    }
    follow(readPlace(message['snapshot'], env.clock.now()))
  }

  function follow(place: Place): void {
    if (place === 'wait') return
    if (place === 'unavailable') {
      unavailable()
      return
    }
    finished = true
    patience?.()
    if (place === 'account page') {
      keepReturn()
      env.page.open(ACCOUNT_PAGE, 'replace')
      return
    }
    const { role } = place
    if (role === 'teacher' && isRestricted(env)) env.local.remove(ROLE_KEY)
    const task = takeFirstStart(env, { ...firstStart, role })
    if (task) env.page.open(task, 'replace')
    else if (role === 'parent') env.page.open(PARENT_HOME, 'replace')
    else screen.teacher(place)
  }

  function keepReturn(): void {
    try {
      env.session.set(RETURN_KEY, env.page.address().search || '1')
    } catch {
      // After signing in the home page then opens as if for the first time.
    }
  }

  return {
    start() {
      channel.onEvent('homeSessionInvalidated', () => {
        hub.setAccountScope(null)
        startAgain()
      })
      waitForAnswer()
      ask(isAndroid() ? 'navigationStatus' : 'status')
      env.clock.after(SECOND_ASK_MS, () => ask('status'))
    },
    retry: startAgain,
  }
}

/** The phone was last left to a parent, or locked. */
export function isRestricted({ local }: Pick<Env, 'local'>): boolean {
  return ['parent', 'locked'].includes(local.get(ROLE_KEY) ?? '')
}

type Place = AccountIdentity | 'account page' | 'unavailable' | 'wait'

function readPlace(snapshot: unknown, now: number): Place {
  const { phase, errorCode, account } = fieldsOf(snapshot)
  if (phase === 'booting' && errorCode === 'ACCOUNT_CHECK_FAILED') return 'unavailable'
  if (phase === 'booting' || isLinkPhase(phase)) return 'wait'
  const { accountId, workspaceId, role, expiresAt } = fieldsOf(account)
  const known = role === 'teacher' || role === 'parent'
  if (!isSignedInPhase(phase) || !known || !Number.isSafeInteger(expiresAt) || Number(expiresAt) <= now) {
    return 'account page'
  }
  return {
    accountId: String(accountId),
    workspaceId: String(workspaceId),
    role,
    expiresAt: Number(expiresAt),
  }
}
