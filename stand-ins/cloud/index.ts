import { mkdtempSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type Answer, json, listen, parseBody, plain, redirect } from '../common/server.ts'
import { tokenOf } from './accounts/guards.ts'
import { liveSession } from './accounts/sessions.ts'
import { type CloudControl, createControl, type WithWorld } from './control.ts'
import { CONTROL_PATH, createControlPage } from './control-page.ts'
import { families } from './families.ts'
import { createApi, failureAnswer } from './ground/api.ts'
import { MEDIA_PATH, readForm, servePicture } from './ground/media.ts'
import type { CloudSettings, World } from './ground/route.ts'
import { openStore, table } from './ground/store.ts'
import { createSwitchboard } from './switches.ts'

export interface CloudOptions {
  /** Any free port unless given. */
  port?: number
  /** The name under which phones reach this machine; `127.0.0.1` unless given. */
  host?: string
  /** The address that the site was built with, where that is another one and is led here. */
  knownAs?: string
  /** Where its tables are kept. Without it they go when the cloud is closed, and passwords are hashed cheaply. */
  dataDir?: string
  /** Without it the operator's API is closed. */
  adminKey?: string | undefined
}

export interface Cloud {
  readonly origin: string
  /** The address that pages call. */
  readonly knownAs: string
  readonly controlAddress: string
  readonly control: CloudControl
  /** May be changed at any time. */
  readonly settings: CloudSettings
  /** Reads or changes its tables past the API: `withWorld(({ db }) => db(marks).all())`. */
  readonly withWorld: WithWorld
  /** The requests that came to `/api`, oldest first, with whose token each had. */
  readonly heard: readonly HeardRequest[]
  /** Its clock runs on from this instant. */
  setTime(time: number): void
  /** Forgets all that is not on its disk. */
  restart(): void
  close(): Promise<void>
}

export interface HeardRequest {
  method: string
  path: string
  /** The account of its token; nothing without a live one. */
  accountId: string | undefined
}

const API_PATH = '/api'
const MANIFEST_PATH = '/static/pe/app-manifest.json'
const MOST_HEARD = 1000

/** Pages call from the app's origin and from any teacher's computer; a token, not a cookie, says who calls. */
const OPEN_TO_PAGES = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, POST, PUT, DELETE',
  'access-control-allow-headers':
    'authorization, content-type, x-admin-key, x-operation-id, x-parent-token, x-school-id',
  'access-control-max-age': '600',
}

const started = table<{ id: string }>('started-family')

const api = createApi(families.flatMap(({ routes }) => routes))

export async function startCloud(options: CloudOptions = {}): Promise<Cloud> {
  const { port = 0, host = '127.0.0.1', dataDir, adminKey } = options
  const folder = dataDir ?? mkdtempSync(join(tmpdir(), 'cloud-'))
  const file = join(folder, 'tables.jsonl')
  const settings: CloudSettings = { adminKey, passwordCost: dataDir ? 2 ** 14 : 2 }
  const heard: HeardRequest[] = []
  let store = openStore(file)
  let clockAhead = 0

  const withWorld: WithWorld = (work) =>
    store.transact((db) => work({ db, settings, now: Date.now() + clockAhead }))
  withWorld(addStartData)

  const switchboard = createSwitchboard()
  const control = createControl(switchboard.switches, withWorld)
  const answerControl = createControlPage(control, switchboard.state, withWorld)

  async function answerApi(request: IncomingMessage, url: URL, bytes: Buffer): Promise<Answer | 'hang up'> {
    const method = request.method ?? 'GET'
    const path = url.pathname.slice(API_PATH.length)
    const header = (name: string) => String(request.headers[name] ?? '')
    heard.push({
      method,
      path,
      accountId: withWorld((world) => liveSession(world, tokenOf({ header })))?.accountId,
    })
    if (heard.length > MOST_HEARD) heard.shift()
    const form = await readForm(header('content-type'), bytes)
    return switchboard.pass(path, () => {
      try {
        const body = form ?? (bytes.length > 0 ? parseBody(bytes.toString()) : {})
        const asked = { method, path, header, query: url.searchParams, body }
        return withWorld((world) => api(asked, world))
      } catch (error) {
        return failureAnswer(error)
      }
    })
  }

  async function answerPage(request: IncomingMessage, url: URL, bytes: Buffer): Promise<Answer | 'hang up'> {
    if (request.method === 'OPTIONS') return plain(204, '')
    if (url.pathname.startsWith(`${API_PATH}/`)) return answerApi(request, url, bytes)
    if (url.pathname.startsWith(MEDIA_PATH)) return withWorld(({ db }) => servePicture(db, url.pathname))
    if (url.pathname !== MANIFEST_PATH) return plain(404, '没有这个页面')
    return switchboard.pass(MANIFEST_PATH, () => json(200, newestApp(cloud.knownAs)))
  }

  const server = await listen({ port }, async (request, body, bytes) => {
    const url = new URL(request.url ?? '/', 'http://cloud')
    if (url.pathname === '/') return redirect(CONTROL_PATH)
    if (url.pathname.startsWith(CONTROL_PATH)) return answerControl(request, url.pathname, body)
    const answer = await answerPage(request, url, bytes)
    return answer === 'hang up' ? answer : { ...answer, headers: { ...answer.headers, ...OPEN_TO_PAGES } }
  })

  const origin = `http://${host}:${server.place.port}`
  const cloud: Cloud = {
    origin,
    knownAs: options.knownAs ?? origin,
    controlAddress: origin + CONTROL_PATH,
    control,
    settings,
    withWorld,
    heard,
    setTime(time) {
      clockAhead = time - Date.now()
    },
    restart() {
      store = openStore(file)
    },
    async close() {
      control.goSilent(false)
      await server.close()
      if (!dataDir) rmSync(folder, { recursive: true, force: true })
    },
  }
  return cloud
}

/** A disk from before a family was written gets that family's rows too. */
function addStartData(world: World): void {
  for (const { name, startData } of families) {
    if (!startData || world.db(started).get(name)) continue
    startData(world)
    world.db(started).put({ id: name })
  }
}

/** One version ahead of the stand-in phone app. There is no package behind the address. */
function newestApp(address: string): object {
  const apkUrl = `https://${new URL(address).host}/static/pe/app.apk`
  return { versionCode: 2, versionName: '1.1.0', notes: '示例更新说明', apkUrl }
}
