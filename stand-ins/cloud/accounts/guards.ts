import { Refusal } from '../../common/refusal.ts'
import type { Admitted, ApiRequest, Guard, World } from '../ground/route.ts'
import { type SchoolDb, schoolDb } from '../ground/school-rows.ts'
import { requireSession, type Session } from './sessions.ts'
import { type Account, isAdministrator, type Membership, type Role, requireMembership } from './tables.ts'

export interface SignedIn extends Admitted {
  account: Account
  session: Session
}

export interface AtSchool extends SignedIn {
  schoolId: string
  membership: Membership
  /** The tables of this school alone. */
  school: SchoolDb
}

/** A teacher or a parent, in matters of their own account. */
export const signedIn: Guard<SignedIn> = (request, world) => requireSession(world, tokenOf(request))

/** Any teacher of the school, for what is their own: a viewer too may write here. */
export const anyTeacher: Guard<AtSchool> = (request, world) => atSchool('teacher', request, world)

/** A teacher of the school, for the school's data: a viewer only reads. */
export const teacher: Guard<AtSchool> = (request, world) => {
  const caller = anyTeacher(request, world)
  if (caller.membership.role === 'viewer' && request.method !== 'GET') {
    throw new Refusal(403, 'READ_ONLY', '只读助教无权修改')
  }
  return caller
}

/** The school's owner, or one whom they have made its administrator. */
export const administrator: Guard<AtSchool> = (request, world) => {
  const caller = teacher(request, world)
  if (!isAdministrator(caller.membership)) throw new Refusal(403, 'FORBIDDEN', '只有总教练或主教练可以修改')
  return caller
}

export const parent: Guard<AtSchool> = (request, world) => atSchool('parent', request, world)

export function tokenOf({ header }: Pick<ApiRequest, 'header'>): string {
  return /^Bearer (.+)$/.exec(header('authorization'))?.[1] ?? header('x-parent-token')
}

function atSchool(role: Role, request: ApiRequest, world: World): AtSchool {
  const { account, session } = signedIn(request, world)
  if (account.role !== role) throw new Refusal(403, 'FORBIDDEN', '当前账号无权使用这项功能')
  const schoolId = request.header('x-school-id') || session.schoolId
  return {
    account,
    session,
    schoolId,
    membership: requireMembership(world.db, account.id, schoolId),
    school: schoolDb(world.db, schoolId),
    operationScope: `${account.id} ${schoolId}`,
  }
}
