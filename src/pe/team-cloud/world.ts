import type { Env, KeyStore } from '../../kit/env/env.ts'

/** What the client needs of the page around it. */
export interface CloudWorld extends Pick<Env, 'app' | 'bridge' | 'clock' | 'random' | 'local' | 'session'> {
  /** Missing where the page cannot make requests. */
  fetch: Env['fetch'] | undefined
}

/** What is stored under the key, parsed; nothing when it cannot be read. */
export function readStored(store: KeyStore, key: string): unknown {
  try {
    return JSON.parse(store.get(key) ?? '')
  } catch {
    return undefined
  }
}

/** For copies that only spare a request: a full storage does without them. */
export function keepCopy(store: KeyStore, key: string, value: object): void {
  try {
    store.set(key, JSON.stringify(value))
  } catch {
    // The next page asks the cloud again.
  }
}
