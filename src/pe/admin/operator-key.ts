import type { KeyStore } from '../../kit/env/env.ts'

export const KEY_STORAGE = 'mingtai.pe-admin-key.v1'

/** The key that the cloud has accepted. It outlives a reload, and never the tab. */
export interface OperatorKey {
  get(): string
  keep(key: string): void
  clear(): void
  /** Grows with every keeping and clearing. */
  epoch(): number
}

export function createOperatorKey(session: KeyStore): OperatorKey {
  let copy = ''
  let epoch = 0
  let storeBehind = false

  function change(key: string, write: () => void): void {
    epoch += 1
    copy = key
    try {
      write()
      storeBehind = false
    } catch {
      storeBehind = true
    }
  }

  return {
    get() {
      try {
        return storeBehind ? copy : (session.get(KEY_STORAGE) ?? '')
      } catch {
        return copy
      }
    },
    keep: (key) => change(key, () => session.set(KEY_STORAGE, key)),
    clear: () => change('', () => session.remove(KEY_STORAGE)),
    epoch: () => epoch,
  }
}
