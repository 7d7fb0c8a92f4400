/*
 * Checks what was typed into a password form before anything is sent. A filled form goes in, and
 * out comes either the set of fields for the request or the text of the first rule it breaks.
 * Asking for a code and submitting have separate checks, which share the trimming of fields and
 * the search for a broken rule. Nothing here keeps state or sends anything.
 */
import type { AccountIdentity } from '../../../../../kit/account/snapshot.ts'

/**
 * Sent along with a registration as the version that was agreed to.
 */
export const AGREEMENT_VERSION = '2026-09-10'

/**
 * Eleven digits: a 1, then 3 to 9, then nine more, so a number that begins with 12 is refused.
 */
const PHONE_RE = /^1[3-9]\d{9}$/
const CODE_RE = /^\d{6}$/
const PASSWORD_MIN = 10
/**
 * Counted in UTF-8, unlike the minimum, which counts string length: 43 Chinese characters of three
 * bytes make 129 and are too long.
 */
const PASSWORD_MAX_BYTES = 128

export type Role = AccountIdentity['role']

export type PasswordFormMode =
  'login' | 'register' | 'recover-hub' | 'reset' | 'recover' | 'bind' | 'close' | 'addSchool'

export type FieldName = 'phone' | 'password' | 'code' | 'name' | 'inviteCode' | 'recoveryTicket'

/** A form as it was filled in. */
export interface Filled {
  mode: PasswordFormMode
  role: Role
  typed: Readonly<Partial<Record<FieldName, string>>>
  /** Its one box: the agreement, or the consequences of closing. */
  ticked: boolean
  /** The code that was sent from this form, and where to. */
  challenge?: { id: string; phone: string } | undefined
}

/** The fields to send, or the first thing that is wrong. */
export type Checked = { fields: Record<string, string> } | { refusal: string }

/**
 * Rules are tried in order, so their order decides which refusal is seen first.
 */
type Rule = [holds: boolean, refusal: string]

const WRONG_PHONE = '请输入正确的 11 位手机号。'
const NOT_AGREED = '请先阅读并同意用户服务协议和隐私政策。'

const bytesOf = (text: string) => new TextEncoder().encode(text).length

/** The rule for new passwords. */
export function validPassword(value: unknown): boolean {
  return typeof value === 'string' && value.length >= PASSWORD_MIN && bytesOf(value) <= PASSWORD_MAX_BYTES
}

/** Teachers may hold passwords from before the rule. */
function validLoginPassword(password: string, role: Role): boolean {
  return role === 'parent' ? validPassword(password) : password.length >= 1 && password.length <= 1024
}

export function checkCodeRequest({ mode, role, typed, ticked }: Filled): Checked {
  const { phone, recoveryTicket } = trimmedFields(typed)
  // A parent who binds a number asks for the code under another purpose; in all other cases the
  // mode itself is the purpose.
  const purpose = mode === 'bind' && role === 'parent' ? 'migrate' : mode
  // Spreading false adds nothing, so recoveryTicket is sent for recover alone.
  return checked({ phone, purpose, ...(mode === 'recover' && { recoveryTicket }) }, [
    [mode !== 'register' || ticked, NOT_AGREED],
    [PHONE_RE.test(phone), WRONG_PHONE],
    [mode !== 'recover' || recoveryTicket !== '', '请先填写工作人员交付的恢复凭证。'],
  ])
}

export function checkForm(form: Filled): Checked {
  const { phone, password, inviteCode } = trimmedFields(form.typed)
  switch (form.mode) {
    case 'login':
      return checked({ phone, password }, [
        [PHONE_RE.test(phone), WRONG_PHONE],
        [validLoginPassword(password, form.role), '请填写原账号密码。'],
      ])
    case 'close':
      return checked({ password }, [
        [form.ticked, '请先阅读并确认注销影响。'],
        [validPassword(password), '请输入当前账号密码（至少 10 位）。'],
      ])
    case 'addSchool':
      return checked({ inviteCode }, [[inviteCode !== '', '请填写孩子邀请码。']])
    default:
      return checkProvenForm(form)
  }
}

/** The forms that set a password, and prove the number by a code. */
function checkProvenForm({ mode, role, typed, ticked, challenge }: Filled): Checked {
  const { phone, password, code, name, inviteCode, recoveryTicket } = trimmedFields(typed)
  // The empty challengeId never gets out: without a challenge the phone comparison below fails.
  const fields = { phone, password, code, challengeId: challenge?.id ?? '' }
  // The code counts only for the number it was sent to, so editing the phone afterwards calls for
  // a new code.
  const rules: Rule[] = [
    [PHONE_RE.test(phone), WRONG_PHONE],
    [challenge?.phone === phone, '请先获取本手机号的短信验证码。'],
    [CODE_RE.test(code), '请输入 6 位数字验证码。'],
    [validPassword(password), '密码至少 10 位（不超过 128 字节），请重新设置。'],
  ]
  if (mode === 'recover') {
    rules.push([recoveryTicket !== '', '请填写工作人员交付的恢复凭证。'])
    return checked({ ...fields, recoveryTicket }, rules)
  }
  // Reset and bind need no more than the shared fields.
  if (mode !== 'register') return checked(fields, rules)
  rules.push(
    [ticked, NOT_AGREED],
    [name.length >= 1 && name.length <= 24, '请输入 24 字以内的显示名称。'],
    [role !== 'parent' || inviteCode !== '', '请填写老师分享的孩子邀请码。'],
  )
  // For a teacher this is false, and the request carries no inviteCode, whatever was typed.
  const child = role === 'parent' && { inviteCode }
  return checked({ ...fields, agreementVersion: AGREEMENT_VERSION, name, ...child }, rules)
}

function checked(fields: Record<string, string>, rules: Rule[]): Checked {
  // Every rule is already worked out by now; find only picks the first that does not hold.
  const broken = rules.find(([holds]) => !holds)
  return broken ? { refusal: broken[1] } : { fields }
}

/** Blanks around a password are part of it. */
function trimmedFields(typed: Filled['typed']): Record<FieldName, string> {
  // A field that was never typed counts as empty, so the rules need not handle undefined.
  const text = (name: FieldName) => typed[name]?.trim() ?? ''
  return {
    phone: text('phone'),
    password: typed.password ?? '',
    code: text('code'),
    name: text('name'),
    inviteCode: text('inviteCode'),
    recoveryTicket: text('recoveryTicket'),
  }
}
