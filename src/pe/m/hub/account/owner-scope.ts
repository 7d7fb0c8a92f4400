/*
 * Derives from the session's account record the text that separates one owner's stored work from
 * another's. The account gate writes the record through validAccount, and stored reads it back,
 * checks the expiry and reduces it to a scope. Storage keys and form scopes build on required,
 * which also demands a verified account. Outside the app one fixed scope takes the place of all
 * this.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { listOf, parseJson } from '../../../../kit/plain-data.ts'
import { rememberLast } from '../../../../kit/remember-last.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { AccountIdentity, OwnerIds } from '../records.ts'
import type { OwnerScope } from './services.ts'

export const ACCOUNT_SCOPE_KEY = 'pe-m-account-scope.v1'
const ROLE_KEY = 'pe-app-active-role'
export const WEB_SCOPE = 'web-local'

export const OWNER_REFUSAL = '请先确认当前教师账号与学校，本机旧资料已封存待核对'

const ID = /^[A-Za-z0-9_-]{1,128}$/

export type AccountRecord = OwnerIds & Pick<AccountIdentity, 'expiresAt'>

type Deps = Pick<HubServices, 'surroundings' | 'epochs' | 'witnesses' | 'config' | 'connection'>

const readAccount = rememberLast((text) => {
  const record = readRecord(text)
  // The expiry is handed on unjudged, because a remembered result for the same text must not
  // freeze an answer that depends on the clock.
  return record && { scope: scopeText(record), expiresAt: record.expiresAt }
})

/** Says whose work is read and written now. Read afresh on every use: a record that lapses takes effect at once. */
export function createOwnerScope(env: Pick<Env, 'local' | 'session' | 'clock'>, hub: Deps): OwnerScope {
  const stored = () => {
    if (!hub.surroundings.insideApp()) return WEB_SCOPE
    const account = readAccount(env.session.get(ACCOUNT_SCOPE_KEY) ?? '')
    // A record whose expiry equals the current time has already lapsed.
    return account && account.expiresAt > env.clock.now() ? account.scope : ''
  }
  const required = () => {
    const scope = stored()
    if (!scope || !hub.epochs.verified) throw new HubError(OWNER_REFUSAL)
    return scope
  }
  return {
    stored,
    required,
    // Browser keys stay bare. In the app, key "drafts" for account T1 and workspace S1 becomes
    // drafts:["T1","S1"].
    ownedKey: (key) => {
      const scope = required()
      return scope === WEB_SCOPE ? key : `${key}:${scope}`
    },
    restrictedRole: () => {
      try {
        const role = env.local.get(ROLE_KEY)
        return role === 'parent' || role === 'locked'
      } catch {
        return false
      }
    },
    formScope: () => {
      hub.witnesses.requireReady()
      const scope = required()
      if (scope === WEB_SCOPE) return hub.connection.destination()
      // The scope is itself JSON text and is nested here as one string, so ownerOfFormScope can
      // take it out unchanged as the first of two parts.
      return JSON.stringify([scope, hub.config.localOnly ? 'local' : hub.connection.destination()])
    },
  }
}

/** The account that a form scope belongs to. A plain browser's form scope is the destination alone. */
export function ownerOfFormScope(formScope: string): string {
  const parts = listOf(parseJson(formScope))
  return parts.length === 2 ? String(parts[0]) : WEB_SCOPE
}

/** The session's account record; nothing when it is missing or malformed. */
function readRecord(text: string): AccountRecord | undefined {
  try {
    // Negative infinity lets every safe integer pass as an expiry, so a lapsed record still parses
    // here and stored decides about the time.
    return validAccount(JSON.parse(text), Number.NEGATIVE_INFINITY)
  } catch {
    return undefined
  }
}

/**
 * Returns a new object with just these three members; a role or any other member of the input is
 * not carried into storage.
 */
export function validAccount(value: unknown, now: number): AccountRecord | undefined {
  if (typeof value !== 'object' || value === null) return undefined
  const { accountId, workspaceId, expiresAt } = value as Partial<Record<keyof AccountRecord, unknown>>
  const known =
    typeof accountId === 'string' &&
    ID.test(accountId) &&
    typeof workspaceId === 'string' &&
    ID.test(workspaceId) &&
    Number.isSafeInteger(expiresAt) &&
    (expiresAt as number) > now
  return known ? { accountId, workspaceId, expiresAt: expiresAt as number } : undefined
}

export function scopeText({ accountId, workspaceId }: OwnerIds): string {
  // The order is fixed, account before workspace: scopes are compared as text, and ownerIds reads
  // the parts back by position.
  return JSON.stringify([accountId, workspaceId])
}

/** The two ids of an owner scope; nothing for a plain browser's scope. */
export function ownerIds(scope: string): OwnerIds | undefined {
  if (!scope || scope === WEB_SCOPE) return undefined
  const [accountId, workspaceId] = JSON.parse(scope) as [string, string]
  return { accountId, workspaceId }
}
