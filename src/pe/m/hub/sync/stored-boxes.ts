import type { KeyStore } from '../../../../kit/env/env.ts'

export const BOXES_KEY = 'pe-m-sync-relay.v1'

/**
 * Gives up what the phone carries between the computers, and tells whether that was anything: they hand it out
 * again, and it must not keep a record from being saved.
 */
export function dropStoredBoxes(local: Pick<KeyStore, 'get' | 'remove'>): boolean {
  if (local.get(BOXES_KEY) === null) return false
  local.remove(BOXES_KEY)
  return true
}
