import type { Env } from '../../../../kit/env/env.ts'
import { rememberLast } from '../../../../kit/remember-last.ts'
import type { HubServices } from '../hub-services.ts'

/** Records of which the teacher has said that he knows how they stand. */
export interface Dismissals {
  known(): ReadonlySet<string>
  add(qids: readonly string[]): void
}

/** `key`: where they are noted, by owner; `worthKeeping`: which of the noted ones still matter. */
export function createDismissals(
  env: Pick<Env, 'local'>,
  hub: Pick<HubServices, 'scope'>,
  key: string,
  worthKeeping: (qids: string[]) => string[],
): Dismissals {
  const readAll = rememberLast((text): Record<string, unknown> => {
    try {
      const value: unknown = JSON.parse(text)
      return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {}
    } catch {
      return {}
    }
  })
  const all = () => readAll(env.local.get(key) ?? '{}')
  const known = () => {
    const list = all()[hub.scope.stored()]
    return new Set(Array.isArray(list) ? list.map(String) : [])
  }
  return {
    known,
    add(qids) {
      const others = [...known()].filter((one) => !qids.includes(one))
      const list = worthKeeping([...others, ...qids])
      try {
        env.local.set(key, JSON.stringify({ ...all(), [hub.scope.stored()]: list }))
      } catch {
        // The notice comes again, which does no harm.
      }
    },
  }
}
