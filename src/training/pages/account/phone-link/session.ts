/*
 * Runs the linking of a coach's account to a phone number: read the status, send a code, then bind
 * with code and password. The view signal holds what is typed and shown, while the challenge of
 * the sent code stays private. Code requests and binding share one write slot, and status reads
 * are numbered so that only the latest may land. Everything is tied to the token found at
 * creation; once that changes or the page closes, replies are dropped.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import { fieldsOf, textOf } from '../../../../kit/plain-data.ts'
import { failureText } from '../../../../kit/text/failure-text.ts'
import type { Training } from '../../../create-training.ts'
import type { Current } from '../../../identity/people.ts'
import { createWriteSlot } from '../../../page-kit/slots.ts'

interface Inputs {
  phone: string
  code: string
  password: string
  consent: boolean
}

export interface PhoneLinkView extends Inputs {
  /** None until a status has been read. */
  noticeVersion: number | undefined
  /** Seconds until another code may be asked for. */
  cooldown: number
  error: string
  linked: boolean
}

export interface PhoneLinking {
  readonly view: ReadonlySignal<PhoneLinkView>
  readonly busy: ReadonlySignal<boolean>
  /** The page stands, and its coach is still the one who opened it. */
  current: Current
  type(change: Partial<Inputs>): void
  readStatus(): Promise<void>
  askForCode(): Promise<void>
  bind(): Promise<void>
  close(): void
}

const EMPTY: Inputs = { phone: '', code: '', password: '', consent: false }
const CODE_NOT_SENT = '验证码未发送成功，请重试'
/**
 * Accepts only paths under /pages/ or /packages/, with an optional query and no fragment.
 * `/pages/scores/index?id=3` passes, while a full web address or `//host/x` does not.
 */
