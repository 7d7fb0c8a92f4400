/*
 * Holds the state of the password form in one signal and runs its requests. Typing and ticking
 * change the state, while submit and requestCode check it first and then post, showing a refusal
 * as a message. Replies come back into the same state, and a successful login or closing is handed
 * to the owner through callbacks. Drawing a new form cuts off earlier replies and the countdown,
 * so neither can touch it.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Clock, Stop } from '../../../../../kit/env/env.ts'
import type { Fields } from '../../../../../kit/plain-data.ts'
import { bad, type Message, ok } from '../message.ts'
import { type CallResult, type Calls, INCOMPLETE } from './calls.ts'
import {
  checkCodeRequest,
  checkForm,
  type FieldName,
  type Filled,
  type PasswordFormMode,
  type Role,
} from './checks.ts'

export interface FormState extends Filled {
  message?: Message | undefined
  busy: boolean
  /** Until another code may be asked for: the reply is still out, or so many seconds. */
  codeWait: 'reply' | number
}

/** The one password form on the screen. */
export interface Form {
  readonly state: ReadonlySignal<FormState>
  /** A fresh form: what was typed, asked or sent on the last one counts no more. */
  draw(mode: PasswordFormMode, role: Role, kept?: { phone?: string | undefined; message?: Message }): void
  type(name: FieldName, text: string): void
  tick(ticked: boolean): void
  requestCode(): void
  submit(): void
}

interface Deps {
  clock: Clock
  calls: Calls
  role: Role
  /** The password was right; a school is yet to be chosen. */
  onLogin(login: { phone: string; schools: unknown[]; expiresAt: unknown }): void
  onClosed(): void
}

/**
 * Used when the reply names no wait, or one that is zero or not a number.
 */
const COOLDOWN_SECONDS = 60

/**
 * After these modes the person is led back to the login form with the phone filled in.
 */
const NOW_SIGN_IN: Partial<Record<PasswordFormMode, string>> = {
  reset: '密码已重置，请重新登录。',
  recover: '已恢复原账号和关联关系，请重新登录。',
  bind: '手机号已绑定原身份，请用新密码登录。',
}

export function createForm({ clock, calls, role: firstRole, onLogin, onClosed }: Deps): Form {
  const blank = { typed: {}, ticked: false, busy: false, codeWait: 0 }
  const state = signal<FormState>({ ...blank, mode: 'login', role: firstRole })
  let stopCountdown: Stop | undefined

  function change(changes: Partial<FormState>): void {
    state.value = { ...state.value, ...changes }
  }

  const type: Form['type'] = (name, text) => change({ typed: { ...state.value.typed, [name]: text } })

  const draw: Form['draw'] = (mode, role, { phone = '', message } = {}) => {
    calls.dropReplies()
    // A countdown left running would write its seconds into the new form.
    stopCountdown?.()
    state.value = { ...blank, mode, role, typed: { phone: phone.trim() }, message }
  }

  /** By the clock, not by ticks: timers stand still while the teacher reads the message in another app. */
  function countDown(seconds: number): void {
    const end = clock.now() + seconds * 1000
    const show = () => {
      // Rounded up, so the button stays shut until the time is fully over: 12.3 seconds into 60
      // leaves 47.7, shown as 48.
      const codeWait = Math.max(0, Math.ceil((end - clock.now()) / 1000))
      change({ codeWait })
      if (codeWait === 0) stopCountdown?.()
    }
    // Set before the first show, which may already need to stop it when no time is left.
    stopCountdown = clock.every(1000, show)
    show()
  }

  function codeAnswered(result: CallResult, phone: string): void {
    // A failure yields no id and so takes the same branch as a success that lacks one; both free
    // the button at once.
    const { challengeId: id, retryAfterSeconds } = result.ok ? result.auth : ({} as Fields)
    if (typeof id === 'string' && id) {
      change({ challenge: { id, phone }, message: ok('验证码已发送，请在5分钟内输入。') })
      countDown(Number(retryAfterSeconds) || COOLDOWN_SECONDS)
    } else change({ codeWait: 0, message: bad(result.ok ? INCOMPLETE : result.text) })
  }

  function send(action: PasswordFormMode, fields: Record<string, string>, message?: Message): void {
    change({ busy: true, message })
    // The request carries its own copy in fields, so the password need not stay on the screen
    // while closing is under way.
    if (action === 'close') type('password', '')
    // If the form is redrawn meanwhile, this callback never runs; draw has already set busy back
    // to false.
    calls.post({ role: state.value.role, action, ...fields }, (result) => {
      change({ busy: false })
      type('password', '')
      if (result.ok) succeeded(action, fields, result.auth)
      else change({ message: bad(failureText(action, result)) })
    })
  }

  function succeeded(action: PasswordFormMode, sent: Record<string, string>, auth: Fields): void {
    // Taken from what was sent, since the typed password is blank by now. A registration needs
    // both for the login that follows it by itself, and that login's schools then lead to onLogin.
    const { phone = '', password = '' } = sent
    const { schools, expiresAt } = auth
    const signInNote = NOW_SIGN_IN[action]
    change({ challenge: undefined, message: undefined })
    if (signInNote) draw('login', state.value.role, { phone, message: ok(signInNote) })
    else if (action === 'register') send('login', { phone, password }, ok('注册成功，正在登录…'))
    else if (action === 'addSchool') change({ message: ok('学校已追加。请重新登录后选择学校。') })
    else if (action === 'close') {
      onClosed()
      // Set after the callback, because a form drawn during it would wipe an earlier message.
      change({ message: ok('账号已注销，本机已退出。') })
    } else if (Array.isArray(schools)) onLogin({ phone, schools, expiresAt })
    else change({ message: bad('服务返回异常，请稍后重试。') })
  }

  return {
    state,
    draw,
    type,
    tick: (ticked) => change({ ticked }),
    requestCode() {
      // Covers both a reply that is still out and seconds that are left.
      if (state.value.codeWait !== 0) return
      const wish = checkCodeRequest(state.value)
      if ('refusal' in wish) return change({ message: bad(wish.refusal) })
      change({ codeWait: 'reply' })
      // The phone is the one that was sent, not the one now in the field, which may have been
      // edited while waiting. The challenge thus stays tied to the number that got the code.
      calls.post({ role: state.value.role, action: 'code', ...wish.fields }, (result) =>
        codeAnswered(result, wish.fields['phone'] ?? ''),
      )
    },
    submit() {
      // Keeps a second press from sending the form twice.
      if (state.value.busy) return
      const wish = checkForm(state.value)
      if ('refusal' in wish) change({ message: bad(wish.refusal) })
      else send(state.value.mode, wish.fields)
    },
  }
}

function failureText(action: PasswordFormMode, { text, noNetwork }: CallResult & { ok: false }): string {
  if (action === 'addSchool') return text
  if (action !== 'close') return `${text} 为保护账号，密码已清空，请重新填写后重试。`
  // A lost reply leaves open whether the account was closed, so the text does not call it a
  // failure.
  return noNetwork ? '暂未确认注销结果，请检查网络并重新检查账号状态；不要重复注册。' : text
}
