/*
 * Simulates storage that several tabs share, with a quota and a delay before one tab's write shows
 * in another, and storage that belongs to one tab. A write lands in the common map at once. With a
 * delay set, each other visitor notes the old text as unseen and reads that until the time is
 * over, when its listeners hear of the change.
 */
import type { KeyStore, SharedStore, Stop } from '../env.ts'
import { createRoom, storageRefusal } from '../full-storage.ts'
import type { Life } from './life.ts'
import { runApart, type Tasks } from './tasks.ts'

type Change = { key: string | null; text: string | null }

interface Visitor {
  life: Life
  listeners: Set<(change: Change) => void>
  /** Other tabs' writes that have not reached this one yet, oldest first. */
  unseen: Set<{ key: string; before: string | null }>
}

interface StorageWorld {
  tasks: Tasks
  after(ms: number, run: () => void): Stop
  quota(): number
  /** What a key or a text takes of the quota. */
  sizeOf(text: string): number
  lagMs(): number
  /** Hears of each write after it has landed. */
  written(): void
}

/** Storage that all tabs of a phone share. */
export function createSharedStorage(
  texts: Map<string, string>,
  { tasks, after, quota, sizeOf, lagMs, written }: StorageWorld,
): { used(): number; forTab(life: Life): SharedStore } {
  const visitors = new Set<Visitor>()
  /** Measuring a school year anew for each write would take longer than the writes. */
  const measured = new Map<string, { text: string; size: number }>()

  // A kept size counts only while the text is the same. Entries of removed keys may stay, as
  // used() walks the texts themselves.
  function sizeAt(key: string, text: string): number {
    const known = measured.get(key)
    if (known?.text === text) return known.size
    const size = sizeOf(key) + sizeOf(text)
    measured.set(key, { text, size })
    return size
  }

  function used(): number {
    let sum = 0
    for (const [key, text] of texts) sum += sizeAt(key, text)
    return sum
  }

  function change(writer: Visitor, key: string, text: string | null): void {
    const before = texts.get(key) ?? null
    if (text === null) texts.delete(key)
    else texts.set(key, text)
    // The writer must read its own text from now on, so older pending writes to this key are
    // dropped, and their announcements with them.
    for (const write of writer.unseen) if (write.key === key) writer.unseen.delete(write)
    if (before !== text) {
      for (const visitor of visitors) if (visitor !== writer) tell(visitor, key, before, text)
    }
    written()
    writer.life.check()
  }

  function tell(
    { life, listeners, unseen }: Visitor,
    key: string,
    before: string | null,
    text: string | null,
  ): void {
    const announce = () =>
      life.deliver(() => {
        for (const listener of [...listeners]) runApart(() => listener({ key, text }))
      })
    if (lagMs() === 0) {
      tasks.soon(announce)
      return
    }
    const write = { key, before }
    unseen.add(write)
    // The delete gives false when the tab's own write has already dropped this entry; then nothing
    // is announced.
    after(lagMs(), () => unseen.delete(write) && announce())
  }

  function seenBy({ unseen }: Visitor, key: string): string | null {
    // The oldest pending write decides: after a became b and then c, the tab reads a, then b once
    // the first delay is over, then c.
    for (const write of unseen) if (write.key === key) return write.before
    return texts.get(key) ?? null
  }

  return {
    used,
    forTab(life) {
      const visitor: Visitor = { life, listeners: new Set(), unseen: new Set() }
      visitors.add(visitor)
      life.onEnd(() => void visitors.delete(visitor))
      return {
        ...createRoom(),
        get(key) {
          life.check()
          return seenBy(visitor, key)
        },
        keys() {
          life.check()
          // Keys that another tab removed may still be visible here, so they are added from
          // unseen; the filter drops keys whose creation has not arrived.
          const keys = new Set([...texts.keys(), ...[...visitor.unseen].map(({ key }) => key)])
          return [...keys].filter((key) => seenBy(visitor, key) !== null)
        },
        set(key, text) {
          life.check()
          const before = texts.get(key)
          // Only the difference counts: a key of 3 with a new text of 10 over an old one of 8
          // gives 13 - 11 = 2. A write that does not grow passes even above the quota.
          const growth = sizeOf(key) + sizeOf(text) - (before === undefined ? 0 : sizeAt(key, before))
          if (growth > 0 && used() + growth > quota()) throw quotaExceeded()
          change(visitor, key, String(text))
        },
        remove(key) {
          life.check()
          if (seenBy(visitor, key) !== null) change(visitor, key, null)
        },
        onChange(listener) {
          life.check()
          visitor.listeners.add(listener)
          return () => void visitor.listeners.delete(listener)
        },
      }
    },
  }
}

/**
 * No quota applies here, and no other tab is told of a write.
 */
export function tabStorage(texts: Map<string, string>, life: Life): KeyStore {
  return {
    get(key) {
      life.check()
      return texts.get(key) ?? null
    },
    set(key, text) {
      life.check()
      texts.set(key, String(text))
    },
    remove(key) {
      life.check()
      texts.delete(key)
    },
    keys() {
      life.check()
      return [...texts.keys()]
    },
  }
}

function quotaExceeded(): Error {
  return storageRefusal(new DOMException('The quota has been exceeded.', 'QuotaExceededError'))
}
