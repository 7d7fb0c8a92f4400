import type { AccountIdentity } from '../../../src/kit/account/snapshot.ts'
import { Refusal } from '../../common/refusal.ts'
import type { PasswordHash } from '../ground/secrets.ts'
import { type Db, table } from '../ground/store.ts'

export type Role = AccountIdentity['role']

export interface Account {
  id: string
  role: Role
  name: string
  /** An account from before the passwords has neither, and a closed one no more. */
  phone: string | null
  password: PasswordHash | null
  closed: boolean
  avatarUrl?: string
}

/** A viewer is a teacher who may only read. */
export type SchoolRole = 'owner' | 'admin' | 'teacher' | 'viewer' | 'parent'

export interface Membership {
  id: string
  schoolId: string
  accountId: string
  role: SchoolRole
}

export const accounts = table<Account>('account')
export const schools = table<{ id: string; name: string }>('school')
export const memberships = table<Membership>('membership')
/** The id is the code. A parent's is the one that a teacher shares for a child. */
export const invites = table<{ id: string; schoolId: string; role: Role }>('invite')

export function accountByPhone(db: Db, role: Role, phone: string): Account | undefined {
  return db(accounts).find((account) => account.role === role && account.phone === phone)
}

export function membershipOf(db: Db, accountId: string, schoolId: string): Membership | undefined {
  return db(memberships).find((row) => row.accountId === accountId && row.schoolId === schoolId)
}

export function requireMembership(db: Db, accountId: string, schoolId: string): Membership {
  const membership = membershipOf(db, accountId, schoolId)
  if (!membership) throw new Refusal(403, 'SCHOOL_FORBIDDEN', '当前账号无权进入这所学校')
  return membership
}

export function isAdministrator({ role }: Membership): boolean {
  return role === 'owner' || role === 'admin'
}

/** What others may know of an account. */
export function profileOf({ id, name, avatarUrl }: Account): object {
  return { id, name, avatarUrl: avatarUrl ?? null }
}
