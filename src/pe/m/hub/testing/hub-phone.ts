/*
 * Builds the test world: a simulated phone with its app, and a teaching computer that answers the
 * phone's HTTP calls in the same process. A call from a page goes through `testPhone` to
 * `computer.answer`, then into the hub API and the workspace of whoever is signed in. The computer
 * runs on the phone's clock. Tests steer it by changing fields such as `books`, `owner` or
 * `answer`, which are read while a call is handled.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Refusal } from '../../../../../stand-ins/common/refusal.ts'
import { createHubApi, hubPath } from '../../../../../stand-ins/computer/hub-api.ts'
import { openDevice } from '../../../../../stand-ins/computer/identity/device.ts'
import { makeSchool } from '../../../../../stand-ins/computer/school/school.ts'
import { openWorkspace } from '../../../../../stand-ins/computer/workspace.ts'
import { defaultOwner } from '../../../../../stand-ins/owners.ts'
import { createStorageWitnesses } from '../../../../../stand-ins/phone-app/storage-witnesses.ts'
import type { HttpCall } from '../../../../kit/env/app-shell.ts'
import { type PhoneOptions, type TestApp, testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { guardReturns } from '../account/return-guard.ts'
import { noGuardScreen } from '../account/return-guard-screen.ts'
import { createServices, type Services } from '../create-services.ts'
import type { OwnerIds } from '../records.ts'

const HOST = 'http://192.168.1.20:8765'

/** The teacher's computer, without a network between it and the phone. */
export function testComputer(now: () => Date, origin = HOST) {
  // A folder of its own keeps a second computer's device and workspace apart from those of the
  // first.
  const folder = mkdtempSync(join(tmpdir(), 'hub-computer-'))
  const device = openDevice(folder)
  const school = makeSchool(now())
  const workspaceOf = (owner: OwnerIds) => openWorkspace(owner, { folder, school, device, now })
  const workspace = workspaceOf(defaultOwner)
  const computer = {
    origin,
    device,
    school,
    inbox: workspace.inbox,
    points: workspace.books.points,
    entrance: workspace.books.entrance,
    staging: workspace.staging,
    /** Null: nobody is signed in. */
    owner: defaultOwner as OwnerIds | null,
    capabilities: { entranceSnapshotKey: 1, localTransferReceipts: 1 } as Record<string, unknown>,
    /** Records are booked as soon as they are there. */
    books: true,
    get address() {
      return `${computer.origin}/m/index.html?t=${device.token}`
    },
    async answer(call: HttpCall): Promise<{ status: number; data: unknown }> {
      const url = new URL(call.url)
      if (url.origin !== computer.origin) throw new Error('Nobody is there')
      // The lookup below goes by exact key, so the names are brought to lower case whatever the
      // caller's spelling.
      const headers = Object.fromEntries(
        Object.entries(call.headers).map(([name, text]) => [name.toLowerCase(), text]),
      )
      try {
        const name = url.pathname.slice(hubPath.length)
        await workspace.inbox.ready
        const data = await api({
          method: call.method,
          name,
          query: url.searchParams,
          header: (header) => headers[header],
          body: call.data,
        })
        // The copy keeps phone and computer from sharing objects, as a real transfer would.
        return { status: 200, data: structuredClone(data) }
      } catch (error) {
        // A refusal is an answer with its own status and code; other errors are passed on to the
        // caller.
        if (!(error instanceof Refusal)) throw error
        return { status: error.status, data: { code: error.code, error: error.message } }
      }
    },
  }
  const api = createHubApi({
    device,
    school,
    capabilities: computer.capabilities,
    // The default owner gets the workspace opened above, the one whose `inbox` and books the tests
    // look at. Another owner gets one opened for the request over the same folder, and with nobody
    // signed in there is none.
    workspace: () => {
      const { owner } = computer
      if (!owner) return undefined
      const ours =
        owner.accountId === defaultOwner.accountId && owner.workspaceId === defaultOwner.workspaceId
      return ours ? workspace : workspaceOf(owner)
    },
    transferSpaceFull: () => false,
    recordsArrived: () => {
      if (computer.books) void workspace.inbox.settle()
    },
    now,
  })
  return computer
}

/** A phone with the app, near one computer. `open` starts a page that has not asked anybody anything yet. */
export function hubPhone(options: Omit<PhoneOptions, 'app' | 'http'> & { app?: Partial<TestApp> } = {}) {
  let witnesses = createStorageWitnesses()
  // An error thrown by the work becomes the string `HUB_STORAGE_CHANGED` instead of reaching the
  // caller.
  const protectedStorage = (work: () => object) => {
    try {
      return { accountRevision: app.snapshot.revision, ...work() }
    } catch {
      return 'HUB_STORAGE_CHANGED'
    }
  }
  const scope = () => {
    const { accountId = '', workspaceId = '' } = app.snapshot.account ?? {}
    return JSON.stringify([accountId, workspaceId])
  }
  // The test's own `methods` are spread after the two defaults, so a test can replace one of them
  // without losing the other.
  const app = testApp({
    ...options.app,
    methods: {
      hubStorageBindingRead: (by) =>
        protectedStorage(() => witnesses.read(scope(), by as Parameters<typeof witnesses.read>[1])),
      hubStorageBindingCommit: (change) =>
        protectedStorage(() => witnesses.commit(scope(), change as Parameters<typeof witnesses.commit>[1])),
      ...options.app?.methods,
    },
  })
  // The computer is made after the phone because it reads the phone's clock at once. This closure
  // therefore names a constant that is set one line later, and it looks up `answer` afresh at each
  // call.
  const phone = testPhone({ ...options, app, http: (call) => computer.answer(call) })
  const computer = testComputer(() => new Date(phone.clock.now()))

  const open = (address = 'https://localhost/pe/m/rollcall.html') => {
    const tab = phone.openTab({ address })
    // Holds what the page's pill showed last; a text without a style leaves the earlier style in
    // place.
    const pill = { text: '', style: '' }
    const hub: Services = createServices(tab.env, () => ({
      show: (text, style) => Object.assign(pill, { text, ...(style !== undefined && { style }) }),
    }))
    guardReturns(tab.env, hub, hub.account, noGuardScreen)
    return { tab, hub, pill }
  }
  return {
    app,
    phone,
    computer,
    open,
    /** The app's protected records are gone, as after a failed restore of the phone. */
    loseWitnesses() {
      // The app's methods read this variable when they are called, so the fresh set also takes
      // effect for pages already open.
      witnesses = createStorageWitnesses()
    },
    /** The work's result, with as much of the phone's time as it needs. */
    run: phone.clock.until,
    /** Opens a page on a phone that is paired with the computer. */
    async pair() {
      const page = open('https://localhost/pe/m/connection.html')
      await phone.clock.until(page.hub.account.verifyNativeAccount())
      await phone.clock.until(page.hub.pairing.connect(computer.address))
      return page
    },
  }
}
