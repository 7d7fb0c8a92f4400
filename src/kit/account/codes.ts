const NOT_DONE = '当前操作暂未完成，请稍后重试。'

const TEXTS = {
  ACCOUNT_CHECK_FAILED: NOT_DONE,
  ACCOUNT_REJECTED: NOT_DONE,
  ACCOUNT_UNAVAILABLE: '暂时无法读取账号状态，请稍后重试。',
  INVALID_RESPONSE: NOT_DONE,
  LINK_EXCHANGE_FAILED: NOT_DONE,
  LINK_NOT_AVAILABLE: '关联码已失效，请重新生成。',
  LINK_RESULT_UNKNOWN: '关联结果暂未确认，网络恢复后会继续检查。',
  LINK_START_FAILED: NOT_DONE,
  NETWORK_UNAVAILABLE: '当前暂时离线，请稍后重试。',
  REVOCATION_QUEUE_FULL: NOT_DONE,
  REVOKE_PENDING: '退出正在完成，请稍后检查。',
  SESSION_EXPIRED: '账号已过期，请重新关联。',
  SESSION_IDLE_EXPIRED: '已有一段时间未使用，请输入密码重新登录。',
  SESSION_REVOKED: '账号已退出，请重新关联。',
  STORAGE_UNAVAILABLE: '本机安全存储暂不可用。',
}

/** How the phone app says that an operation on the account failed. */
export type AccountErrorCode = keyof typeof TEXTS

export function isAccountErrorCode(value: unknown): value is AccountErrorCode {
  return typeof value === 'string' && Object.hasOwn(TEXTS, value)
}

/** What the teacher is told of a code, also of one that is not the app's. */
export function accountErrorText(code: unknown): string {
  return isAccountErrorCode(code) ? TEXTS[code] : NOT_DONE
}
