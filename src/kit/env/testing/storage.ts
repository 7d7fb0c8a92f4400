import type { KeyStore, SharedStore, Stop } from '../env.ts'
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
  lagMs(): number
  /** Hears of each write after it has landed. */
  written(): void
}

/** Storage that all tabs of a phone share. */
export function createSharedStorage(
  texts: Map<string, string>,
  { tasks, after, quota, lagMs, written }: StorageWorld,
): { forTab(life: Life): SharedStore } {
  const visitors = new Set<Visitor>()

  function change(writer: Visitor, key: string, text: string | null): void {
    const before = texts.get(key) ?? null
    if (text === null) texts.delete(key)
    else texts.set(key, text)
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
    after(lagMs(), () => unseen.delete(write) && announce())
  }

  function seenBy({ unseen }: Visitor, key: string): string | null {
    for (const write of unseen) if (write.key === key) return write.before
    return texts.get(key) ?? null
  }

  return {
    forTab(life) {
      const visitor: Visitor = { life, listeners: new Set(), unseen: new Set() }
      visitors.add(visitor)
      life.onEnd(() => void visitors.delete(visitor))
      return {
        get(key) {
          life.check()
          return seenBy(visitor, key)
        },
        keys() {
          life.check()
          const keys = new Set([...texts.keys(), ...[...visitor.unseen].map(({ key }) => key)])
          return [...keys].filter((key) => seenBy(visitor, key) !== null)
        },
        set(key, text) {
          life.check()
          const growth = key.length + text.length - sizeOf(key, texts.get(key))
          if (growth > 0 && total(texts) + growth > quota()) throw quotaExceeded(key)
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

function sizeOf(key: string, text: string | undefined): number {
  return text === undefined ? 0 : key.length + text.length
}

function total(texts: Map<string, string>): number {
  let sum = 0
  for (const [key, text] of texts) sum += sizeOf(key, text)
  return sum
}

function quotaExceeded(key: string): DOMException {
  return new DOMException(`Setting the value of '${key}' exceeded the quota.`, 'QuotaExceededError')
}
