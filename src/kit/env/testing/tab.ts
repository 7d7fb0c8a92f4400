import type { Env, PageEvent, PageWorld, Stop } from '../env.ts'
import type { Life } from './life.ts'
import { runApart } from './tasks.ts'

/** What a person and the system do to an open tab. */
export interface TabControls {
  readonly env: Env
  /** False after `close`, and after a crash of the phone. */
  readonly alive: boolean
  /** What the tab keeps for itself; hand it to `openTab` to load the page again in the same tab. */
  readonly session: Map<string, string>
  /** Where the page wanted to go, oldest first; a reload counts as opening its own address. */
  readonly addresses: string[]
  /** The work's result; nothing when the tab ends first, whatever its code says afterwards. */
  outcome<T>(work: Promise<T>): Promise<T | undefined>
  hide(): void
  show(): void
  blur(): void
  focus(): void
  /** The system's word on the network; the calls themselves go on as the test answers them. */
  setOnline(online: boolean): void
  /** Puts the page into the back-forward cache, and takes it out again. */
  freeze(): void
  thaw(): void
  /** Leaves the page: `pagehide`, then nothing of it runs any more. */
  close(): void
}

export interface TestPage {
  world: PageWorld
  controls: Omit<TabControls, 'env' | 'session' | 'outcome' | 'alive'>
}

export function createTestPage(life: Life, openedAt: string): TestPage {
  let address = new URL(openedAt)
  let visible = true
  let online = true
  const addresses: string[] = []
  const system = new Map<string, Set<(detail: { restored: boolean }) => void>>()
  const own = new Map<string, Set<(detail: unknown) => void>>()

  function happen(event: PageEvent, restored = false): void {
    life.deliver(() => call(system, event, { restored }))
  }

  function setVisible(now: boolean): void {
    if (visible === now) return
    visible = now
    happen('visibilitychange')
  }

  return {
    world: {
      address() {
        life.check()
        return new URL(address)
      },
      rewriteAddress(to) {
        life.check()
        address = new URL(to, address)
      },
      open(to) {
        life.check()
        addresses.push(new URL(to, address).href)
      },
      reload() {
        life.check()
        addresses.push(address.href)
      },
      visible() {
        life.check()
        return visible
      },
      online() {
        life.check()
        return online
      },
      on(event, listener) {
        life.check()
        return add(system, event, listener)
      },
      emit(name, detail) {
        life.check()
        call(own, name, detail)
      },
      listen(name, listener) {
        life.check()
        return add(own, name, listener)
      },
    },
    controls: {
      addresses,
      hide: () => setVisible(false),
      show: () => setVisible(true),
      blur: () => happen('blur'),
      focus: () => happen('focus'),
      setOnline(now) {
        online = now
        happen(now ? 'online' : 'offline')
      },
      freeze() {
        happen('pagehide', true)
        setVisible(false)
        life.freeze()
      },
      thaw() {
        life.thaw()
        setVisible(true)
        happen('pageshow', true)
      },
      close() {
        happen('pagehide')
        setVisible(false)
        life.end()
      },
    },
  }
}

function add<T>(listeners: Map<string, Set<T>>, name: string, listener: T): Stop {
  const those = listeners.get(name) ?? new Set()
  listeners.set(name, those.add(listener))
  return () => void those.delete(listener)
}

function call<T>(listeners: Map<string, Set<(detail: T) => void>>, name: string, detail: T): void {
  for (const listener of [...(listeners.get(name) ?? [])]) runApart(() => listener(detail))
}
