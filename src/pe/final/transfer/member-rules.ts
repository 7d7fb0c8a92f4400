import { type Fields, isMap } from '../../../kit/plain-data.ts'

/** The teacher and the school that a transfer belongs to. */
export interface TransferOwner {
  accountId: string
  workspaceId: string
}

const CONTROL_SIGN = /[^\x20-\x7e\x80-\uffff]/
const OWNER_ID = /^[\w-]{1,128}$/

/** A record without members beyond the allowed ones. The label is what the teacher's message calls it. */
export function readRecord(value: unknown, label: string, allowed: readonly string[]): Fields {
  if (!isMap(value)) throw new Error(`${label}结构无效`)
  const unknown = Object.keys(value).find((name) => !allowed.includes(name))
  if (unknown !== undefined) throw new Error(`${label}含未知字段：${unknown}`)
  return value
}

/** A text that may be missing, and is then empty. */
export function optionalText(value: unknown, label: string, longest: number): string {
  const text = value ?? ''
  if (typeof text !== 'string' || text.length > longest || CONTROL_SIGN.test(text))
    throw new Error(`${label}无效`)
  return text
}

export function requiredText(value: unknown, label: string, longest: number): string {
  const text = optionalText(value, label, longest)
  if (!text.trim()) throw new Error(`${label}无效`)
  return text
}

/** A number from 0 up to the most; a text of digits is none. */
export function numberUpTo(value: unknown, label: string, most: number): number {
  if (typeof value !== 'number' || !(value >= 0 && value <= most)) throw new Error(`${label}无效`)
  return value
}

export function positiveUpTo(value: unknown, label: string, most: number): number {
  if (value === 0) throw new Error(`${label}无效`)
  return numberUpTo(value, label, most)
}

export function isAbsent(value: unknown): value is null | undefined {
  return value === undefined || value === null
}

export function isTextLike(value: unknown, pattern: RegExp): value is string {
  return typeof value === 'string' && pattern.test(value)
}

export function readOwner(value: unknown): TransferOwner {
  const { accountId, workspaceId } = readRecord(value, '归属', ['accountId', 'workspaceId'])
  if (!isTextLike(accountId, OWNER_ID) || !isTextLike(workspaceId, OWNER_ID))
    throw new Error('账号或学校身份无效')
  return { accountId, workspaceId }
}

export function isSameOwner(one: TransferOwner, other: TransferOwner): boolean {
  return one.accountId === other.accountId && one.workspaceId === other.workspaceId
}
