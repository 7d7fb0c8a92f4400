import { seededRandom } from '../seeded-random.ts'
import type { Env } from './env.ts'
import { putAppInPage, type TestApp } from './testing/app.ts'
import { createDatabases } from './testing/databases.ts'
import { createPhoneTime, type HandClock } from './testing/hand-clock.ts'
import { createLife, type Life } from './testing/life.ts'
import { createLockTable } from './testing/locks.ts'
import { createNetwork, type OtherSide, type TestNetwork } from './testing/network.ts'
import { isSecure, randomFor, subtleFor } from './testing/platform.ts'
import { createSharedStorage, tabStorage } from './testing/storage.ts'
import { createTestPage, type TabControls } from './testing/tab.ts'
import { createTasks } from './testing/tasks.ts'

export { signedIn, type TestApp, testApp } from './testing/app.ts'

export interface PhoneOptions extends OtherSide {
  /** What the storage holds when the phone is switched on. */
  local?: Record<string, string>
  /** Characters that the storage takes, keys included; bytes on an iPhone. */
  quota?: number
  /** Storage counts as WebKit does: two bytes a character for a text with a single Chinese one, else one. */
  iPhone?: boolean
  /** The wall clock at the start: a Monday morning at school unless said otherwise. */
  now?: number | string
  seed?: number
  /** False: pages have neither locks nor digests. By default the address of each page decides. */
  secure?: boolean
  /** False: pages have no locks, though they may be secure. */
  locks?: boolean
  /** The app around the pages (`testApp()`); without it they stand in a plain browser. */
  app?: TestApp
}

export interface TabOptions {
  address?: string
  /** What the tab already keeps: `earlier.session` for a reload. */
  session?: Iterable<[string, string]>
}

export interface TestTab extends TabControls {
  /** Sends the page one of the app's own events. */
  push(event: Record<string, unknown>): void
}

/** One phone: tabs over one storage, a clock moved by hand, a network that does as it is told. */
export interface TestPhone {
  readonly clock: HandClock
  readonly network: TestNetwork
  /** The stored texts, for a look past the code; changes made here are told to no tab. */
  readonly storage: Map<string, string>
  /** Writes that have landed so far: in the shared storage, and whole transactions in a database. */
  readonly writes: number
  quota: number
  /** How much of the quota is taken. */
  readonly used: number
  /** For so long a tab still sees what another one has overwritten, as in a browser with a process for each. */
  storageLagMs: number
  openTab(options?: TabOptions): TestTab
  /**
   * The n-th write from now still lands, then every open tab is gone, as when the system ends the app: the
   * write itself and each later call from such a tab throw `TabDied`, what it waits for never comes, and nothing
   * it does reaches anybody. `tab.outcome(work)` waits for work that may end this way.
   */
  crashAfterWrites(count: number): void
  crash(): void
}

export function testPhone(options: PhoneOptions = {}): TestPhone {
  const tasks = createTasks()
  const time = createPhoneTime(options.now ?? '2026-09-07T08:00:00+08:00', tasks)
  const { network, fetchFor, httpFor } = createNetwork(options, tasks, time.after)
  const texts = new Map(Object.entries(options.local ?? {}))
  const shared = createSharedStorage(texts, {
    tasks,
    after: time.after,
    quota: () => phone.quota,
    sizeOf: (text) => (options.iPhone && /[^\0-\xff]/.test(text) ? 2 * text.length : text.length),
    lagMs: () => phone.storageLagMs,
    written: countWrite,
  })
  const databases = createDatabases(tasks, countWrite)
  const lockTable = createLockTable(tasks)
  const random = seededRandom(options.seed ?? 1)
  const open = new Set<Life>()
  let writes = 0
  let crashAt = Number.POSITIVE_INFINITY

  function countWrite(): void {
    writes++
    if (writes >= crashAt) phone.crash()
  }

  const phone: TestPhone = {
    clock: time,
    network,
    storage: texts,
    quota: options.quota ?? 5_000_000,
    get used() {
      return shared.used()
    },
    storageLagMs: 0,
    get writes() {
      return writes
    },
    crashAfterWrites(count) {
      crashAt = writes + count
    },
    crash() {
      crashAt = Number.POSITIVE_INFINITY
      for (const life of [...open]) life.end()
    },
    openTab({ address = options.app ? IN_APP : IN_BROWSER, session: kept = [] } = {}) {
      const life = createLife()
      open.add(life)
      life.onEnd(() => void open.delete(life))
      const page = createTestPage(life, address)
      const session = new Map(kept)
      const secure = options.secure ?? isSecure(new URL(address))
      const http = httpFor(life)
      const app = options.app && putAppInPage(options.app, life, tasks, time.after)

      const env: Env = {
        clock: time.forTab(life, page.world.visible),
        random: randomFor(life, random),
        local: shared.forTab(life),
        session: tabStorage(session, life),
        databases: databases.forTab(life),
        locks: secure && options.locks !== false ? lockTable.forTab(life) : undefined,
        subtle: secure ? subtleFor(life, tasks) : undefined,
        page: page.world,
        fetch: fetchFor(life),
        app() {
          life.check()
          const shell = app?.shell()
          return shell && http ? { ...shell, plugins: { ...shell.plugins, PeHttp: http } } : shell
        },
        bridge(name) {
          life.check()
          return app?.bridge(name)
        },
      }
      return {
        ...page.controls,
        env,
        session,
        push: (event) => app?.push(event),
        get alive() {
          return life.alive
        },
        outcome: (work) => life.outcome(work),
      }
    },
  }
  return phone
}

const IN_APP = 'https://localhost/pe/m/index.html'
const IN_BROWSER = 'https://school.test/pe/m/index.html'