const RETURN_ROUTE = /^\/(pages|packages)\/[\w/-]+(\?[^#]*)?$/

/**
 * Hides the middle four of exactly 11 digits: 13800001234 becomes 138****1234. Text of another
 * shape comes back unchanged.
 */
export const maskedPhone = (phone: string): string => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')

/**
 * This page's own route is turned down, as continuing to it would only lead back here. Null, empty
 * or refused routes give the attendance page.
 */
export const onwardRoute = (returnTo: string | null): string =>
  returnTo && RETURN_ROUTE.test(returnTo) && !returnTo.startsWith('/packages/phoneLink/')
    ? returnTo
    : '/pages/attendance/index'

export function createPhoneLinking(deps: Pick<Training, 'env' | 'identity' | 'phoneLinkApi'>): PhoneLinking {
  const { env, identity, phoneLinkApi } = deps
  const tokenNow = () => identity.tokenStorage.getStorageSync('authToken')
  const token = tokenNow()
  const view = signal<PhoneLinkView>({
    ...EMPTY,
    noticeVersion: undefined,
    cooldown: 0,
    error: '',
    linked: false,
  })
  let open = true
  // Number of the latest status read; a bind raises it too.
  let reads = 0
  /** Of the code that was sent to the number now in the field. */
  let challenge: { challengeId: string; expiresAt: number } | undefined
  let stopCooldown: Stop | undefined

  // Without a token at creation this is never true, so two missing tokens do not count as the same
  // coach.
  const current = () => open && token !== undefined && tokenNow() === token
  const slot = createWriteSlot(current)

  // A changed number drops the challenge and empties the code, because both belong to the old
  // number. The change is spread last, so a code given along with a new number survives.
  function show(change: Partial<PhoneLinkView>): void {
    const { phone } = view.peek()
    const otherNumber = (change.phone ?? phone) !== phone
    if (otherNumber) challenge = undefined
    view.value = { ...view.peek(), ...(otherNumber && { code: '' }), ...change }
  }

  // Sets a new one-second timer for each step: 2 shows 2, then 1, then 0, where it ends. Zero at
  // the start sets no timer.
  function coolDown(seconds: number): void {
    show({ cooldown: seconds })
    if (seconds > 0) stopCooldown = env.clock.after(1000, () => coolDown(seconds - 1))
  }

  async function statusNow(): Promise<Partial<PhoneLinkView>> {
    const { success, data } = await phoneLinkApi.status()
    const { noticeVersion, required, phone } = fieldsOf(data)
    // The reply is checked before use, since binding must send back a whole-number notice version.
    if (!success || !Number.isInteger(noticeVersion) || typeof required !== 'boolean') {
      throw new Error('关联状态暂时无法读取')
    }
    // `linked` is set only when no linking is required and is otherwise left out, so a read never
    // turns a linked view back.
    return { noticeVersion: Number(noticeVersion), phone: textOf(phone), ...(!required && { linked: true }) }
  }

  async function requestCode(phone: string): Promise<void> {
    if (!/^1[3-9]\d{9}$/.test(phone)) throw new Error('请输入正确的 11 位手机号')
    show({ error: '' })
    const { success, data } = await phoneLinkApi.code(phone)
    const { challengeId, expiresAt, retryAfterSeconds } = fieldsOf(data)
    if (!current()) return
    // A missing or unreadable expiry becomes NaN, which fails the comparison and so counts as not
    // sent.
    if (!success || !challengeId || !(Number(expiresAt) > env.clock.now())) throw new Error(CODE_NOT_SENT)
    challenge = { challengeId: textOf(challengeId), expiresAt: Number(expiresAt) }
    // Rounds up and never goes below zero: 59.2 gives 60, while -3 or a missing value gives 0.
    coolDown(Math.max(0, Math.ceil(Number(retryAfterSeconds)) || 0))
  }

  // The local checks come before the challenge is given up, so a forgotten tick or a short code
  // does not cost the coach a new message.
  async function sendBind({ phone, code, password, consent, noticeVersion }: PhoneLinkView): Promise<void> {
    if (!consent) throw new Error('请确认关联澜跃并保留双方原记录')
    if (noticeVersion === undefined || !challenge || challenge.expiresAt <= env.clock.now()) {
      throw new Error('请先为这个手机号获取有效验证码')
    }
    if (!/^\d{6}$/.test(code) || !password) throw new Error('请填写 6 位验证码和登录密码')
    const { challengeId } = challenge
    // Whatever comes of it, this code has been used.
    challenge = undefined
    // Outdates a status read still under way: if it was number 1, the count is now 2 and its reply
    // is ignored, so it cannot overwrite the form during the bind.
    reads++
    show({ error: '' })
    const request = { phone, password, code, challengeId, noticeVersion, preserveRecords: true } as const
    const { success, data } = await phoneLinkApi.bind(request)
    const { linked, recordsPreserved } = fieldsOf(data)
    // Success alone is not enough; the reply must also confirm both the link and the kept records.
    if (!success || linked !== true || recordsPreserved !== true) throw new Error('关联尚未完成，请重试')
  }

  return {
    view,
    busy: slot.busy,
    current,
    type: show,
    async readStatus() {
      if (!current()) return
      const own = ++reads
      show({ error: '' })
      const change = await statusNow().catch((error) => ({
        error: failureText(error, '关联状态暂时无法读取，请稍后重试'),
      }))
      if (current() && own === reads) show(change)
    },
    async askForCode() {
      // Repeats the button's own check, so a call from elsewhere cannot skip the wait.
      if (view.peek().cooldown > 0) return
      const outcome = await slot.run(() => requestCode(view.peek().phone))
      if (outcome?.ok === false) show({ error: failureText(outcome.error, CODE_NOT_SENT) })
    },
    async bind() {
      const outcome = await slot.run(() => sendBind(view.peek()))
      // The password and code leave the view as soon as they have served; after a failure they
      // stay for correction.
      if (outcome?.ok) show({ password: '', code: '', linked: true })
      else if (outcome)
        show({ error: failureText(outcome.error, '关联未完成，原资料保留，请重新获取验证码后重试') })
    },
    // Final for this object: `current` stays false from here on, and the countdown stops so that
    // it no longer writes to the view.
    close() {
      open = false
      stopCooldown?.()
    },
  }
}
