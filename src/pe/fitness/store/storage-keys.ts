import type { KeyStore } from '../../../kit/env/env.ts'

export const INDEX_KEY = 'mingtai.pe-fitness.v1'
export const ARCHIVE_INDEX_KEY = 'mingtai.pe-fitness.archive.v1'

/** Stores a text, or removes the key for null, and reads it back. */
export function writeStrict(local: KeyStore, key: string, text: string | null): void {
  if (text === null) local.remove(key)
  else local.set(key, text)
  if (local.get(key) !== text) throw new Error(`本地索引写入后读回不一致：${key}`)
}

/** For rollbacks, which must also succeed when it was the storage that refused the write. */
export function putBack(local: KeyStore, key: string, text: string | null): void {
  if (local.get(key) !== text) writeStrict(local, key, text)
}
