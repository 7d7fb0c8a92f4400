/*
 * Builds the `Env` of a real page out of the browser's globals. The first call of `browserEnv`
 * puts it together and later calls get the same object. Databases, locks, `subtle` and the source
 * of random bytes are looked up once, at that moment, while storage areas and the app's objects
 * are looked up again at each use. Timers and listeners hand back a `Stop` that undoes just what
 * they started.
 */
import type { AppShell, PushBridge } from './app-shell.ts'
import type { Clock, Databases, Env, KeyStore, Locks, PageWorld, Random, SharedStore, Stop } from './env.ts'
import { createRoom, storageRefusal } from './full-storage.ts'

/** Longer waits overflow the platform's timer and would end at once. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

let env: Env | undefined

/** The world of the page that the code runs in: the same object on each call. */
export function browserEnv(): Env {
  env ??= {
    clock,
    random: randomSource(),
    local: {
      ...keyStore('localStorage'),
      ...createRoom(),
      onChange: onStorageChange,
      // Reading gives null both for a missing key and for denied storage; this tells the two
      // apart.
      denied: () => !reach('localStorage'),
    },
    session: keyStore('sessionStorage'),
    databases: platformDatabases(),
    locks: platformLocks(),
    subtle: globalThis.crypto?.subtle,
    page,
    // Wrapped, because the platform's `fetch` throws when it is called as a method of another
    // object, as `env.fetch(...)` would do.
    fetch: (address, init) => fetch(address, init),
    app: () => {
      const shell = globalOf('peShell') as AppShell | null | undefined
      // `typeof null` is 'object' too, hence the second check.
      return typeof shell === 'object' && shell !== null ? shell : undefined
    },
    bridge: (name) => {
      const bridge = globalOf(name) as PushBridge | null | undefined
      return typeof bridge?.postMessage === 'function' ? bridge : undefined
    },
  }
  return env
}

const clock: Clock = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(ms, run) {
    // A wait of 30 days (2,592,000,000 ms) is cut to 2,147,483,647 ms and so runs after about 24.8
    // days: whoever waits longer must look at the clock again.
    const timer = setTimeout(run, Math.min(ms, LONGEST_WAIT_MS))
    return () => clearTimeout(timer)
  },
  every(ms, run) {
    const timer = setInterval(run, Math.min(ms, LONGEST_WAIT_MS))
    return () => clearInterval(timer)
  },
  frame(run) {
    const request = requestAnimationFrame(() => run())
    return () => cancelAnimationFrame(request)
  },
}

const page: PageWorld = {
  address: () => new URL(location.href),
  rewriteAddress: (address) => history.replaceState(history.state, '', address),
  open(address, how) {
    if (how === 'replace') location.replace(address)
    else location.assign(address)
  },
  reload: () => location.reload(),
  visible: () => document.visibilityState !== 'hidden',
  online: () => navigator.onLine !== false,
  // Only page transition events carry `persisted`; for the others `restored` is false.
  on: (event, listener) =>
    listenTo(event === 'visibilitychange' ? document : window, event, (happened) =>
      listener({ restored: 'persisted' in happened && happened.persisted === true }),
    ),
  emit(name, detail) {
    window.dispatchEvent(new CustomEvent(name, { detail }))
  },
  listen: (name, listener) =>
    listenTo(window, name, (happened) => listener('detail' in happened ? happened.detail : undefined)),
}

type Area = 'localStorage' | 'sessionStorage'

/**
 * Where storage is blocked, merely reading the property throws, so the access itself has to be
 * inside the `try`.
 */
function reach(area: Area): Storage | null {
  try {
    return window[area]
  } catch {
    return null
  }
}

/** Where the browser denies storage altogether, it reads as empty and refuses every write. */
function keyStore(area: Area): KeyStore {
  return {
    get: (key) => reach(area)?.getItem(key) ?? null,
    set(key, text) {
      const storage = reach(area)
      if (!storage) throw storageRefusal(undefined)
      try {
        storage.setItem(key, text)
      } catch (cause) {
        // The browser's error goes along as the cause, so its name, such as `QuotaExceededError`,
        // outlives the new message.
        throw storageRefusal(cause)
      }
    },
    remove: (key) => reach(area)?.removeItem(key),
    keys() {
      const storage = reach(area)
      if (!storage) return []
      // The list is complete before the caller sees it, so removing keys while walking through it
      // shifts no positions.
      return Array.from({ length: storage.length }, (_, at) => storage.key(at)).filter((key) => key !== null)
    },
  }
}

const onStorageChange: SharedStore['onChange'] = (listener) =>
  listenTo(window, 'storage', (happened) => {
    const { key, newValue, storageArea } = happened as StorageEvent
    // The same event also reports changes to `sessionStorage`, which are dropped here.
    if (storageArea === window.localStorage) listener({ key, text: newValue })
  })

function randomSource(): Random {
  const fraction = () => Math.random()
  const source = globalThis.crypto
  // Without a secure source `bytes` is left out, not imitated with `Math.random`; callers must
  // check for it.
  if (typeof source?.getRandomValues !== 'function') return { fraction }
  return { fraction, bytes: (count) => source.getRandomValues(new Uint8Array(count)) }
}

function platformDatabases(): Databases | undefined {
  try {
    return globalThis.indexedDB ?? undefined
  } catch {
    return undefined
  }
}

function platformLocks(): Locks | undefined {
  const manager: LockManager | undefined = globalThis.navigator?.locks
  if (!manager) return undefined
  return {
    // The platform hands over null when `ifAvailable` finds the lock taken, which becomes
    // `undefined` here. The lock is held until the promise that `run` returns settles.
    hold: async (name, options, run) =>
      await manager.request(name, options, (lock) => run(lock ? { name: lock.name } : undefined)),
  }
}

function listenTo(target: EventTarget, name: string, listener: (happened: Event) => void): Stop {
  target.addEventListener(name, listener)
  return () => target.removeEventListener(name, listener)
}

function globalOf(name: string): unknown {
  return (globalThis as Record<string, unknown>)[name]
}
