/*
 * Parses one stored JSON array afresh on each call and keeps no copy, so its callers see what any
 * page last wrote. Removal reads the list, filters it and writes the rest back.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import type { QueueItem } from '../../records.ts'

/** The one list of earlier versions: read and trimmed, never added to. */
export interface LegacyQueue {
  text(): string | null
  read(): QueueItem[]
  write(items: readonly QueueItem[]): void
  remove(qids: readonly string[]): void
  textOf(qid: string): string | null
}

const KEY = 'pe-m-queue'

/** The list under its own key; an unreadable one counts as empty. */
export function createLegacyQueue({ local }: Pick<Env, 'local'>): LegacyQueue {
  const text = () => {
    try {
      return local.get(KEY)
    } catch {
      return null
    }
  }
  const queue: LegacyQueue = {
    text,
    read() {
      try {
        const items: unknown = JSON.parse(text() ?? '[]')
        return Array.isArray(items) ? items.filter((item) => typeof item === 'object' && item !== null) : []
      } catch {
        return []
      }
    },
    write: (items) => local.set(KEY, JSON.stringify(items)),
    remove(qids) {
      const items = queue.read()
      const kept = items.filter(({ qid }) => !qids.includes(qid))
      // Writes only when a record has really gone. An unreadable list reads as empty, so 0 < 0 is
      // false and its text stays in the storage untouched.
      if (kept.length < items.length) queue.write(kept)
    },
    textOf(qid) {
      const item = queue.read().find((one) => one.qid === qid)
      return item ? JSON.stringify(item) : null
    },
  }
  return queue
}
