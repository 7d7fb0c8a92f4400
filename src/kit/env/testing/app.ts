import type { AppPlugins, AppShell, PushBridge } from '../app-shell.ts'
import type { Stop } from '../env.ts'
import type { Life } from './life.ts'
import { runApart, type Tasks } from './tasks.ts'

export interface TestAccount {
  accountId: string
  workspaceId: string
  role: 'teacher' | 'parent'
  expiresAt: number
}

export interface TestSnapshot {
  phase: string
  account: TestAccount | null
  persistence: 'secure' | 'temporary' | 'none'
  revokePending: boolean
  errorCode: string | null
  revision: number
}

/** The members of a reply, without `id` and `ok`; a text is the code of a failure; nothing: it never answers. */
export type Answer = Record<string, unknown> | string | undefined

/** The phone app around the pages. Everything may be changed while pages are open. */
export interface TestApp {
  platform: 'android' | 'ios' | 'harmony'
  snapshot: TestSnapshot
  /** Replies of `peAccount` by method; the account's own methods stand already. */
  methods: Record<string, (params: Record<string, unknown>) => Answer>
  /** Time that every reply of `peAccount` takes. */
  replyMs: number
  plugins: AppPlugins
  /** Further bridges by name, made anew for each page. */
  bridges: Record<string, () => PushBridge>
}

/** An app in which teacher `a1` of school `s1` is signed in, changed by what is handed in. */
export function testApp(changes: Partial<TestApp> = {}): TestApp {
  const app: TestApp = {
    platform: 'android',
    snapshot: signedIn('a1', 's1'),
    replyMs: 0,
    plugins: {},
    bridges: {},
    ...changes,
    methods: {
      status: () => ({ snapshot: app.snapshot }),
      navigationStatus: () => ({ snapshot: app.snapshot }),
      trainingSession: () => ({ snapshot: app.snapshot }),
      analysisScope() {
        const { phase, account, revision } = app.snapshot
        const known = account?.role === 'teacher' && (phase === 'signedIn' || phase === 'offline')
        return {
          snapshot: { phase: known ? 'offline' : 'signedOut', account: known ? account : null, revision },
        }
      },
      ...changes.methods,
    },
  }
  return app
}

/** The app's word for a signed-in account; `revision` changes with each change of account. */
export function signedIn(accountId: string, workspaceId: string, revision = 1): TestSnapshot {
  return {
    phase: 'signedIn',
    account: { accountId, workspaceId, role: 'teacher', expiresAt: Date.parse('2099-01-01T00:00:00Z') },
    persistence: 'secure',
    revokePending: false,
    errorCode: null,
    revision,
  }
}

export interface AppInPage {
  shell(): AppShell
  bridge(name: string): PushBridge | undefined
  /** Sends a page one of the app's own events. */
  push(event: Record<string, unknown>): void
}

export function putAppInPage(
  app: TestApp,
  life: Life,
  tasks: Tasks,
  after: (ms: number, run: () => void) => Stop,
): AppInPage {
  const bridges = new Map<string, PushBridge>()

  const account: PushBridge = {
    onmessage: null,
    postMessage(text) {
      life.check()
      const { id, method, params } = JSON.parse(text) as {
        id: number
        method: string
        params?: Record<string, unknown>
      }
      const reply = () => {
        const answer = app.methods[method]?.(params ?? {})
        if (answer === undefined) return
        tell(typeof answer === 'string' ? { id, ok: false, errorCode: answer } : { id, ok: true, ...answer })
      }
      if (app.replyMs > 0) after(app.replyMs, reply)
      else tasks.soon(reply)
    },
  }

  function tell(message: Record<string, unknown>): void {
    const data = JSON.stringify(message)
    life.deliver(() => runApart(() => account.onmessage?.({ data })))
  }

  return {
    shell: () => ({ isNative: () => true, platform: () => app.platform, plugins: app.plugins }),
    bridge(name) {
      if (name === 'peAccount') return account
      const made = bridges.get(name) ?? app.bridges[name]?.()
      if (made) bridges.set(name, made)
      return made
    },
    push: (event) => tasks.soon(() => tell(event)),
  }
}
