import type { KeyStore, SharedStore } from '../env.ts'
import type { Life } from './life.ts'
import { runApart, type Tasks } from './tasks.ts'

type Change = { key: string | null; text: string | null }

interface Visitor {
  life: Life
  listeners: Set<(change: Change) => void>
}

/** Storage that all tabs of a phone share; `written` hears of each write after it has landed. */
export function createSharedStorage(
  texts: Map<string, string>,
  quota: () => number,
  tasks: Tasks,
  written: () => void,
): { forTab(life: Life): SharedStore } {
  const visitors = new Set<Visitor>()

  function change(writer: Visitor, key: string, text: string | null): void {
    const before = texts.get(key) ?? null
    if (text === null) texts.delete(key)
    else texts.set(key, text)
    if (before !== text) {
      for (const { life, listeners } of visitors) {
        if (life === writer.life) continue
        tasks.soon(() =>
          life.deliver(() => {
            for (const listener of [...listeners]) runApart(() => listener({ key, text }))
          }),
        )
      }
    }
    written()
    writer.life.check()
  }

  return {
    forTab(life) {
      const visitor: Visitor = { life, listeners: new Set() }
      visitors.add(visitor)
      life.onEnd(() => void visitors.delete(visitor))
      return {
        ...tabStorage(texts, life),
        set(key, text) {
          life.check()
          const growth = key.length + text.length - sizeOf(key, texts.get(key))
          if (growth > 0 && total(texts) + growth > quota()) throw quotaExceeded(key)
          change(visitor, key, String(text))
        },
        remove(key) {
          life.check()
          if (texts.has(key)) change(visitor, key, null)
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
