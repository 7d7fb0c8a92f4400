/*
 * Links an app with an account and exchanges a ticket or verifier for a teacher's session. Every
 * call goes through `post`, which reports status and body without judging them. The link steps
 * then fail with a plain `Error` that carries `code` and `status`, while the ticket exchange
 * builds an `ApiError` with a kind and a retry hint.
 */
import { fieldsOf, parseJson } from '../../../kit/plain-data.ts'
import type { AppRole, TeacherExchange } from '../../identity/people.ts'
import type { TrainingEnv } from '../../training-env.ts'
import type { ApiEnvelope } from '../envelope.ts'
import { type ApiError, filledText, isApiError, kindOfStatus, makeApiError } from '../errors.ts'
import { JSON_HEADERS, sendRequest } from '../transport.ts'

/** These calls bring an identity about, so they go past the client and carry none of its headers. */
export function createAppLinkApi(env: TrainingEnv) {
  async function post<Data>(path: string, fields: object, headers: Record<string, string> = {}) {
    const { ok, status, text } = await sendRequest(env, {
      method: 'POST',
      address: `${env.API_BASE}/api${path}`,
      headers: { ...JSON_HEADERS, ...headers },
      body: JSON.stringify(fields),
    })
    const body: Partial<ApiEnvelope<Data>> = fieldsOf(parseJson(text))
    // The body's own `success` overrides the false before it, so a reply that says nothing counts
    // as unsuccessful.
    return { ok, status, body: { success: false, ...body } }
  }

  async function ask<Data>(
    step: string,
    fields: object,
    headers?: Record<string, string>,
  ): Promise<ApiEnvelope<Data>> {
    const { ok, status, body } = await post<Data>(`/app-link/${step}`, fields, headers)
    // A 2xx reply is passed on even when its `success` is false, so callers must look at that
    // field.
    if (ok) return body
    throw Object.assign(new Error(filledText(body.message) ?? '关联请求失败'), { code: body.code, status })
  }

  return {
    start: (role: AppRole) => ask<{ verifier: string; code: string }>('start', { role }),
    /** `approved`, `expired` or `consumed`; anything else is still waiting. */
    status: (verifier: string) => ask<{ status: string }>('status', { verifier }),
    exchange: (verifier: string) => ask<TeacherExchange>('exchange', { verifier }),
    // The typed code is normalised first: ` ab12 ` is sent as `AB12`.
    approve: (code: string, role: AppRole, schoolId: string, token: string) =>
      ask(
        'approve',
        { code: code.trim().toUpperCase(), role, confirm: true },
        { ...tokenHeader(role, token), 'X-School-Id': schoolId },
      ),
    logout: (role: AppRole, token: string) => ask('logout', {}, tokenHeader(role, token)),
    /** A session for the host's one-use ticket. */
    async nativeH5Exchange(ticket: string): Promise<ApiEnvelope<TeacherExchange>> {
      const { status, body } = await post<TeacherExchange>('/app-account/h5-exchange', { ticket }).catch(
        (error) => {
          // Only a timeout gets the new wording; other failures pass unchanged.
          if (!isApiError(error) || error.kind !== 'timeout') throw error
          throw makeApiError('timeout', '网络较慢，账号连接超时，请稍后重试', { errMsg: error.errMsg })
        },
      )
      // Stricter than `ask`: even a 201 or a 200 without `success: true` is refused.
      if (status !== 200 || body.success !== true) throw refusedExchange(status, body.code)
      return body
    },
  }
}

function tokenHeader(role: AppRole, token: string): Record<string, string> {
  return role === 'teacher' ? { Authorization: `Bearer ${token}` } : { 'X-Parent-Token': token }
}

/**
 * Statuses outside the named ones become `unknown`, yet the retry hint is decided separately: a
 * 408 is `unknown` and retryable, a 403 has its own kind and is not. An unsuccessful 200 is
 * `unknown` and not retryable. An empty code is replaced as well as a missing one.
 */
function refusedExchange(status: number, code: string | undefined): ApiError {
  const named = [401, 403, 429].includes(status) || status >= 500
  return makeApiError(named ? kindOfStatus(status) : 'unknown', '账号连接已失效，请重试', {
    status,
    code: code || 'EXCHANGE_FAILED',
    retryable: status === 408 || status === 429 || status >= 500,
  })
}
