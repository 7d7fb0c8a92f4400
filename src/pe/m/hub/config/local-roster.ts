import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { LocalRosterEntry } from '../records.ts'

export const LOCAL_ROSTER_KEY = 'pe-m-local-roster.v1'

type Deps = Pick<HubServices, 'scope'>

/** The phone's own roster of the current teacher; empty for parents and before the account is verified. */
export function readLocalRoster(env: Pick<Env, 'local'>, hub: Deps): LocalRosterEntry[] {
  if (hub.scope.restrictedRole()) return []
  try {
    const rows: unknown = JSON.parse(env.local.get(hub.scope.ownedKey(LOCAL_ROSTER_KEY)) ?? '[]')
    return Array.isArray(rows) ? rows : []
  } catch {
    return []
  }
}

/** Keeps the roster; a failure reaches the page, which must not call it saved. */
export function saveLocalRoster(env: Pick<Env, 'local'>, hub: Deps, rows: readonly LocalRosterEntry[]): void {
  if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份')
  env.local.set(hub.scope.ownedKey(LOCAL_ROSTER_KEY), JSON.stringify(rows))
}
