import { mkdtempSync, rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { OwnerIds } from '../../src/pe/m/hub/records.ts'
import { Refusal } from '../common/refusal.ts'
import {
  type Answer,
  answerOrRefusal,
  isFromHere,
  listen,
  parseBody,
  plain,
  redirect,
} from '../common/server.ts'
import { createTrouble } from '../common/trouble.ts'
import { defaultOwner } from '../owners.ts'
import { siteFiles } from '../site-files.ts'
import { createSnapshots } from './analysis/snapshots.ts'
import type { EntranceStore } from './books/entrance-book.ts'
import type { PointsLedgers } from './books/points-book.ts'
import type { ScoreRow } from './books/score-book.ts'
import type { Attendance, Leave } from './books/student-book.ts'
import type { TeamBooks } from './books/team-book.ts'
import { type Control, createControl, type Settings } from './control.ts'
import { createDesk } from './desk/desk.ts'
import { createHubApi, hubPath } from './hub-api.ts'
import { openDevice } from './identity/device.ts'
import { type Impostor, startImpostor } from './identity/impostor.ts'
import type { ReceivedRecord } from './inbox.ts'
import { makeSchool, type School } from './school/school.ts'
import type { Transfer } from './transfers/staging.ts'
import { createWorkbench, type WorkbenchWorld } from './workbench/workbench.ts'
import { openWorkspace, type Workspace } from './workspace.ts'

export type { Control, Impostor, ReceivedRecord, School, Transfer }

export interface ComputerOptions {
  /** Any free port unless given. */
  port?: number
  /** The name under which phones reach this machine; `127.0.0.1` unless given. */
  host?: string
  /** Folder of the built site. */
  site?: string
  /** Where records, device key and pairing code are kept. Without it they go when the computer is closed. */
  dataDir?: string
  owner?: OwnerIds | null
  /** Where the workbench gets its tickets for the training tab. */
  cloud?: WorkbenchWorld['cloud']
  /** How long records wait until they are booked. */
  commitDelay?: number
  /** What the computer says it can do, where that differs from everything. */
  capabilities?: Record<string, unknown>
  now?: () => Date
}

/** A teacher's computer. */
export interface Computer {
  readonly origin: string
  readonly token: string
  /** Opens the phone's pages with their pairing code, as the computer's QR code does. */
  readonly pairingAddress: string
  readonly deskAddress: string
  /** Always on this machine's own address: only there does a page without encryption have named locks. */
  readonly fitnessDeskAddress: string
  /** The page that frames the training desk; on this machine's own address, where a page may encrypt. */
  readonly workbenchAddress: string
  /** Rosters, timetable, tests: plain data that may be changed at any time. */
  readonly school: School
  readonly control: Control
  /** What phones sent to the signed-in teacher, or to another one. */
  received(owner?: OwnerIds): ReceivedRecord[]
  transfers(owner?: OwnerIds): Transfer[]
  /** The signed-in teacher's points, with those booked before any phone came. */
  points(): PointsLedgers
  leaves(): Leave[]
  /** What all roll calls add up to for one student. */
  attendance(studentUid: string): Attendance
  /** The results that stand for a class, of every batch and project. */
  scores(domain: ScoreRow['domain'], classId: string): ScoreRow[]
  teams(): TeamBooks
  entrance(): EntranceStore
  /** Those who took over an address that the computer left. */
  readonly impostors: readonly Impostor[]
  close(): Promise<void>
}

const allCapabilities = {
  entranceSnapshotKey: 1,
  localTransferReceipts: 1,
  pointsRecovery: 1,
  rollcallRecovery: 1,
  fitnessRecovery: 1,
  entranceRecovery: 1,
  finalRecovery: 1,
}

export async function startComputer(options: ComputerOptions = {}): Promise<Computer> {
  const { host = '127.0.0.1', now = () => new Date() } = options
  const folder = options.dataDir ?? mkdtempSync(join(tmpdir(), 'computer-'))
  const device = openDevice(folder)
  const school = makeSchool(now())
  const trouble = createTrouble()
  const settings: Settings = {
    owner: options.owner === undefined ? defaultOwner : options.owner,
    commitDelay: options.commitDelay ?? 0,
    transferSpaceFull: false,
    analysisScope: 'fitness',
    assistantOpen: false,
  }
  const workspaces = new Map<string, Workspace>()
  const impostors: Impostor[] = []
  let closed = false

  const workspaceOf = (owner: OwnerIds): Workspace => {
    const key = JSON.stringify([owner.accountId, owner.workspaceId])
    const workspace = workspaces.get(key) ?? openWorkspace(owner, { folder, school, device, now })
    workspaces.set(key, workspace)
    return workspace
  }
  const signedIn = () => settings.owner && workspaceOf(settings.owner)
  const requireSignedIn = (): Workspace => {
    const workspace = signedIn()
    if (!workspace) throw new Refusal(409, 'HUB_ACCOUNT_REQUIRED', '请先登录教师账号并选择学校')
    return workspace
  }

  const isDue = ({ type }: { type: string }) => type !== 'class_tools' || settings.assistantOpen
  const scheduleBooking = () => {
    const workspace = signedIn()
    if (!workspace || settings.commitDelay === null) return
    setTimeout(() => {
      if (!closed && settings.commitDelay !== null) void workspace.inbox.settle(isDue)
    }, settings.commitDelay)
  }

  const answerHub = createHubApi({
    device,
    school,
    workspace: () => signedIn() ?? undefined,
    capabilities: { ...allCapabilities, ...options.capabilities },
    transferSpaceFull: () => settings.transferSpaceFull,
    recordsArrived: scheduleBooking,
    now,
  })
  const answerWorkbench = createWorkbench({ cloud: options.cloud, owner: () => settings.owner })
  const snapshots = createSnapshots({
    device,
    school,
    workspace: requireSignedIn,
    scope: () => settings.analysisScope,
    now,
  })
  const siteFile = options.site === undefined ? async () => undefined : siteFiles(options.site)

  const answer = async (request: IncomingMessage, body: string): Promise<Answer | 'hang up'> => {
    const url = new URL(request.url ?? '/', 'http://computer')
    const method = request.method ?? 'GET'
    if (url.pathname.startsWith(hubPath)) {
      const name = url.pathname.slice(hubPath.length)
      if ((await trouble.before()) === 'hang up') return 'hang up'
      await signedIn()?.inbox.ready
      const reply = await answerOrRefusal(() =>
        answerHub({
          method,
          name,
          query: url.searchParams,
          header: (header) => String(request.headers[header] ?? ''),
          body: parseBody(body),
        }),
      )
      return (await trouble.after(name)) === 'hang up' ? 'hang up' : reply
    }
    if (method === 'POST' && url.pathname === '/analysis/snapshot') {
      if ((await trouble.before()) === 'hang up') return 'hang up'
      await signedIn()?.inbox.ready
      const reply = await answerOrRefusal(() => snapshots.snapshot(parseBody(body)))
      return (await trouble.after('snapshot')) === 'hang up' ? 'hang up' : reply
    }
    // Whoever sits at the computer may read the pairing code; a phone has to scan it.
    if (url.pathname === '/')
      return redirect(`/m/index.html${isFromHere(request) ? `?t=${device.token}` : ''}`)
    if (url.pathname.startsWith('/desk/')) {
      if (!isFromHere(request)) return plain(403, '请在这台电脑上打开')
      if (url.pathname === '/desk/analysis-feed.json') return answerOrRefusal(snapshots.file)
      return answerDesk(request, url.pathname.slice('/desk/'.length), body)
    }
    const framing = isFromHere(request) ? await answerWorkbench(method, url.pathname) : undefined
    if (framing) return framing
    const path = url.pathname.startsWith('/m/') ? `/pe${url.pathname}` : url.pathname
    const file = /^\/(pe|training)\//.test(path) ? await siteFile(path) : undefined
    return file ?? plain(404, '没有这个页面')
  }

  let server = await listen({ port: options.port ?? 0 }, answer)
  const origin = () => `http://${server.place.address ?? host}:${server.place.port}`

  const control = createControl({
    device,
    school,
    trouble,
    settings,
    workspace: requireSignedIn,
    scheduleBooking,
    async move({ address, port = address ? server.place.port : 0, impostor = false } = {}) {
      const old = server
      old.leave()
      server = await listen({ port, address }, answer)
      if (!impostor) return
      const place = { port: old.place.port, address: old.place.address ?? (address && '127.0.0.1') }
      impostors.push(await startImpostor(place, device.identity))
    },
    now,
  })

  const computer: Computer = {
    get origin() {
      return origin()
    },
    get token() {
      return device.token
    },
    get pairingAddress() {
      return `${origin()}/m/index.html?t=${device.token}`
    },
    get deskAddress() {
      return `${origin()}/desk/`
    },
    get fitnessDeskAddress() {
      return `http://127.0.0.1:${server.place.port}/desk/fitness/`
    },
    get workbenchAddress() {
      return `http://127.0.0.1:${server.place.port}/start.html`
    },
    school,
    control,
    received: (owner) => (owner ? workspaceOf(owner) : requireSignedIn()).inbox.records(),
    transfers: (owner) => (owner ? workspaceOf(owner) : requireSignedIn()).staging.transfers(),
    points: () => requireSignedIn().books.points.ledgers(),
    teams: () => requireSignedIn().books.teams.books(),
    leaves: () => requireSignedIn().books.students.leaves(),
    attendance: (studentUid) => requireSignedIn().books.students.attendanceOf(studentUid),
    scores: (domain, classId) =>
      requireSignedIn().books.scores.find({ domain, classId, batchId: '', project: '' }),
    entrance: () => requireSignedIn().books.entrance.store(),
    impostors,
    async close() {
      closed = true
      trouble.silence(false)
      await Promise.all([server, ...impostors].map((each) => each.close()))
      if (options.dataDir === undefined) rmSync(folder, { recursive: true, force: true })
    },
  }
  const answerDesk = createDesk({
    control,
    state: () => ({
      port: server.place.port,
      pairingAddress: computer.pairingAddress,
      deviceId: device.identity.deviceId,
      settings,
      trouble: trouble.state,
      records: signedIn()?.inbox.records() ?? [],
      points: signedIn()?.books.points.ledgers() ?? { personal: [], groups: [] },
      todos: signedIn()?.books.notes.openTodos(school.todos) ?? [],
      teamResults: signedIn()?.books.teams.books().results ?? [],
      transfers: signedIn()?.staging.transfers() ?? [],
      impostors: impostors.map(({ place, heard }) => ({
        port: place.port,
        requests: heard.length,
        tokens: heard.filter(({ token }) => token).length,
        records: heard.filter(({ method }) => method === 'POST').length,
      })),
    }),
  })
  scheduleBooking()
  return computer
}
