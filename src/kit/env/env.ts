import type { AppShell, PushBridge } from './app-shell.ts'

/** Ends what was started: a timer, a listener. Calling it twice does no harm. */
export type Stop = () => void

/** Text kept under keys. `set` throws when the storage is full or refused. */
export interface KeyStore {
  get(key: string): string | null
  set(key: string, text: string): void
  remove(key: string): void
  /** All keys at this moment, in no particular order. */
  keys(): string[]
}

/** Storage that all pages of the phone share. */
export interface SharedStore extends KeyStore {
  /** Tells what other tabs changed; a tab never hears its own writes. `key` null: everything was cleared. */
  onChange(listener: (change: { key: string | null; text: string | null }) => void): Stop
  /** Runs a write of somebody's work: a full storage first gives up what nobody needs any more, and it is tried again. */
  withRoom(write: () => void): void
  /** How that is done: `giveUp` deletes a part of it, the least needed first; false when there is nothing left. */
  onFull(giveUp: () => boolean): void
  /** The browser keeps the page away from it: it reads as empty, whatever it holds. */
  denied?(): boolean
}

export interface Clock {
  /** Wall time in milliseconds since the epoch; it can jump. */
  now(): number
  /** Milliseconds that only ever grow, on the time line of input events' `timeStamp`. */
  monotonic(): number
  after(ms: number, run: () => void): Stop
  every(ms: number, run: () => void): Stop
  /** Before the next drawing of the page. */
  frame(run: () => void): Stop
}

export interface Random {
  /** 0 up to, but not including, 1. */
  fraction(): number
  /** Bytes for nonces and numbers; nothing where the platform has no secure source. */
  bytes?(count: number): Uint8Array<ArrayBuffer>
}

/** Named locks across all pages of the phone. Missing on pages from an insecure address. */
export interface Locks {
  /** Runs the work while holding the lock; `undefined` handed to `run` means: it was taken (with `ifAvailable`). */
  hold<T>(
    name: string,
    options: { ifAvailable?: boolean },
    run: (lock: { name: string } | undefined) => T | Promise<T>,
  ): Promise<T>
}

/** The phone's databases, as the platform has them. `database.ts` opens them: only who imports it carries `idb`. */
export type Databases = Pick<IDBFactory, 'open' | 'deleteDatabase' | 'databases'>

export type PageEvent = 'blur' | 'focus' | 'pagehide' | 'pageshow' | 'visibilitychange' | 'online' | 'offline'

/** The page that the code runs in. */
export interface PageWorld {
  /** The page's address at this moment. */
  address(): URL
  /** Changes the address without a new history entry, keeping the entry's state. */
  rewriteAddress(address: string): void
  /** Leaves for another page, with a history entry or in place of the present one. */
  open(address: string, how?: 'replace'): void
  reload(): void
  visible(): boolean
  /** What the system says; true when it says nothing. */
  online(): boolean
  /** `restored`: the page comes out of, or goes into, the back-forward cache. */
  on(event: PageEvent, listener: (detail: { restored: boolean }) => void): Stop
  /** The page's own events (`pe-m-hub`, `pe-m-config`, ...): synchronous, never heard by other tabs. */
  emit(name: string, detail?: unknown): void
  listen(name: string, listener: (detail: unknown) => void): Stop
}

/**
 * The world outside the code, handed in wherever something is read, kept, timed or sent.
 * `browserEnv()` is the real one; `testPhone()` makes phones with several tabs.
 */
export interface Env {
  readonly clock: Clock
  readonly random: Random
  /** Persistent, shared by all tabs. */
  readonly local: SharedStore
  /** Lives as long as this tab. */
  readonly session: KeyStore
  /** Persistent, shared by all tabs. Missing where the browser has none, or denies them. */
  readonly databases: Databases | undefined
  readonly locks: Locks | undefined
  /** Digests and signatures of the platform. Missing on pages from an insecure address. */
  readonly subtle: SubtleCrypto | undefined
  readonly page: PageWorld
  fetch(address: string, init?: RequestInit): Promise<Response>
  /** The phone app around the page, asked afresh each time; nothing in a plain browser. */
  app(): AppShell | undefined
  /** One of the app's message bridges (`peAccount`, `peDeviceApproval`, ...), asked afresh each time. */
  bridge(name: string): PushBridge | undefined
}
