import { fieldsOf } from '../../kit/plain-data.ts'

const DEFAULT_CODES = {
  session_expired: 'SESSION_EXPIRED',
  forbidden: 'FORBIDDEN',
  not_found: 'NOT_FOUND',
  gone: 'GONE',
  conflict: 'CONFLICT',
  bad_request: 'BAD_REQUEST',
  rate_limited: 'RATE_LIMITED',
  server: 'SERVER_ERROR',
  network: 'NETWORK_ERROR',
  timeout: 'TIMEOUT',
  context_changed: 'CONTEXT_CHANGED',
  offline_session: 'OFFLINE_SESSION',
  unknown: 'UNKNOWN',
}

export type ApiErrorKind = keyof typeof DEFAULT_CODES

/** The one way in which a call to the cloud fails. `message` is for the teacher. */
export interface ApiError extends Error {
  isApiError: true
  kind: ApiErrorKind
  /** 0 when no reply came. */
  status: number
  code: string
  /** Whether the same call may simply be repeated. */
  retryable: boolean
  /** The reply's body. */
  data?: unknown
  /** The platform's own words. */
  errMsg?: string
}

interface ErrorDetails {
  status?: number
  code?: unknown
  retryable?: boolean
  data?: unknown
  errMsg?: unknown
}

const PASSING_KINDS: readonly ApiErrorKind[] = ['rate_limited', 'network', 'timeout']
const PASSING_STATUSES = [408, 429, 502, 503, 504]

const KIND_OF_STATUS: Readonly<Record<number, ApiErrorKind>> = {
  400: 'bad_request',
  401: 'session_expired',
  403: 'forbidden',
  404: 'not_found',
  408: 'timeout',
  409: 'conflict',
  410: 'gone',
  422: 'bad_request',
  429: 'rate_limited',
}

export function makeApiError(kind: ApiErrorKind, message: string, details: ErrorDetails = {}): ApiError {
  const { status = 0, code, retryable = PASSING_KINDS.includes(kind), data, errMsg } = details
  const error: ApiError = Object.assign(new Error(message), {
    name: 'ApiError',
    isApiError: true as const,
    kind,
    status,
    code: filledText(code) ?? DEFAULT_CODES[kind],
    retryable,
  })
  const platformText = filledText(errMsg)
  if (platformText) error.errMsg = platformText
  if (data !== undefined) error.data = data
  return error
}

export function isApiError(error: unknown): error is ApiError {
  const { isApiError: marked, kind } = fieldsOf(error)
  return marked === true && typeof kind === 'string'
}

/** The cloud has not answered at all; it may have heard the call. */
export const isUnanswered = (error: unknown): boolean =>
  isApiError(error) && error.status === 0 && error.retryable

export function kindOfStatus(status: number): ApiErrorKind {
  return KIND_OF_STATUS[status] ?? (status >= 500 ? 'server' : 'unknown')
}

/** The error for a reply outside 2xx. */
export function refusalError(status: number, body: unknown): ApiError {
  const { message, code } = fieldsOf(body)
  return makeApiError(kindOfStatus(status), filledText(message) ?? `请求失败 (${status})`, {
    status,
    code,
    retryable: PASSING_STATUSES.includes(status),
    data: body,
  })
}

/** Any failure as an `ApiError`; one that is such already stays as it is. */
export function asApiError(error: unknown, kind: ApiErrorKind, fallback: string): ApiError {
  if (isApiError(error)) return error
  const { message, errMsg } = fieldsOf(error)
  return makeApiError(kind, filledText(message) ?? filledText(errMsg) ?? fallback, { errMsg })
}

/** The value where it is a text with something in it. */
export function filledText(value: unknown): string | undefined {
  return typeof value === 'string' && value !== '' ? value : undefined
}
