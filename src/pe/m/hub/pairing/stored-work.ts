import type { Env } from '../../../../kit/env/env.ts'
import { SNAPSHOT_KEY } from '../config/config-cache.ts'
import { HubError } from '../hub-error.ts'
import { PAIR_KEY } from '../link/pair-record.ts'
import { POSTING_KEY } from '../outbox/sending/posting-notes.ts'
import { LEASE_KEYS } from '../outbox/storage/queue-locks.ts'
import { RESERVE_KEY } from '../outbox/storage/storage-room.ts'

/** Keys that come and go by themselves and belong to no teacher's work. */
const RESTLESS: readonly string[] = [...LEASE_KEYS, POSTING_KEY, RESERVE_KEY]

/** Kept anew by any page that reads the computer; they hold no work either. */
const isKeptAnew = (key: string) => isPairKey(key) || key.startsWith(SNAPSHOT_KEY)

/** All that the phone has stored, as it was when a pairing began to be prepared. */
export interface StoredWork {
  readonly texts: ReadonlyMap<string, string>
  /** Throws when anything has changed since; `saved`: the new pairing itself has been written meanwhile. */
  requireUnchanged(saved?: boolean): void
}

export function takeStock({ local }: Pick<Env, 'local'>, ownedPairKey: string): StoredWork {
  const read = () => {
    const keys = local.keys().filter((key) => !RESTLESS.includes(key))
    return new Map(keys.map((key) => [key, local.get(key) ?? '']))
  }
  const texts = read()
  return {
    texts,
    requireUnchanged(saved = false) {
      const now = read()
      const counts = (key: string) => !saved || key !== ownedPairKey
      const keys = (of: ReadonlyMap<string, string>) => [...of.keys()].filter(counts).sort().join('\n')
      if ([...texts].some(([key, text]) => !isKeptAnew(key) && now.get(key) !== text)) {
        throw new HubError('原件在核对期间变化，请重新扫码核对')
      }
      if (keys(now) !== keys(texts)) throw new HubError('本机资料在核对期间变化，请重新核对')
    },
  }
}

export function isPairKey(key: string): boolean {
  return key === PAIR_KEY || key.startsWith(`${PAIR_KEY}:`)
}
