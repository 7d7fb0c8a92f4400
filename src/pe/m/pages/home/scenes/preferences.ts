import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'

const USE_KEY = 'pe-m-use'
const HIDDEN_KEY = 'pe-m-hidden'

/** Which entries the teacher wants to see, and how often each was opened. Kept for the phone, not for an account. */
export interface ScenePreferences {
  hidden: ReadonlySignal<readonly string[]>
  toggle(id: string): void
  countUse(id: string): void
  usesOf(id: string): number
}

export function createScenePreferences({ local }: Pick<Env, 'local'>): ScenePreferences {
  const uses = new Map(Object.entries(Object(read(USE_KEY))).map(([id, count]) => [id, Number(count) || 0]))
  const kept = read(HIDDEN_KEY)
  const hidden = signal<readonly string[]>(Array.isArray(kept) ? kept.map(String) : [])

  function read(key: string): unknown {
    try {
      return JSON.parse(local.get(key) ?? 'null')
    } catch {
      return null
    }
  }

  function write(key: string, value: unknown): void {
    try {
      local.set(key, JSON.stringify(value))
    } catch {
      // It holds until the page is left.
    }
  }

  return {
    hidden,
    toggle(id) {
      const before = hidden.peek()
      hidden.value = before.includes(id) ? before.filter((other) => other !== id) : [...before, id]
      write(HIDDEN_KEY, hidden.peek())
    },
    countUse(id) {
      uses.set(id, (uses.get(id) ?? 0) + 1)
      write(USE_KEY, Object.fromEntries(uses))
    },
    usesOf: (id) => uses.get(id) ?? 0,
  }
}
