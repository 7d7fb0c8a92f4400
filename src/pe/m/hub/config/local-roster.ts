import type { Env } from '../../../../kit/env/env.ts'
import { isMap } from '../../../../kit/plain-data.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { LocalRosterEntry } from '../records.ts'

export const LOCAL_ROSTER_KEY = 'pe-m-local-roster.v1'
const DAMAGED_KEY = 'pe-m-damaged-roster.v1'

type Deps = Pick<HubServices, 'scope'>

/** The phone's own roster of the current teacher; empty for parents and before the account is verified. */
export function readLocalRoster(env: Pick<Env, 'local'>, hub: Deps): LocalRosterEntry[] {
  if (hub.scope.restrictedRole()) return []
  try {
    return rosterIn(env.local.get(hub.scope.ownedKey(LOCAL_ROSTER_KEY))).rows
  } catch {
    return []
  }
}

/** Keeps the roster and reads it back; a failure reaches the page, which must not call it saved. */
export function saveLocalRoster(env: Pick<Env, 'local'>, hub: Deps, rows: readonly LocalRosterEntry[]): void {
  if (hub.scope.restrictedRole()) throw new HubError('请先切换到教师身份')
  const key = hub.scope.ownedKey(LOCAL_ROSTER_KEY)
  const earlier = env.local.get(key)
  if (earlier && !rosterIn(earlier).whole) putAside(env, hub, earlier)
  keep(env, key, JSON.stringify(rows))
}

/** `whole` is false when the text holds something that cannot be read as rows. */
function rosterIn(text: string | null): { rows: LocalRosterEntry[]; whole: boolean } {
  try {
    const list = JSON.parse(text ?? '[]') as LocalRosterEntry[]
    const rows = list.filter((row) => isMap(row))
    return { rows, whole: rows.length === list.length }
  } catch {
    return { rows: [], whole: false }
  }
}

/** Recorded results hang on the uids in a damaged text, so it is never overwritten, nor is an earlier one. */
function putAside(env: Pick<Env, 'local'>, hub: Deps, text: string): void {
  const keyAt = (place: number) => hub.scope.ownedKey(`${DAMAGED_KEY}.${place}`)
  let place = 1
  while ((env.local.get(keyAt(place)) ?? text) !== text) place++
  keep(env, keyAt(place), text)
}

function keep({ local }: Pick<Env, 'local'>, key: string, text: string): void {
  local.withRoom(() => local.set(key, text))
  if (local.get(key) !== text) throw new HubError('名单未能写入本机，请检查本机存储空间')
}
