import type { HostAccountSnapshot } from '../../../../../kit/account/snapshot.ts'
import { entryOf, type Fields, fieldsOf, textOf } from '../../../../../kit/plain-data.ts'
import type { Account, PasswordRequest } from '../account.ts'

/** What came of a request of the forms. The app's own words are never shown on them. */
export type CallResult =
  | { ok: true; auth: Fields; snapshot: HostAccountSnapshot }
  | { ok: false; code: string; noNetwork: boolean; text: string }

export interface Calls {
  /** `done` is never called for a request that was dropped meanwhile. */
  post(request: PasswordRequest, done: (result: CallResult) => void): void
  /** The form is another one now: replies that are still out are not for it. */
  dropReplies(): void
  /** Has the app forget the sign-in that waits for a school. */
  cancel(role: PasswordRequest['role']): void
}

/** For a success that lacks what it was asked for. */
export const INCOMPLETE = '操作未完成（200），请稍后重试。'

const NETWORK_CODES = ['NETWORK_UNAVAILABLE', 'ACCOUNT_NETWORK_ERROR', 'TRANSPORT_UNAVAILABLE']

const FAILURES = {
  SCHOOL_ADMIN_TRANSFER_REQUIRED: '你仍是学校最后一名管理员，请先交接学校管理权限再注销。',
  PASSWORD_REQUIRED: '请先为原账号绑定手机号并设置密码，再申请注销。',
  ACCOUNT_CLOSED: '此账号已注销，请返回账号页检查状态。',
  AGREEMENT_REQUIRED: '请阅读并同意当前版本协议。',
  AUTH_REQUIRED: '请先登录原账号；无法登录时请用人工核验恢复。',
  LOGIN_INVALID: '手机号或密码不正确，可重输密码或点“找回密码”。',
  TICKET_INVALID: '本次登录已过期，请重新登录。',
  PHONE_ALREADY_BOUND: '手机号已绑定，请登录或找回，不能自动合并。',
  ACCOUNT_CONFLICT: '账号归属冲突，请联系平台核验。',
  SCHOOL_FORBIDDEN: '当前账号无权进入这所学校，请核对学校或邀请码。',
  AUTH_DISABLED: '独立登录尚未启用，请稍后再试。',
  SMS_UNCONFIGURED: '短信服务尚未配置，请联系管理员。',
  CODE_INVALID: '验证码无效或已过期。',
  INVITE_INVALID: '邀请码无效，请向老师核对。',
  TRANSPORT_RATE_LIMITED: '操作较频繁，请稍后重试。',
  BRIDGE_UNAVAILABLE: '请在支持独立登录的澜跃APP内打开。',
  STORAGE_UNAVAILABLE: '本机安全保存失败，请在账号页检查后重试。',
}

export function createCalls(account: Pick<Account, 'password'>): Calls {
  let viewEpoch = 0
  return {
    post(request, done) {
      const asked = viewEpoch
      account.password(request, (snapshot, error) => {
        if (asked === viewEpoch) done(resultOf(snapshot, error))
      })
    },
    dropReplies() {
      viewEpoch += 1
    },
    cancel: (role) => account.password({ role, action: 'cancel' }, () => undefined),
  }
}

function resultOf(snapshot: HostAccountSnapshot | null, error: string): CallResult {
  const auth = fieldsOf(snapshot?.auth)
  if (snapshot && auth['outcome'] === 'success') return { ok: true, auth, snapshot }
  const code = error || textOf(auth['code'])
  const noNetwork = NETWORK_CODES.includes(code)
  const known = noNetwork ? '网络未连接，请检查网络后重试。' : entryOf(FAILURES, code)
  return { ok: false, code, noNetwork, text: known ?? '操作未完成，请检查信息后重试。' }
}
