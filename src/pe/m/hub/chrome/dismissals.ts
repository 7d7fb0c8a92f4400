import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'

const KEY = 'pe-m-failed-notice-dismissed'
const MOST = 200

/** The refused records of which the teacher has said that he knows. */
export interface Dismissals {
  has(qid: string): boolean
  add(qid: string): void
}

export function createDismissals(env: Pick<Env, 'local'>, hub: Pick<HubServices, 'scope'>): Dismissals {
  const read = (): Record<string, unknown> => {
    try {
      const value: unknown = JSON.parse(env.local.get(KEY) ?? '{}')
      return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
    } catch {
      return {}
    }
  }
  const listOf = (all: Record<string, unknown>, scope: string): unknown[] => {
    const list = all[scope]
    return Array.isArray(list) ? list : []
  }
  return {
    has: (qid) => listOf(read(), hub.scope.stored()).includes(qid),
    add(qid) {
      const all = read()
      const scope = hub.scope.stored()
      const others = listOf(all, scope).filter((one) => one !== qid)
      try {
        env.local.set(KEY, JSON.stringify({ ...all, [scope]: [...others, qid].slice(-MOST) }))
      } catch {
        // The notice comes again, which does no harm.
      }
    },
  }
}
