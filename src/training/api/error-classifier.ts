/*
 * Draws message, code, status and kind out of failures of several shapes, then tells session,
 * permission and uncertain network errors apart. `errorInfo` has to run first, as the three tests
 * take its result.
 */
import { fieldsOf } from '../../kit/plain-data.ts'
import { filledText } from './errors.ts'

/** What can be said of any failure, wherever it came from. An `ApiError` passes for one. */
export interface ErrorInfo {
  message: string
  code?: string | undefined
  status?: number | undefined
  kind?: string | undefined
  body?: unknown
}

const SESSION_KINDS = ['session_expired', 'context_changed', 'offline_session']
/**
 * Matched anywhere in the message, so rewording a text shown to the teacher can change how its
 * failure is classed.
 */
const SESSION_WORDS =
  /请先登录|登录已过期|APP 登录已失效|登录态失效|登录凭证|账号已注销|登录或学校已变化|身份已变化|请先关联教师账号|请联网核对身份/
const PERMISSION_WORDS = /无权|权限不足|只读助教|学校信息缺失/
const NETWORK_WORDS = /timeout|timed out|超时|网络|network|fail to connect|ERR_|abort|断开|连接/i

export function errorInfo(error: unknown): ErrorInfo {
  const told = fieldsOf(error)
  const response = fieldsOf(told['response'])
  const res = fieldsOf(told['res'])
  // The first source that is neither null nor undefined wins, so a body on the error itself hides
  // one under `response` or `res`.
  const body = told['body'] ?? told['data'] ?? response['data'] ?? res['data']
  const code = told['code'] ?? told['errorCode'] ?? fieldsOf(body)['code']
  const status = told['status'] ?? told['statusCode'] ?? response['statusCode'] ?? res['statusCode']
  // A status of 0, which an `ApiError` has when no reply came, is left out here; such a failure is
  // known by its kind or message. A code that is not text is left out too.
  return {
    message: filledText(told['message']) ?? filledText(told['errMsg']) ?? filledText(error) ?? '请求失败',
    code: typeof code === 'string' ? code : undefined,
    status: typeof status === 'number' && status > 0 ? status : undefined,
    kind: filledText(told['kind']),
    body,
  }
}

export function isSessionError({ status, code, kind = '', message }: ErrorInfo): boolean {
  return (
    status === 401 || code === 'AUTH_REQUIRED' || SESSION_KINDS.includes(kind) || SESSION_WORDS.test(message)
  )
}

export function isPermissionError({ status, kind, message }: ErrorInfo): boolean {
  return status === 403 || kind === 'forbidden' || PERMISSION_WORDS.test(message)
}

/** Whether a write may or may not have reached the cloud. */
export function isNetworkUncertain(info: ErrorInfo): boolean {
  // Ruled out first, because such a refusal is an answer: a 403 whose message mentions `网络` would
  // otherwise match the network words and pass for uncertain.
  if (isSessionError(info) || isPermissionError(info)) return false
  return info.kind === 'network' || info.kind === 'timeout' || NETWORK_WORDS.test(info.message)
}

export const ApiErrorClassifier = { errorInfo, isSessionError, isPermissionError, isNetworkUncertain }
