import { hasExactly } from '../../../../../kit/plain-data.ts'

export interface TeacherAccount {
  readonly accountId: string
  readonly workspaceId: string
  readonly role: 'teacher'
  readonly expiresAt: number
}

/** The teacher whose data may be analysed, as the app tells it. */
export interface IdentitySnapshot {
  readonly phase: 'offline'
  readonly account: TeacherAccount
  readonly revision: number
}

export const MALFORMED_REPLY = '身份响应格式错误'

/** The identity in a reply to `analysisScope`; null when nobody is signed in. Throws the first fault. */
export function readIdentity(reply: unknown, now: number): IdentitySnapshot | null {
  if (!hasExactly(reply, ['id', 'ok', 'snapshot']) || reply.ok !== true) throw new Error(MALFORMED_REPLY)
  if (!hasExactly(reply.snapshot, ['phase', 'account', 'revision'])) throw new Error(MALFORMED_REPLY)
  const { phase, account, revision } = reply.snapshot
  if (phase !== 'offline' && phase !== 'signedOut') throw new Error('身份状态无效')
  if (!isWhole(revision) || revision < 0) throw new Error('身份版本无效')
  if (account === null) return null
  if (phase === 'signedOut') throw new Error('退出状态包含账号')
  return Object.freeze({ phase, account: readAccount(account, now), revision })
}

/** Equal for the same identity. A new revision or expiry alone makes another one. */
export function signatureOf(identity: IdentitySnapshot | null): string {
  if (!identity) return ''
  const { accountId, workspaceId, expiresAt } = identity.account
  return JSON.stringify([accountId, workspaceId, expiresAt, identity.revision])
}

function readAccount(account: unknown, now: number): TeacherAccount {
  if (!hasExactly(account, ['accountId', 'workspaceId', 'role', 'expiresAt']))
    throw new Error('教师身份格式错误')
  const { accountId, workspaceId, role, expiresAt } = account
  if (!isId(accountId) || !isId(workspaceId)) throw new Error('教师身份标识无效')
  if (role !== 'teacher') throw new Error('仅支持教师身份')
  if (!isWhole(expiresAt) || expiresAt <= now) throw new Error('教师身份已过期')
  return Object.freeze({ accountId, workspaceId, role, expiresAt })
}

const isId = (value: unknown): value is string => typeof value === 'string' && /^[\w-]{1,128}$/.test(value)

const isWhole = (value: unknown): value is number => Number.isSafeInteger(value)
