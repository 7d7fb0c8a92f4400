import type { Env } from '../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../kit/plain-data.ts'
import { createSessions } from '../../../team-cloud/sessions.ts'
import { readStored } from '../../../team-cloud/world.ts'
import { ACCOUNT_SCOPE_KEY } from '../../hub/account/owner-scope.ts'
import type { OwnerIds } from '../../hub/records.ts'

/** What the phone remembers of an account at a school, to show it: where, and under which member. */
const FACTS = {
  displayName: { key: 'pe-m-display-name', member: 'name' },
  schoolName: { key: 'pe-m-school-name', member: 'name' },
  phoneMask: { key: 'pe-m-phone-mask', member: 'mask' },
}

type Fact = keyof typeof FACTS

export function isSameOwner(one: OwnerIds | null | undefined, other: unknown): boolean {
  const { accountId, workspaceId } = fieldsOf(other)
  return !!one && one.accountId === accountId && one.workspaceId === workspaceId
}

/** Empty unless it was kept for this account and school. */
export function keptFact({ local }: Pick<Env, 'local'>, fact: Fact, owner: OwnerIds): string {
  const { key, member } = FACTS[fact]
  const record = fieldsOf(readStored(local, key))
  const text = record[member]
  return isSameOwner(owner, record) && typeof text === 'string' ? text : ''
}

/** False when the phone refuses to keep it. */
export function keepFact({ local }: Pick<Env, 'local'>, fact: Fact, owner: OwnerIds, text: string): boolean {
  const { key, member } = FACTS[fact]
  const { accountId, workspaceId } = owner
  try {
    local.set(key, JSON.stringify({ accountId, workspaceId, [member]: text }))
    return true
  } catch {
    return false
  }
}

/** Other pages would take a tab's verified account for the present one without asking. */
export function dropScopeUnless({ session }: Pick<Env, 'session'>, owner: OwnerIds | null): void {
  if (!isSameOwner(owner, readStored(session, ACCOUNT_SCOPE_KEY))) session.remove(ACCOUNT_SCOPE_KEY)
}

/** With a session left behind, the next teacher on this phone would read and write the last one's teams. */
export function dropCloudSessionUnless(
  env: Pick<Env, 'clock' | 'local' | 'session'>,
  owner: OwnerIds | null,
): void {
  const sessions = createSessions(env)
  const held = sessions.get()
  if (held && !isSameOwner(owner, { accountId: held.accountId, workspaceId: held.schoolId })) sessions.clear()
}
