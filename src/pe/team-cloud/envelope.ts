import { type Fields, fieldsOf } from '../../kit/plain-data.ts'

/** The body of every reply of the cloud. Some operations add members beside `data`. */
export interface ApiEnvelope {
  success?: unknown
  data?: unknown
  message?: string
  code?: string
  /** Where some refusals have their code. */
  error?: string
  [member: string]: unknown
}

/** What an operation rejects with when it knows why. A failure of the network has no `code`. */
export interface CloudFailure {
  code: string
  message: string
  data?: unknown
}

export function failure(code: string, message: string): CloudFailure {
  return { code, message }
}

/** The cloud's own code and words where it gave some, else these. */
export function failureOf(body: ApiEnvelope, code: string, message: string): CloudFailure {
  return failure(body.code || code, body.message || message)
}

/** The body of a success; any other is thrown as a `CloudFailure`. */
export function demandOk(body: ApiEnvelope): ApiEnvelope {
  if (body.success) return body
  throw { ...failureOf(body, body.error || 'SUBMIT_FAILED', '云端提交失败'), data: body.data }
}

/** The members of a success's `data`; none for a failure. */
export function dataOf(body: ApiEnvelope): Fields {
  return fieldsOf(body.success ? body.data : undefined)
}

/** No rows for what is not a list. */
export function rowsOf<Row = Fields>(value: unknown): Row[] {
  return Array.isArray(value) ? value.map((row) => fieldsOf(row) as Row) : []
}
