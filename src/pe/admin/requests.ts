/*
 * Carries one admin request from the permission check to a typed result. `request` asks the gate,
 * picks the key, sends, and lets `resultOf` sort the reply into success or a coded failure. Both
 * waits are followed by a check that the request still counts, because the key may have been
 * changed or cleared meanwhile. Failures are returned as records, so callers branch on `ok` and
 * `code` rather than catch.
 */
import { CLOUD_API } from '../../kit/cloud-api.ts'
import type { Env } from '../../kit/env/env.ts'
import { type Fields, fieldsOf, textOf } from '../../kit/plain-data.ts'
import type { OperatorKey } from './operator-key.ts'

export const ADMIN_NOT_READY_MSG = '管理端尚未配置，请先在服务器设置 PE_ADMIN_KEY 环境变量'
export const NETWORK_MSG = '连不上服务器，请检查网络后重试'
export const WRONG_KEY_MSG = '管理员密钥不正确，请重新输入'

export interface AdminFailure {
  ok: false
  code: string
  /** For the operator; none where the answer is to be dropped. */
  message?: string
  status?: number
  data?: Fields
  /** With `unauthorized`: which keeping of the key was refused. */
  sessionEpoch?: number
}

export type AdminResult<Data = Fields> = { ok: true; status: number; data: Data } | AdminFailure

export interface AdminWorld extends Pick<Env, 'clock' | 'session'> {
  /** Missing where nothing can be requested. */
  fetch: Env['fetch'] | undefined
  /** Missing outside a page. */
  gate: { allowed(): Promise<unknown> | undefined; lock(): void } | undefined
}

export interface AdminRequest {
  method: 'GET' | 'PUT' | 'POST'
  path: string
  body?: object
  /** A key on trial, and whether its trial still counts. Without it the kept key is sent. */
  trial?: { key: string; current(): boolean }
}

const WAIT_MS = 20_000

export const stale = (): AdminFailure => ({ ok: false, code: 'stale_session' })

export const failure = (code: string, message: string): AdminFailure => ({ ok: false, code, message })

/** Asks the host for the operator's right, then the cloud. Never rejects. */
export async function request(world: AdminWorld, key: OperatorKey, wish: AdminRequest): Promise<AdminResult> {
  // Taken before the first await, so it names the keeping of the key that this request began with.
  const epoch = key.epoch()
  // A trial brings its own test; other requests go stale as soon as the key is kept anew or
  // cleared.
  const current = wish.trial?.current ?? (() => key.epoch() === epoch)
  const allowed = await isAllowed(world)
  // Must come before the refusal below, or an outdated request could clear a newer key and lock
  // the page.
  if (!current()) return stale()
  if (!allowed) {
    key.clear()
    world.gate?.lock()
    return failure('owner_required', '当前账号没有管理员访问权限')
  }
  const secret = wish.trial?.key ?? key.get()
  if (!secret) return failure('no_key', '请先输入管理员密钥')
  const reply = await send(world, secret, wish)
  if (!current()) return stale()
  return reply ? resultOf(reply.status, reply.data, epoch) : failure('network', NETWORK_MSG)
}

async function isAllowed({ gate }: AdminWorld): Promise<boolean> {
  try {
    // Without a gate the request may go on. With one, nothing but true will do: undefined, as when
    // the host is not there yet, counts as a refusal.
    return !gate || (await gate.allowed()) === true
  } catch {
    return false
  }
}

/** Nothing when no reply came. */
async function send({ fetch, clock }: AdminWorld, secret: string, { method, path, body }: AdminRequest) {
  if (!fetch) return undefined
  const sending = new AbortController()
  // The timer runs until the body has been read, not just until the headers arrive, since it is
  // stopped in `finally`.
  const stopTimer = clock.after(WAIT_MS, () => sending.abort())
  try {
    const response = await fetch(CLOUD_API + path, {
      method,
      headers: { 'x-admin-key': secret, ...(body && { 'Content-Type': 'application/json' }) },
      signal: sending.signal,
      ...(body && { body: JSON.stringify(body) }),
    })
    // A body that is no JSON does not fail the request; the status then decides alone.
    const data = fieldsOf(await response.json().catch(() => undefined))
    // An abort while the body is read ends in the catch above and would look like an empty reply,
    // so it is told apart here and reported as a network failure.
    return sending.signal.aborted ? undefined : { status: response.status, data }
  } catch {
    return undefined
  } finally {
    stopTimer()
  }
}

function resultOf(status: number, data: Fields, sessionEpoch: number): AdminResult {
  if (status >= 200 && status < 300) return { ok: true, status, data }
  const refused = (code: string, message: string) => ({ ...failure(code, message), status, data })
  const code = textOf(data['code'])
  const message = textOf(data['message'])
  // Tested before the other refusals, and reported as 503 even if the reply was, say, a 500 with
  // this code.
  if (status === 503 || code === 'not_configured') {
    return { ...refused('not_configured', ADMIN_NOT_READY_MSG), status: 503 }
  }
  if (status === 401 || data['error'] === 'unauthorized') {
    // The epoch lets `invalidateIfCurrent` see whether the refused key is still the kept one.
    return { ...refused('unauthorized', WRONG_KEY_MSG), sessionEpoch }
  }
  if (status === 404) return refused('not_found', message || '接口不存在（可能尚未部署）')
  return refused(code || 'server_error', message || '服务器开小差了，请稍后再试')
}
