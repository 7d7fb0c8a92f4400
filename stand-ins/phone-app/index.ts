import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { fileURLToPath } from 'node:url'
import { build } from 'esbuild'
import * as v from 'valibot'
import { browserTargets } from '../../build/targets.ts'
import type { Cloud } from '../cloud/index.ts'
import { controlStyle } from '../common/control-style.ts'
import { siteFiles } from '../site-files.ts'
import { type AppState, appStates, createAccount, type Persistence, persistences } from './account.ts'
import { createAccountBridge } from './account-bridge.ts'
import { createAnalysisHistory } from './analysis-history.ts'
import type { AccountEvent, AppEvent } from './app-events.ts'
import { type AppPush, createAppPush, pushFailures } from './app-push.ts'
import { createCloudClient } from './cloud/client.ts'
import { approveWaiting, createDeviceApproval } from './device-approval.ts'
import { createEventFeed } from './event-feed.ts'
import { createFiles, type Files } from './files.ts'
import { type HttpCall, httpCall, ownNetwork, type PhoneNetwork, sendRequest } from './http-client.ts'
import { createNotifications, type Notifications } from './notifications.ts'
import { Refusal } from './refusal.ts'

export type { AccountEvent, AppState, PhoneNetwork }

export interface PhoneAppOptions {
  /** Folder of the built site. */
  site: string
  cloud: Cloud
  /** Any free port unless given. */
  port?: number
  /**
   * `android` unless given; the page's script receives it in the query of its address.
   */
  platform?: 'android' | 'ios' | 'harmony'
  /**
   * `teacher` unless given.
   */
  state?: AppState
  network?: PhoneNetwork
  /** Where its protected storage outlives it. */
  dataDir?: string
}

/** The phone app: shows the site's pages with an account, a phone and a local network behind them. */
export interface PhoneApp {
  readonly origin: string
  /** The address under which the app shows a page, such as `/pe/m/index.html`. */
  open(path: string): string
  /**
   * Read from the account each time, so it also follows changes made by pages or by the control
   * page.
   */
  readonly state: AppState
  /** Changes the account behind the pages' back, as when the teacher signs in anew elsewhere in the app. */
  set(state: AppState): void
  /** The phone loses the internet or finds it again; whoever is signed in stays so. */
  reachCloud(reached: boolean): void
  /** How it keeps an account, from now on. */
  keepAccount(how: Persistence): void
  /** The teacher has approved the computer that asks to be connected. */
  approveComputer(): void
  /** Tells all open pages something over the account bridge. */
  push(event: AccountEvent): void
  /** The teacher switches to another app, comes back, presses Android's back key, taps a notification. */
  happen(event: Exclude<AppEvent, { kind: 'account' }>): void
  readonly notifications: Notifications
  readonly files: Files
  readonly appPush: AppPush
  /** May be changed at any time: a computer moves, the phone joins another network. */
  network: PhoneNetwork
  close(): Promise<void>
}

const callRequest = v.strictObject({ name: v.string(), argument: v.optional(v.unknown()) })
const deviceCall = v.strictObject({ method: v.string(), params: v.unknown() })
/**
 * Each variant is strict and has a key of its own, so a posted wish carries exactly one change and
 * `steer` can tell the variants apart by the key alone.
 */
const control = v.union([
  v.strictObject({ state: v.picklist(appStates) }),
  v.strictObject({ keep: v.picklist(persistences) }),
  v.strictObject({ happen: v.picklist(['leave', 'return', 'back']) }),
  v.strictObject({ cancelFile: v.literal(true) }),
  v.strictObject({ reminders: v.picklist(['allow', 'refuse', 'drop']) }),
  v.strictObject({ pushFailure: v.picklist(pushFailures) }),
  v.strictObject({ volumeKey: v.picklist(['down', 'up']) }),
])

