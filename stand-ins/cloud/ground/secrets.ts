import { createHash, randomBytes, randomInt, scryptSync, timingSafeEqual } from 'node:crypto'

export function newSecret(): string {
  return randomBytes(24).toString('base64url')
}

/** A code for people to type. */
export function newCode(signs: string, length: number): string {
  return Array.from({ length }, () => signs[randomInt(signs.length)]).join('')
}

/** What is kept of a token or ticket: enough to know it again, not enough to use it. */
export function digestOf(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

export function isSameSecret(one: string, other: string): boolean {
  return timingSafeEqual(Buffer.from(digestOf(one)), Buffer.from(digestOf(other)))
}

export interface PasswordHash {
  cost: number
  salt: string
  hash: string
}

export function hashPassword(password: string, cost: number, salt = newSecret()): PasswordHash {
  return { cost, salt, hash: scryptSync(password, salt, 32, { cost }).toString('hex') }
}

export function passwordFits(password: string, { cost, salt, hash }: PasswordHash): boolean {
  return isSameSecret(hashPassword(password, cost, salt).hash, hash)
}
