import * as inMemory from 'fake-indexeddb'
import type { Databases } from '../env.ts'
import type { Life } from './life.ts'
import type { Tasks } from './tasks.ts'

// `idb` tells the platform's objects apart by their global classes.
for (const [name, kind] of Object.entries(inMemory)) {
  if (name.startsWith('IDB')) Object.assign(globalThis, { [name]: kind })
}

/** Real time for an opening; one that takes longer stands behind an upgrade that a tab blocks. */
const PATIENCE_MS = 1_000

/**
 * Databases that all tabs of a phone share. `written` hears of each writing transaction, upgrades too, after it
 * has committed. A tab that ends takes back what it has not committed.
 */
export function createDatabases(tasks: Tasks, written: () => void): { forTab(life: Life): Databases } {
  const factory = new inMemory.IDBFactory()

  return {
    forTab(life) {
      const connections = new Set<IDBDatabase>()
      const running = new Set<IDBTransaction>()
      const leave = () => {
        for (const transaction of running) takeBack(transaction)
        for (const connection of connections) connection.close()
      }
      life.onEnd(leave)

      const follow = (transaction: IDBTransaction) => {
        running.add(transaction)
        void tasks.watch(firstOf(transaction, ['complete', 'abort']))
        transaction.addEventListener('abort', () => running.delete(transaction))
        transaction.addEventListener('complete', () => {
          running.delete(transaction)
          if (transaction.mode !== 'readonly') written()
        })
        transaction.addEventListener('error', (event) => life.alive || event.stopPropagation(), true)
        return heardWhileAlive(transaction, life)
      }

      const adopt = (connection: IDBDatabase) => {
        if (connections.has(connection)) return
        connections.add(connection)
        const begin = connection.transaction.bind(connection)
        connection.transaction = (...wanted) => {
          life.check()
          return follow(begin(...wanted))
        }
      }

      const awaited = (request: IDBOpenDBRequest) => {
        void tasks.watch(firstOf(request, ['success', 'error', 'blocked']), PATIENCE_MS)
        return heardWhileAlive(request, life)
      }

      return {
        open(name, version) {
          life.check()
          const request = factory.open(name, version)
          const connected = () => {
            adopt(request.result)
            if (request.transaction) follow(request.transaction)
            if (!life.alive) leave()
          }
          request.addEventListener('upgradeneeded', connected)
          request.addEventListener('success', connected)
          return awaited(request)
        },
        deleteDatabase(name) {
          life.check()
          const request = factory.deleteDatabase(name)
          request.addEventListener('success', written)
          return awaited(request)
        },
        databases() {
          life.check()
          return life.gate(factory.databases())
        },
      }
    },
  }
}

function takeBack(transaction: IDBTransaction): void {
  try {
    transaction.abort()
  } catch {
    // It is too far gone, and lands.
  }
}

function firstOf(target: EventTarget, events: readonly string[]): Promise<unknown> {
  return new Promise((resolve) => {
    for (const event of events) target.addEventListener(event, resolve)
  })
}

/** The object as a tab gets it: its listeners end with the tab, while the database's own go on. */
function heardWhileAlive<T extends EventTarget>(target: T, life: Life): T {
  const gates = new WeakMap<EventListener, EventListener>()
  const gateOf = (listener: EventListener) => {
    const gate = gates.get(listener) ?? ((event: Event) => life.alive && listener(event))
    gates.set(listener, gate)
    return gate
  }
  return new Proxy(target, {
    get(_, name) {
      if (name === 'addEventListener' || name === 'removeEventListener') {
        return (event: string, listener: EventListener) => target[name](event, gateOf(listener))
      }
      const member: unknown = Reflect.get(target, name)
      return typeof member === 'function' ? member.bind(target) : member
    },
  })
}
