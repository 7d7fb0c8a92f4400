import type { KeyStore } from '../../../kit/env/env.ts'
import { isMap, parseJson } from '../../../kit/plain-data.ts'

export interface OldDraftCount {
  count: number
  unreadable: number
}

/** The team drafts that earlier phone pages left in this browser. It only reads. */
export function countOldDrafts(local: Pick<KeyStore, 'keys' | 'get'>): OldDraftCount {
  const keys = local
    .keys()
    .filter((key) => key.startsWith('pe-m-form-draft:team:') && !key.includes(':cloud:'))
  return { count: keys.length, unreadable: keys.filter((key) => !isMap(parseJson(local.get(key)))).length }
}
