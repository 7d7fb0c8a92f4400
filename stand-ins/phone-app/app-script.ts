import type { AppShell, HttpCall, PushBridge } from '../../src/kit/env/app-shell.ts'
import type { AppEvent } from './app-events.ts'
import { leavePage, returnToPage } from './away.ts'

/**
 * What the phone app puts into each of its pages before their own scripts. It keeps nothing in the page's
 * storage: pages compare all storage keys while they pair with a computer.
 */
const settings = new URL(ownTag().src).searchParams
const platform = settings.get('platform') as ReturnType<AppShell['platform']>
let seen = Number(settings.get('seen'))
const ask = globalThis.fetch.bind(globalThis)

/** The app has answered with a failure. Without an answer, a call fails in the browser's own way. */
class AppFailure extends Error {}

async function call(name: string, argument?: unknown): Promise<unknown> {
  const response = await ask('/phone-app/call', {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ name, argument }),
  })
  const { value, failure } = await response.json()
  if (failure) throw Object.assign(new AppFailure(failure.message), failure)
  return value
}

const peAccount: PushBridge = {
  onmessage: null,
  postMessage(text) {
    call('peAccount', JSON.parse(text)).then(
      (reply) => reply && happened.postMessage({ kind: 'account', message: reply }),
      (error) => {
        if (error instanceof AppFailure) console.error(`peAccount cannot answer ${text}: ${error.message}`)
      },
    )
  },
}

type Listener = (detail: unknown) => void
const listeners: Record<string, Set<Listener>> = { backButton: new Set(), action: new Set() }

async function addListener(name: string, listener: Listener): Promise<{ remove(): Promise<void> }> {
  listeners[name]?.add(listener)
  return {
    async remove() {
      listeners[name]?.delete(listener)
    },
  }
}

const peShell: AppShell = {
  isNative: () => true,
  platform: () => platform,
  plugins: {
    PeHttp: {
      request: (request: HttpCall) =>
        call('PeHttp.request', request) as Promise<{ status: number; data: unknown }>,
    },
    PeLocalNetwork: {
      getAddresses: () => call('PeLocalNetwork.getAddresses') as Promise<{ addresses: string[] }>,
    },
    App: {
      addListener,
      getInfo: () => call('App.getInfo'),
    },
    AppFiles: {
      save: (file: unknown) => call('AppFiles.save', file),
      share: (file: unknown) => call('AppFiles.share', file),
    },
    AppPush: {
      status: () => call('AppPush.status'),
      enable: (wish: unknown) => call('AppPush.enable', wish),
      disable: () => call('AppPush.disable'),
    },
    LocalNotifications: {
      addListener,
      requestPermission: () => call('LocalNotifications.requestPermission'),
      pending: () => call('LocalNotifications.pending'),
      schedule: (wish: unknown) => call('LocalNotifications.schedule', wish),
      cancel: (wish: unknown) => call('LocalNotifications.cancel', wish),
    },
  },
}

const peDeviceApproval = {
  canReadSaved: true,
  canOpenRecords: true,
  call: (method: string, params: unknown) => call('peDeviceApproval', { method, params }),
  cancel() {},
}

const peAnalysisHistory = {
  entranceSnapshotKey: 1,
  call: (method: string, params: unknown) => call('peAnalysisHistory', { method, params }),
  // A page that is being left cancels too, and hears no answer.
  cancel: () => void call('peAnalysisHistory', { method: 'cancel', params: {} }).catch(() => {}),
}

const happenings: { [Kind in AppEvent['kind']]: (event: Extract<AppEvent, { kind: Kind }>) => void } = {
  account: ({ message }) => peAccount.onmessage?.({ data: JSON.stringify(message) }),
  back: () => tell('backButton', {}),
  notification: ({ notification }) => tell('action', { notification }),
  leave: leavePage,
  return() {
    returnToPage()
    ;(globalThis as { peFitnessVolumeSync?: () => void }).peFitnessVolumeSync?.()
  },
}

// Each happening is a task of its own, as on the phone, and no timer: those stand still in some tests.
const { port1, port2: happened } = new MessageChannel()
port1.onmessage = ({ data }: MessageEvent<AppEvent>) => happenings[data.kind](data as never)

function tell(name: string, detail: unknown): void {
  for (const listener of listeners[name] ?? []) listener(detail)
}

/** Hears what happens in the app, from the moment the page was served. */
async function listenToApp(): Promise<void> {
  // An open request would keep the page out of the back-forward cache.
  const left = new AbortController()
  addEventListener('pagehide', () => left.abort(), { once: true })
  try {
    while (true) {
      const news = await ask(`/phone-app/events?seen=${seen}`, { signal: left.signal })
      for (const event of (await news.json()) as AppEvent[]) {
        seen += 1
        happened.postMessage(event)
      }
    }
  } catch {
    // The page is being left, or the app has gone.
  }
}

function ownTag(): HTMLScriptElement {
  const tag = document.currentScript
  if (!(tag instanceof HTMLScriptElement)) throw new Error('the app script must stand in the page')
  return tag
}

// The training pages leave this behind when they sign a family out of the phone.
if (settings.get('state') === 'locked') localStorage.setItem('pe-app-active-role', 'locked')
Object.assign(globalThis, { peShell, peAccount, peDeviceApproval, peAnalysisHistory })
void listenToApp()
addEventListener('pageshow', ({ persisted }) => {
  if (persisted) void listenToApp()
})
