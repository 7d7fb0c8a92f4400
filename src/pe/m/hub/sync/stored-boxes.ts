import type { KeyStore } from '../../../../kit/env/env.ts'
import type { QueueItem } from '../records.ts'

export const BOXES_KEY = 'pe-m-sync-relay.v1'
/** The record that takes a box to a computer. */
export const BOX_TYPE = 'syncsnap'

/** The boxes that the phone carries between computers are no records of the teacher's. */
export const isTeachersOwn = ({ type }: Pick<QueueItem, 'type'>): boolean => type !== BOX_TYPE

/**
 * Gives up what the phone carries between the computers, and tells whether that was anything: they hand it out
 * again, and it must not keep a record from being saved.
 */
export function dropStoredBoxes(local: Pick<KeyStore, 'get' | 'remove'>): boolean {
  if (local.get(BOXES_KEY) === null) return false
  local.remove(BOXES_KEY)
  return true
}
