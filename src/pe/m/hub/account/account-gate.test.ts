/*
 * Checks how the account gate, the owner scope, the epochs and the cover of the page act together
 * when a teacher leaves, returns or changes. `openPage` joins the services on a simulated phone
 * whose clock moves only when a test advances it. The tests then hide, show or focus the tab, or
 * alter the app's answers, and compare what is covered, what still holds and which addresses were
 * opened.
 */
import { expect, test } from 'vitest'
import { signedIn, type TestApp, type TestTab, testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { createHubBus } from '../hub-bus.ts'
import type { HubServices } from '../hub-services.ts'
import { createAccountGate } from './account-gate.ts'
import { createEpochs } from './epochs.ts'
import { createOwnerScope, OWNER_REFUSAL } from './owner-scope.ts'
import { guardReturns } from './return-guard.ts'
import { createShellBridge } from './shell-bridge.ts'
import { createSurroundings } from './surroundings.ts'
import { createTeacherContext } from './teacher-context.ts'

/**
 * Without an `app` the tab is a plain browser. The services are added to `hub` one after another,
 * as later ones are given the same object. The bridge's callback names `gate` before it exists, so
 * nothing may invalidate the account until the gate has been created.
 */
function openPage(app: TestApp | undefined, { address, hidden }: { address?: string; hidden?: true } = {}) {
  const phone = testPhone(app ? { app } : {})
  const tab = phone.openTab(address ? { address } : {})
  if (hidden) tab.hide()
  const { env } = tab
  const hub = { bus: createHubBus() } as HubServices
  hub.surroundings = createSurroundings(env)
  hub.pairs = { rawText: () => null, token: () => '' } as HubServices['pairs']
  hub.witnesses = { ensureReady: async () => undefined } as HubServices['witnesses']
  hub.scope = createOwnerScope(env, hub)
  hub.epochs = createEpochs(hub)
  hub.bridge = createShellBridge(env, () => gate.invalidate())
  const gate = createAccountGate(env, hub)
  hub.account = gate
  // Holds the last call of `cover` or `uncover`, which is all that the tests need to know of the
  // screen.
  const screen = { covered: false }
  guardReturns(env, hub, gate, {
    cover: () => (screen.covered = true),
    uncover: () => (screen.covered = false),
    hasOwnReport: () => false,
    focusInOwnReport: () => false,
  })
  return { phone, tab, hub, gate, screen, watch: createTeacherContext(hub) }
}

test.each<[string, (tab: TestTab) => void, (tab: TestTab) => void]>([
  ['to the app', (tab) => tab.hide(), (tab) => tab.show()],
  ['to a page that was kept', (tab) => tab.freeze(), (tab) => tab.thaw()],
])('the same teacher comes back %s: what began before goes on', async (_, leave, comeBack) => {
  // Replies take 20 ms, so there is a span in which the page is back but the teacher is not yet
  // confirmed.
  const { phone, tab, hub, gate, screen, watch } = openPage(testApp({ replyMs: 20 }))
  const first = gate.verifyNativeAccount()
  await phone.clock.advance(20)
  await first
  const operation = hub.epochs.snapshot()
  const heard: string[] = []
  const teacher = watch({ returned: () => heard.push('returned'), gone: () => heard.push('gone') })

  tab.blur()
  leave(tab)
  // While the teacher is away the operation is suspended, not lost: the same snapshot holds again
  // after the return.
  expect([screen.covered, hub.epochs.holds(operation), teacher.state()]).toEqual([true, false, 'checking'])
  expect(() => hub.scope.required()).toThrow(OWNER_REFUSAL)
  // Asked while the answer is still open; the promise has to wait for the check after the return.
  const same = teacher.same()
  comeBack(tab)
  tab.focus()
  // 60 ms leave room for up to three replies of 20 ms in a row.
  await phone.clock.advance(60)

  expect(await same).toBe(true)
  expect([screen.covered, hub.epochs.holds(operation), teacher.state()]).toEqual([false, true, 'same'])
  expect(heard).toEqual(['returned'])
  // No address was opened, so the page went on without a reload.
  expect(tab.addresses).toEqual([])
})

test.each([
  ['', false],
  [', though the page has asked for the account in the background', true],
])('another teacher starts the page afresh and sees nothing of the first%s', async (_, asks) => {
  const app = testApp()
  const { phone, tab, hub, gate, screen, watch } = openPage(app)
  await Promise.all([gate.verifyNativeAccount(), phone.clock.settle()])
  const operation = hub.epochs.snapshot()
  const heard: string[] = []
  watch({ returned: () => heard.push('returned'), gone: () => heard.push('gone') })

  tab.hide()
  // The account becomes `a2` while `s1` stays, so a different account alone must be enough to
  // start afresh.
  app.snapshot = signedIn('a2', 's1', 2)
  // In the second case the gate meets the new account while the page is still hidden; the outcome
  // has to be the same.
  if (asks) await Promise.all([gate.verifyNativeAccount(), phone.clock.settle()])
  tab.show()
  await phone.clock.settle()

  expect(hub.epochs.holds(operation)).toBe(false)
  // The cover stays on and `returned` is never heard, so nothing of the first teacher shows before
  // the page is opened anew.
  expect([screen.covered, heard]).toEqual([true, ['gone']])
  expect(tab.addresses).toEqual(['https://localhost/pe/m/index.html'])
})

test('a page that is hidden when it begins shows nothing until its teacher is confirmed', async () => {
  const app = testApp()
  const { phone, tab, gate, screen } = openPage(app, { hidden: true })
  await Promise.all([gate.verifyNativeAccount(), phone.clock.settle()])
  app.snapshot = signedIn('a2', 's1', 2)
  // The check while hidden has succeeded, yet that alone does not uncover the page.
  expect(screen.covered).toBe(true)
  tab.show()
  await phone.clock.settle()
  expect([screen.covered, tab.addresses]).toEqual([true, ['https://localhost/pe/m/index.html']])
})

test('the app withdraws the teacher: the page is covered and its next check reloads it', async () => {
  const { phone, tab, hub, gate, screen } = openPage(testApp(), {
    address: 'https://localhost/pe/m/analysis.html',
  })
  await Promise.all([gate.verifyNativeAccount(), phone.clock.settle()])
  // The same event with an additional member must not count as a withdrawal, which the uncovered
  // screen shows; the bare event below does.
  tab.push({ event: 'analysisScopeInvalidated', more: 1 })
  await phone.clock.settle()
  expect(screen.covered).toBe(false)
  tab.push({ event: 'analysisScopeInvalidated' })
  await phone.clock.settle()
  // The withdrawal covers the page and empties the stored scope at once, while the reload waits
  // for the next check, set off here by the focus.
  expect([screen.covered, hub.scope.stored()]).toEqual([true, ''])
  tab.focus()
  await phone.clock.advance(1)
  expect(tab.addresses).toEqual(['https://localhost/pe/m/analysis.html'])
})

// Each row gives a change to the app, the time until the refusal and its message. Silence lasts
// the full 8000 ms. An app that keeps starting is given up after 15 requests with 14 rests between
// them, 4900 ms. The lapsed account passes the tests of phase and role and is refused only when it
// is accepted, hence its other message.
test.each<[string, (app: TestApp) => void, number, string]>([
  [
    'no answer',
    (app) => Object.assign(app.methods, { status: () => undefined }),
    8000,
    '账号检查超时，请返回工作台重试',
  ],
  [
    'signed out',
    (app) => Object.assign(app.snapshot, { phase: 'signedOut', account: null }),
    0,
    '教师账号已退出或学校未确认，请重新登录',
  ],
  [
    'a parent',
    (app) => Object.assign(app.snapshot.account ?? {}, { role: 'parent' }),
    0,
    '教师账号已退出或学校未确认，请重新登录',
  ],
  [
    'for ever starting',
    (app) => Object.assign(app.snapshot, { phase: 'booting' }),
    14 * 350,
    '教师账号已退出或学校未确认，请重新登录',
  ],
  [
    'a lapsed account',
    (app) => Object.assign(app.snapshot.account ?? {}, { expiresAt: 1 }),
    0,
    '账号状态无法确认，请返回工作台重新检查',
  ],
])('refuses %s', async (_, change, ms, message) => {
  const app = testApp()
  change(app)
  const { phone, hub, gate } = openPage(app)
  // Both handlers are attached before the clock moves, so the rejection is never left unhandled.
  const failure = gate.verifyNativeAccount().then(
    () => 'verified',
    (error: Error) => error.message,
  )
  await phone.clock.advance(ms)
  expect(await failure).toBe(message)
  // A refused check must leave neither a verified account nor a stored scope behind.
  expect([hub.epochs.verified, hub.scope.stored()]).toEqual([false, ''])
})

test('waits while the app starts, and asks once for callers that come together', async () => {
  const app = testApp()
  let asked = 0
  app.methods['status'] = () => {
    asked += 1
    // Requests one to three hear `booting` and the fourth `offline`, which counts as signed in.
    // That makes three rests, 3 × 350 = 1050 ms.
    return { snapshot: { ...app.snapshot, phase: asked < 4 ? 'booting' : 'offline' } }
  }
  const { phone, gate, hub } = openPage(app)
  const both = Promise.all([gate.verifyNativeAccount(), gate.verifyNativeAccount(true)])
  await phone.clock.advance(3 * 350)
  await both
  // Four requests in all, not eight: the second caller shared the check under way, although it
  // passed `true`.
  expect([asked, hub.scope.required()]).toEqual([4, '["a1","s1"]'])
})

// Without the app there is nobody to ask: the scope is a fixed one, keys stay as they are, and
// losing the focus does not cover the page.
test('a plain browser needs no account', async () => {
  const { hub, gate, tab, screen } = openPage(undefined)
  await gate.verifyNativeAccount(true)
  tab.blur()
  expect([hub.scope.required(), hub.scope.ownedKey('pe-m-log'), screen.covered]).toEqual([
    'web-local',
    'pe-m-log',
    false,
  ])
})
