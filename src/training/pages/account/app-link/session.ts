import { type ReadonlySignal, signal } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import { entryOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { Training } from '../../../create-training.ts'
import { safeInternalRoute } from '../../../identity/app-link-guard.ts'
import type { AppRole, Current } from '../../../identity/people.ts'
import { isParentRoute, PARENT_HOME } from '../../../routes/route-classes.ts'
import { roleOf } from '../role.ts'
import { adopt, forget, type IdentityDeps, linkedAs } from './stored-identity.ts'

interface LinkView {
  role: AppRole
  /** The teacher's link through the phone app may still start, or is running. */
  automatic: boolean
  code: string
  busy: boolean
  message: string
}

export interface Linking {
  readonly view: ReadonlySignal<LinkView>
  readonly returnTo: string
  /** Links the phone app's teacher without a code: once, when the teacher's role is first chosen. */
  linkAutomatically(): Promise<void>
  chooseRole(role: AppRole): void
  linkByCode(): Promise<void>
  signOut(): Promise<void>
  /** Ends what is under way; late replies then change nothing. */
  stop(): void
  /** Stops, and shows what the page's address asks for. */
  startOver(): void
}

type Deps = IdentityDeps & Pick<Training, 'appLinkApi'>

const POLL_MS = 2500
const AFTER_AUTOMATIC_MS = 400
const AFTER_CODE_MS = 500

const AUTOMATIC_FAILURES = {
  signed_out: '尚未登录本机教师账号，可在澜跃「我的→教师账号」完成关联，或用下方关联码。',
  session_expired: '本机教师账号已过期，请在澜跃「我的→教师账号」重新关联。',
}
const AUTOMATIC_UNAVAILABLE = '自动关联暂不可用（网络未连接），请用关联码完成关联。'
const CODE_ENDS = {
  expired: '关联码已过期，请重新生成。',
  consumed: '关联已被使用，请重新生成关联码。',
}

export function createLinking(deps: Deps, query: URLSearchParams): Linking {
  const { env, host, appLinkApi } = deps
  const returnTo = safeInternalRoute(query.get('returnTo'))
  const atFirst = { role: roleOf(query), code: '', message: '' }
  const view = signal<LinkView>({ ...atFirst, automatic: host.hasHostAccountBridge(), busy: false })
  let attempts = 0
  let automaticRan = false
  let stopTimer: Stop | undefined

  function show(change: Partial<LinkView>): void {
    view.value = { ...view.peek(), ...change }
  }

  function stop(): void {
    attempts++
    stopTimer?.()
    show({ busy: false, automatic: view.peek().automatic && !automaticRan })
  }

  function beginAttempt(): Current {
    const own = ++attempts
    return () => own === attempts
  }

  function end(message: string): void {
    stop()
    show({ message })
  }

  /** A coach's page would only ask a parent for a link again. */
  function enter(message: string, afterMs: number): void {
    const astray = linkedAs(deps)?.role === 'parent' && !isParentRoute(returnTo)
    end(message)
    stopTimer = env.clock.after(afterMs, () => env.router.relaunch(astray ? PARENT_HOME : returnTo))
  }

  async function linkAutomatically(): Promise<void> {
    if (automaticRan || !view.peek().automatic || view.peek().role !== 'teacher') return
    automaticRan = true
    const current = beginAttempt()
    const result = await host.linkFromHost(true)
    if (!current()) return
    if (result.ok) enter('已关联本机教师账号，正在进入。', AFTER_AUTOMATIC_MS)
    else end(entryOf(AUTOMATIC_FAILURES, result.reason) ?? AUTOMATIC_UNAVAILABLE)
  }

  /** A request is good for one exchange, so that is never repeated, whatever became of it. */
  async function exchange(verifier: string): Promise<void> {
    stopTimer?.()
    const current = beginAttempt()
    try {
      const { data } = await appLinkApi.exchange(verifier)
      if (!current()) return
      const { schoolsWarning } = await adopt(deps, data, current)
      const message = schoolsWarning ? '关联成功，学校资料将在网络恢复后刷新。' : '关联成功，已恢复原有身份。'
      if (current()) enter(message, AFTER_CODE_MS)
    } catch {
      if (current()) end('兑换结果未确认，请重新关联；系统不会自动重复兑换。')
    }
  }

  /** Polls may overlap. The first that hears of an approval begins a new attempt, which outdates the others. */
  async function poll(verifier: string, current: Current): Promise<void> {
    const reply = await appLinkApi.status(verifier).catch(() => undefined)
    if (!current()) return
    if (!reply) return show({ message: '网络暂不可用，正在重试；也可返回后重新打开。' })
    if (reply.data?.status === 'approved') return exchange(verifier)
    const ending = entryOf(CODE_ENDS, reply.data?.status ?? '')
    if (ending) end(ending)
  }

  return {
    view,
    returnTo,
    stop,
    linkAutomatically,
    startOver() {
      stop()
      show(atFirst)
    },
    chooseRole(role) {
      stop()
      show({ role, code: '' })
      void linkAutomatically()
    },
    async linkByCode() {
      stop()
      const current = beginAttempt()
      show({ busy: true, message: '' })
      try {
        const { data, message } = await appLinkApi.start(view.peek().role)
        if (!current()) return
        if (!data?.verifier) throw new Error(message)
        show({ busy: false, code: data.code, message: '请在已登录的微信小程序中输入此关联码并确认。' })
        stopTimer = env.clock.every(POLL_MS, () => void poll(data.verifier, current))
      } catch (error) {
        if (current()) end(failureText(error, '无法创建关联请求'))
      }
    },
    async signOut() {
      const linked = linkedAs(deps)
      if (!linked?.token) return
      show({ busy: true })
      await appLinkApi.logout(linked.role, linked.token).catch(() => undefined)
      // Whoever was linked during the wait has not asked to leave.
      const tokenNow = linkedAs(deps)?.token
      if (tokenNow && tokenNow !== linked.token) return show({ busy: false })
      forget(deps, linked.role)
      show({ busy: false, message: '已退出当前 APP 身份，可重新关联。' })
    },
  }
}