export async function startPhoneApp(options: PhoneAppOptions): Promise<PhoneApp> {
  const { site, cloud, port = 0, platform = 'android' } = options
  const file = siteFiles(site)
  // The promise is kept, not the text, so several apps started at once in one process share a
  // single esbuild run.
  bundling ??= bundleAppScript()
  const script = await bundling
  const account = createAccount(options.state ?? 'teacher')
  // Stands for a dialog of the system that covers the page: the page sees `leave`, then `return`
  // 200 ms later. Because it goes through `app.happen`, the question also disarms the volume keys.
  // It may name `app` before that is declared, since it runs only once a call asks for it.
  const systemQuestion = async () => {
    app.happen({ kind: 'leave' })
    await new Promise((answered) => setTimeout(answered, QUESTION_MS))
    app.happen({ kind: 'return' })
  }
  const notifications = createNotifications(systemQuestion)
  const appPush = createAppPush(systemQuestion)
  const files = createFiles()
  const events = createEventFeed()
  // Set through the account bridge, cleared when the teacher leaves the app and whenever an HTML
  // page is served. While it is false, `steer` drops a press of a volume key instead of pushing
  // it.
  let volumeKeysArmed = false

  const accountBridge = createAccountBridge({
    account,
    cloud: createCloudClient(cloud, account),
    // A function rather than a list, because `app.network` may be replaced at any time and the
    // bridge has to see the current one.
    addresses: () => app.network.addresses,
    armVolumeKeys(armed) {
      volumeKeysArmed = armed
    },
    dataDir: options.dataDir,
  })
  const deviceApproval = createDeviceApproval(account)
  const analysisHistory = createAnalysisHistory({ account, deviceApproval, network: () => app.network })

  // The keys are the names that pages post to `/phone-app/call`. Arguments arrive here unchecked,
  // so an entry such as `PeHttp.request` parses its own before use. An entry may return a value or
  // a promise, as `answerCall` awaits either.
  const calls: Record<string, (argument: unknown) => unknown> = {
    peAccount: accountBridge,
    peDeviceApproval(argument) {
      const { method, params } = v.parse(deviceCall, argument)
      return deviceApproval(method, params)
    },
    peAnalysisHistory(argument) {
      const { method, params } = v.parse(deviceCall, argument)
      return analysisHistory(method, params)
    },
    'PeHttp.request': (argument) => sendForPage(v.parse(httpCall, argument)),
    'PeLocalNetwork.getAddresses': () => ({ addresses: app.network.addresses }),
    'AppFiles.save': files.save,
    'AppFiles.share': files.share,
    'AppPush.status': appPush.calls.status,
    'AppPush.enable': appPush.calls.enable,
    'AppPush.disable': appPush.calls.disable,
    'App.getInfo': () => ({ version: '1.0.0', build: 1 }),
  }
  // Puts the plugin's name before each method, so `schedule` is reached as
  // `LocalNotifications.schedule`.
  for (const [name, call] of Object.entries(notifications.calls)) calls[`LocalNotifications.${name}`] = call

  // Catches what `serve` throws, such as a body that is not JSON, and answers 500 with the
  // message; otherwise the request would stay open and the rejection unhandled.
  const server = createServer((request, response) => {
    serve(request, response).catch((error: Error) => {
      response.writeHead(500, { 'Content-Type': 'text/plain; charset=utf-8' }).end(error.message)
    })
  })
  // A port that is taken makes `startPhoneApp` reject with the server's own error, whose `code`
  // the caller can read.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, '127.0.0.1', resolve)
  })

  // Built only after the server listens: with port 0 the system picks the port, and `origin` needs
  // the real number.
  const app: PhoneApp = {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    open: (path) => new URL(path, app.origin).href,
    get state() {
      return account.state()
    },
    set: account.set,
    reachCloud: account.reachCloud,
    keepAccount(how) {
      account.persistence = how
    },
    approveComputer: () => approveWaiting(deviceApproval),
    push: (message) => events.push({ kind: 'account', message }),
    happen(event) {
      // Disarmed before the event goes out, so a page that wants the volume keys after coming back
      // has to arm them again.
      if (event.kind === 'leave') volumeKeysArmed = false
      events.push(event)
    },
    notifications,
    files,
    appPush,
    network: options.network ?? ownNetwork(),
    // `server.close` calls back only when no connection is left, so open ones are cut first; a
    // request still waiting for its answer would otherwise hold up the end.
    async close() {
      events.close()
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
  return app

  /** The cloud is the one host outside the local network that a page may call through the app. */
  function sendForPage(call: HttpCall): Promise<object> {
    // A page calls the cloud by the origin in `knownAs`, while the cloud really listens at
    // `cloud.origin`. Only the origin is exchanged: `/a?b=1` stays `/a?b=1`. Being offline stops
    // these calls alone; calls to other hosts go through `app.network` even then.
    const { origin, pathname, search } = new URL(call.url)
    if (origin !== cloud.knownAs) return sendRequest(call, app.network)
    if (account.state() === 'offline') throw new Error('network unreachable')
    return sendRequest({ ...call, url: cloud.origin + pathname + search })
  }

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // `request.url` holds just path and query, so it needs a base to be parsed.
    const { pathname, searchParams } = new URL(request.url ?? '/', app.origin)
    // `no-store` makes the browser ask anew on each load. A page from its cache would carry an old
    // account state and event count in its script tag.
    const send = (type: string, body: string | Buffer, status = 200): void => {
      response.writeHead(status, { 'Content-Type': type, 'Cache-Control': 'no-store' }).end(body)
    }
    const route = `${request.method} ${pathname}`

    if (route === 'GET /phone-app/script.js') return send('text/javascript; charset=utf-8', script)
    // The body is read outside `answerCall`, so a malformed one gives status 500, whereas a call
    // that fails gives 200 with a `failure` in the JSON.
    if (route === 'POST /phone-app/call') return send(JSON_TYPE, await answerCall(await readJson(request)))
    if (route === 'GET /phone-app/events') {
      // Without `seen` in the query, `Number(null)` makes it 0.
      return send(JSON_TYPE, JSON.stringify(await events.after(Number(searchParams.get('seen')))))
    }
    if (route === 'GET /app-control/') return send('text/html; charset=utf-8', await readFile(controlPage))
    if (route === 'GET /app-control/control.css')
      return controlStyle().then(({ type, body }) => send(type, body))
    if (route === 'GET /app-control/cloud')
      return void response.writeHead(302, { Location: cloud.controlAddress }).end()
    if (route === 'GET /app-control/now') return send(JSON_TYPE, JSON.stringify(now()))
    if (route === 'POST /app-control/now') {
      steer(v.parse(control, await readJson(request)))
      return send(JSON_TYPE, JSON.stringify(now()))
    }

    // Whatever matched no route above, with any HTTP method, is looked up as a file of the site.
    const found = await file(pathname)
    if (!found) return send('text/plain', 'not found', 404)
    if (!found.type.startsWith('text/html')) return send(found.type, found.body)
    // A newly loaded page has armed nothing yet, whatever the page before it did.
    volumeKeysArmed = false
    send(found.type, withAppScript(found.body.toString()))
  }

  // Turns the outcome of a call into JSON: `value` on success, `failure` on an error. A `Refusal`
  // adds its code and details, so `new Refusal('HUB_STORAGE_CHANGED')` becomes a failure with that
  // text as both `message` and `code`. A result of undefined leaves the object empty, since JSON
  // has no undefined. Anything thrown that is not an `Error` goes on to the 500 answer.
  async function answerCall(posted: unknown): Promise<string> {
    try {
      const { name, argument } = v.parse(callRequest, posted)
      const call = calls[name]
      if (!call) throw new Error(`the app has no ${name}`)
      return JSON.stringify({ value: await call(argument) })
    } catch (error) {
      if (!(error instanceof Error)) throw error
      const details = error instanceof Refusal ? { code: error.code, ...error.details } : {}
      return JSON.stringify({ failure: { message: error.message, ...details } })
    }
  }

  function withAppScript(html: string): string {
    // The state and the number of events so far are those of the moment the page is served; the
    // events route takes a count under the same name, `seen`.
    const query = new URLSearchParams({ platform, state: account.state(), seen: String(events.count()) })
    const tag = `<script src="/phone-app/script.js?${query}"></script>`.replaceAll('&', '&amp;')
    // Right after the opening head tag, the script runs before any script of the page itself;
    // without a head it goes to the very front. The replacement is a function so that a `$` in the
    // text would not be read as a pattern.
    return /<head[^>]*>/i.test(html) ? html.replace(/<head[^>]*>/i, (head) => head + tag) : tag + html
  }

  function now(): object {
    const reminders = notifications.pending()
    const kept = account.persistence
    // Only the size of each file goes to the control page, not its bytes.
    const taken = files.taken.map(({ way, fileName, bytes }) => ({ way, fileName, size: bytes.length }))
    const push = { enabled: appPush.enabled(), failures: pushFailures }
    return {
      state: account.state(),
      snapshot: account.snapshot(),
      kept,
      volumeKeysArmed,
      reminders,
      taken,
      push,
    }
  }

  // Goes through the methods of `app` where there is one, so that side effects such as disarming
  // on `leave` happen here too.
  function steer(wish: v.InferOutput<typeof control>): void {
    if ('state' in wish) app.set(wish.state)
    else if ('keep' in wish) app.keepAccount(wish.keep)
    else if ('happen' in wish) app.happen({ kind: wish.happen })
    else if ('cancelFile' in wish) files.cancelNext()
    else if ('pushFailure' in wish) appPush.failNext(wish.pushFailure)
    else if ('reminders' in wish) {
      // Each choice sets both flags: `allow` gives true and false, `refuse` false and false,
      // `drop` true and true. Choosing `allow` therefore also takes back a `drop` that has not
      // struck yet.
      notifications.allowed = wish.reminders !== 'refuse'
      notifications.dropsOne = wish.reminders === 'drop'
    } else if (volumeKeysArmed) app.push({ event: 'volumeKey', key: wish.volumeKey })
  }
}

/** How long the teacher takes over a question of the system. */
const QUESTION_MS = 200
const JSON_TYPE = 'application/json; charset=utf-8'
const controlPage = new URL('./control.html', import.meta.url)

let bundling: ReturnType<typeof bundleAppScript> | undefined

/**
 * Bundles the page's script in memory, without writing a file. The `iife` format keeps its
 * top-level names out of the page's global scope.
 */
async function bundleAppScript(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [fileURLToPath(new URL('./app-script.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    charset: 'utf8',
    target: browserTargets,
  })
  return outputFiles.map(({ text }) => text).join('')
}

async function readJson(request: IncomingMessage): Promise<unknown> {
  // Only pages of this origin can send this type unasked; a site elsewhere must not reach the local network.
  if (request.headers['content-type'] !== 'application/json') throw new Error('JSON expected')
  // The chunks are joined before decoding, because a character of several bytes may be split
  // between two of them.
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  return JSON.parse(Buffer.concat(chunks).toString())
}
