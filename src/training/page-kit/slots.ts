import { type ReadonlySignal, signal } from '@preact/signals'
import type { Current } from '../identity/people.ts'

export interface Loaded<T> {
  /** The last that was read. It stays during a new read, and when that fails. */
  value: T | undefined
  error: Error | undefined
  loading: boolean
}

export interface LoadSlot<T> {
  readonly state: ReadonlySignal<Loaded<T>>
  /** Overtakes a read under way. `read` is handed the test of whether its result is still wanted. Never fails. */
  load(read: (current: Current) => Promise<T>): Promise<void>
}

export type Outcome<T> = { ok: true; value: T } | { ok: false; error: Error }

export interface WriteSlot {
  readonly busy: ReadonlySignal<boolean>
  /** Nothing when another write was running, or when the outcome is no longer this page's. Never fails. */
  run<T>(work: (current: Current) => Promise<T>): Promise<Outcome<T> | undefined>
}

/** Only the newest read applies, and only while `holds`. */
export function createLoadSlot<T>(holds: Current): LoadSlot<T> {
  const state = signal<Loaded<T>>({ value: undefined, error: undefined, loading: true })
  let newest = 0
  return {
    state,
    async load(read) {
      if (!holds()) return
      const own = ++newest
      const current = () => own === newest && holds()
      state.value = { value: state.peek().value, error: undefined, loading: true }
      const outcome = await outcomeOf(() => read(current))
      if (!current()) return
      state.value = outcome.ok
        ? { value: outcome.value, error: undefined, loading: false }
        : { value: state.peek().value, error: outcome.error, loading: false }
    },
  }
}

/** One write at a time, and only while `holds`. */
export function createWriteSlot(holds: Current): WriteSlot {
  const busy = signal(false)
  return {
    busy,
    async run(work) {
      if (busy.peek() || !holds()) return undefined
      busy.value = true
      const outcome = await outcomeOf(() => work(holds))
      busy.value = false
      return holds() ? outcome : undefined
    },
  }
}

async function outcomeOf<T>(work: () => Promise<T>): Promise<Outcome<T>> {
  try {
    return { ok: true, value: await work() }
  } catch (error) {
    return { ok: false, error: error instanceof Error ? error : new Error('请求失败', { cause: error }) }
  }
}
