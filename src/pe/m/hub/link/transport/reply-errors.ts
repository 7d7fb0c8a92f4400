import { HubError } from '../../hub-error.ts'

const ACCOUNT_REQUIRED = 'HUB_ACCOUNT_REQUIRED'

/** What the computer's own codes mean for the teacher. */
const COMPUTER_CODES: Readonly<Record<string, string>> = {
  HUB_IDENTITY_UNSUPPORTED: '电脑设备身份无法核验，请在电脑修复或升级客户端；手机原件仍保留',
  LOCAL_TRANSFER_ORIGINAL_COMPUTER_REQUIRED: '这份积分原件属于另一台电脑，请回原电脑核对；手机原件仍保留',
  LOCAL_TRANSFER_DISCARDED: '这批资料刚在电脑清理，原样重发请等 10 分钟；手机原件仍保留',
  LOCAL_TRANSFER_QUOTA: '电脑暂存已满，请在电脑学生综合档案核对并清理旧暂存；手机原件仍保留',
  LOCAL_TRANSFER_CONFLICT: '电脑暂存批次与手机记录不一致，请在原电脑核对；手机原件仍保留',
}

const UNREADABLE = '电脑返回的连接信息无法识别，请确认使用新版澜跃电脑客户端。原有记录仍保存在本机。'

/** What the codes of the app's HTTP client mean. */
const CLIENT_CODES: Readonly<Record<string, string>> = {
  HUB_REQUEST_INVALID: '手机与电脑的连接协议不匹配，请更新澜跃 APP 后重新配对。原有记录仍保存在本机。',
  HUB_REDIRECT_REJECTED: '电脑连接地址发生跳转，请从电脑重新获取配对地址。原有记录仍保存在本机。',
  HUB_RESPONSE_INVALID: UNREADABLE,
  HUB_RESPONSE_TOO_LARGE: '电脑返回的资料过大，请在电脑核对名单后重试。原有记录仍保存在本机。',
}

const refused = (status: number) => status === 401 || status === 403
const good = (status: number) => status >= 200 && status <= 299

/** The error of a reply that came through the app's client; nothing for a good one. */
export function appReplyError(status: number, body: unknown): HubError | undefined {
  if (refused(status)) return new HubError('配对码已过期，请在电脑端重新获取连接地址', { auth: true, status })
  if (good(status)) return undefined
  const code = codeOf(body)
  if (status === 409 && code === ACCOUNT_REQUIRED) {
    return new HubError('请先在电脑端登录教师账号并选择学校', { computerAccountRequired: true, status, code })
  }
  const known = code && Object.hasOwn(COMPUTER_CODES, code) ? COMPUTER_CODES[code] : undefined
  const message = known ?? `电脑连接失败（${status}），请检查电脑上的手机登记是否开启`
  return new HubError(message, { status, ...(code && { code }) })
}

/** The error of a reply to a plain browser; nothing for a good one. */
export function browserReplyError(status: number, body: unknown): HubError | undefined {
  if (refused(status)) {
    const message = '令牌无效或已过期，请从电脑端「手机登记」面板重新获取地址'
    return new HubError(message, { auth: true, status })
  }
  if (good(status)) return undefined
  const code = codeOf(body)
  if (status === 409 && code === ACCOUNT_REQUIRED) {
    const message = '请先在电脑端登录教师账号并选择学校，再核对本次登记'
    return new HubError(message, { computerAccountRequired: true, status, code })
  }
  const revised = status === 409 && code === 'SCORES_REVISION_CHANGED'
  return new HubError(revised ? '电脑成绩已更新，请重新读取' : `HTTP ${status}`, {
    status,
    ...(code && { code }),
  })
}

/** The error of a call that the app's client refused by itself; nothing when simply nobody answered. */
export function clientError(error: unknown): HubError | undefined {
  const code = codeOf(error)
  const message = code && Object.hasOwn(CLIENT_CODES, code) ? CLIENT_CODES[code] : undefined
  return message && code ? new HubError(message, { code }) : undefined
}

/** The error of a reply that is no JSON, such as the sign-in page of a school's Wi-Fi. */
export function unreadableReply(): HubError {
  return new HubError(UNREADABLE)
}

function codeOf(value: unknown): string | undefined {
  const code = (value as { code?: unknown } | null | undefined)?.code
  return typeof code === 'string' && code ? code : undefined
}
