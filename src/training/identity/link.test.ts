/*
 * Runs the link from end to end in a simulated world: trainingPhone supplies the app, the cloud,
 * the network and a clock that the tests move by hand. A test bends the app's answers, the cloud's
 * routes or the network, opens a page, lets the clock run, and then reads relaunches, tokens,
 * vault records and request counts. Pages of one world share its storage, so a second launch finds
 * what the first has saved. The last test replaces the phone app with a workbench around the page.
 */
import { describe, expect, test, vi } from 'vitest'
import { signedIn } from '../../kit/env/test-env.ts'
import { createPageGuard } from '../page-kit/guard.ts'
import { PARENT_HOME } from '../routes/route-classes.ts'
import type { Router } from '../runtime/router/router.ts'
import { refusal } from '../testing/small-cloud.ts'
import { trainingPhone } from '../testing/test-training.ts'

/**
 * A link trades its ticket for a session here, so the count of these requests tells how many links
 * have reached the cloud.
 */
const EXCHANGE = 'POST /app-account/h5-exchange'
const STOPWATCH = '/packages/stopwatch/index'
const SCORES = '/pages/scores/index'
const LEAVES = '/packages/parent/leaves/index'
const MESSAGES = '/packages/notifications/index'
/**
 * The key names account a1 and school s1, so a record under it can be looked for again after a new
 * launch of the same teacher.
 */
const DRAFT = 'pe-training-draft:a1:s1:laps'

interface Renewal {
  /** The cloud gives no new session until the parent has gone to this page. */
  cutUntil?: string
  /** The account that the app has by then. */
  accountId?: string
}

/** Launched on the scores tab with the cloud cut, and taken to the stopwatch by the page's guard. */
async function offlineLaunch() {
  const world = trainingPhone()
  world.app.snapshot.phase = 'offline'
  // The app still answers and reports an offline phase, while requests to the cloud fail; that
  // pair is what yields an offline session instead of a link.
  world.phone.network.trouble = () => ({ request: 'failed' })
  const page = world.open({ route: SCORES })
  await world.phone.clock.until(page.host.ensureAuthFromHost(SCORES))
  await world.phone.clock.settle()
  return { ...world, page }
}

describe('the link to the phone app', () => {
  test('opens the vault while the schools are read, once, and leaves the page that stands', async () => {
    const { open, app, cloud, phone } = trainingPhone()
    const keyOf = vi.spyOn(app.methods, 'trainingKey')
    // The exchange itself still works; the trouble is confined to the list of schools, which holds
    // the link halfway.
    phone.network.trouble = ({ url }) => (url.endsWith('/schools/mine') ? { reply: 500 } : undefined)
    const page = open({ route: SCORES })
    const landed = page.host.ensureAuthFromHost(SCORES)
    await phone.clock.settle()
    // Halfway through the link the vault is already open, but the token is not yet shown to pages:
    // the signals change when the link is complete.
    expect([page.vault.trainingStorageReady(), page.store.token.value]).toEqual([true, null])

    await phone.clock.until(landed)
    await phone.clock.settle()
    expect(page.gate.view.value).toMatchObject({ kind: 'strip', status: 'saved' })
    expect(keyOf).toHaveBeenCalledTimes(1)
    // Nothing had been linked before and the route is the one on the screen, so linkAndLand leaves
    // the page without a relaunch.
    expect(page.relaunches).toEqual([])

    await createPageGuard(page, {} as Router).check({ allowOffline: false, stands: () => true })
    expect(cloud.count('GET /schools/mine')).toBe(1)
  })

  test('shows the coach before long, though the app does not give the vault’s key', async () => {
    const { open, app, phone } = trainingPhone()
    app.methods['trainingKey'] = () => undefined
    const page = open()
    const began = phone.clock.now()
    await phone.clock.until(page.host.linkFromHost(true))
    // One question to the app may take 12 seconds, so a link that sat out the wait for the key
    // would break this limit of one second.
    expect(phone.clock.now() - began).toBeLessThan(1000)
    expect([page.store.token.value, page.gate.view.value.kind]).toEqual(['token-1', 'progress'])
  })

  test('three calls under way and a running save, when the session ends: one new link, the same route', async () => {
    const { launch, cloud, phone } = trainingPhone()
    const page = await launch({ route: SCORES })
    cloud.endSessions()
    const calls = Promise.allSettled([page.teamsApi.list(), page.athletesApi.list(), page.plansApi.list()])
    // Writes again whenever the vault reports a finished save, so that the session ends while
    // records are still on their way. The listener uses write before its declaration, which works
    // because it is not called until later.
    const stopWriting = page.vault.subscribeTrainingStorage(() => {
      if (page.vault.trainingStorageReady() && page.vault.trainingStorageStatus() === 'saved') write()
    })
    let written = 0
    const write = () => page.vault.trainingStorage.setItem(DRAFT, String(++written))
    write()
    // The calls under way are not repeated with the new token; their callers get the error and the
    // relaunched page reads afresh.
    expect(await calls).toMatchObject(Array(3).fill({ reason: { kind: 'session_expired' } }))
    stopWriting()
    await phone.clock.settle()

    // One exchange belongs to the launch and one to the three refusals together; a link for each
    // refusal would make four.
    expect(cloud.count(EXCHANGE)).toBe(2)
    expect(page.relaunches).toEqual([SCORES])
    // The number written last must be there, which shows that closing the vault for the new link
    // lost no late write.
    expect(page.vault.trainingStorage.getItem(DRAFT)).toBe(String(written))
  })

  test('keeps the token after a 401 while the vault cannot be saved', async () => {
    const { launch, cloud } = trainingPhone()
    const page = await launch()
    page.trouble.database = true
    page.vault.trainingStorage.setItem(DRAFT, 'unsaved')
    cloud.endSessions()
    // handle401For closes the vault before it drops the teacher. The close fails here, so
    // dropTeacher is not reached and token-1 stays, together with the unsaved record.
    await expect(page.teamsApi.list()).rejects.toMatchObject({ kind: 'unknown' })
    expect(page.store.token.value).toBe('token-1')
    expect(page.vault.trainingStorage.getItem(DRAFT)).toBe('unsaved')
  })

  test('times without the cloud, sends nothing, and comes back by itself once the page may be left', async () => {
    const { page, phone, app } = await offlineLaunch()
    // An offline result lands on the stopwatch, not on the scores that were asked for.
    expect(page.relaunches).toEqual([STOPWATCH])
    page.vault.trainingStorage.setItem(DRAFT, 'offline')
    // Taken before the refused call and compared after the minute below, so it covers both:
    // neither the call nor the recovery may send a request.
    const sent = phone.network.sent.length
    await expect(page.teamsApi.list()).rejects.toMatchObject({ kind: 'offline_session' })

    app.snapshot.phase = 'signedIn'
    phone.network.trouble = () => undefined
    // The app and the cloud are well again, yet a whole minute brings no link, because no guard
    // has allowed the page to be left.
    await phone.clock.advance(60_000)
    expect(phone.network.sent).toHaveLength(sent)

    page.host.setAutoRecoveryGuard(() => true)
    await phone.clock.advance(3000)
    expect(page.host.getLinkState()).toMatchObject({
      phase: 'online',
      attempt: 0,
      nextRetryAt: null,
      returnTo: null,
    })
    // The recovery returns to the route that was asked for first, not to the stopwatch where the
    // teacher has been meanwhile.
    expect(page.relaunches).toEqual([STOPWATCH, SCORES])
    expect(page.vault.trainingStorage.getItem(DRAFT)).toBe('offline')
  })

  test('tries again ever more slowly', async () => {
    const { launch, app, phone } = trainingPhone()
    // This answer is none of the codes that end a sign-in, so the failure counts as passing and
    // the link is tried again.
    app.methods['status'] = () => 'ACCOUNT_UNAVAILABLE'
    const { host } = await launch()
    const waits: number[] = []
    // Reads how far off the next try is, then moves the clock by just that much, so the try runs,
    // fails and sets the next wait. The waits grow to 30 seconds and stay there.
    while (waits.length < 6) {
      waits.push((host.getLinkState().nextRetryAt ?? 0) - phone.clock.now())
      await phone.clock.advance(waits.at(-1) ?? 0)
    }
    expect(waits).toEqual([3000, 6000, 12_000, 20_000, 30_000, 30_000])
  })

  test('holds the rescue dialog of a revoked grant until its records are saved', async () => {
    const { page, phone, app, launch } = await offlineLaunch()
    // With the database out of order the record exists in memory alone, so the rescue cannot
    // finish and its dialog has to stay.
    page.trouble.database = true
    page.vault.trainingStorage.setItem(DRAFT, 'laps')
    app.snapshot = { ...app.snapshot, phase: 'signedOut', account: null }
    // Leaving the tab and coming back makes the page notice that the app has signed out.
    page.tab.hide()
    page.tab.show()
    await phone.clock.settle()
    await page.gate.rescue()
    expect(page.gate.view.value).toMatchObject({
      kind: 'rescue',
      error: '本机记录存储无法打开，请检查空间后重试',
    })
    // Ordinary reading is refused once the grant is revoked; copying from the dialog remains as
    // the way to the unsaved records.
    expect(() => page.vault.trainingStorage.getItem(DRAFT)).toThrow('授权已失效')
    await page.gate.copyRecords()
    expect(page.clipboard).toEqual([JSON.stringify({ [DRAFT]: 'laps' })])

    page.trouble.database = false
    await page.gate.rescue()
    expect(page.gate.view.value).toEqual({ kind: 'nothing' })
    // The same account and school sign in again under revision 2. The record is found, so the
    // vault does not depend on the revision.
    app.snapshot = signedIn('a1', 's1', 2)
    phone.network.trouble = () => undefined
    expect((await launch()).vault.trainingStorage.getItem(DRAFT)).toBe('laps')
  })

  test('takes a parent from a teacher’s route to their own after one link', async () => {
    const { launch, app, cloud, phone } = trainingPhone()
    if (app.snapshot.account) app.snapshot.account.role = 'parent'
    const page = await launch()
    // The parent is already linked by the launch, so ensureAuthFromHost sees the wrong route at
    // once and relaunches without a second exchange.
    await page.host.ensureAuthFromHost('/pages/training/index')
    expect(page.relaunches).toEqual(['/packages/parent/index'])
    expect(cloud.count(EXCHANGE)).toBe(1)
    expect(phone.storage.get('pe-app-active-role')).toBe('parent')
  })

  // A row gives the route, what changes during the renewal, and the relaunches expected. An empty
  // list means that the page stays, which outlastsLink grants to the same parent on a family
  // route; another parent, or the page of messages, is relaunched.
  test.each([
    ['the same parent', LEAVES, {}, []],
    ['the same parent, who has gone back meanwhile', LEAVES, { cutUntil: PARENT_HOME }, []],
    ['another parent', LEAVES, { accountId: 'p2' }, [LEAVES]],
    ['the same parent, on the page of messages', MESSAGES, {}, [MESSAGES]],
  ])('after a 401 a page stands for %s', async (_, route, { cutUntil, accountId }: Renewal, relaunches) => {
    const { launch, app, cloud, phone } = trainingPhone()
    if (app.snapshot.account) app.snapshot.account.role = 'parent'
    const page = await launch({ route })
    cloud.routes['GET /parent/children'] = () => refusal(401)
    if (app.snapshot.account && accountId) app.snapshot.account.accountId = accountId
    // Cuts the exchange alone, so the link keeps failing until the address has been changed below.
    const cut = ({ url }: { url: string }) =>
      url.endsWith('/h5-exchange') ? ({ request: 'failed' } as const) : undefined
    if (cutUntil) phone.network.trouble = cut
    const [{ identity }, token] = [page, page.identity.tokenStorage.getStorageSync('parentToken') ?? '']
    await expect(page.parentApi.children(token)).rejects.toMatchObject({ kind: 'session_expired' })
    await phone.clock.advance(2000)
    // The route is changed while the link is still being tried. No relaunch may follow, since
    // outlastsLink looks at the route on the screen after the link, not at the one where the 401
    // came.
    if (cutUntil) page.tab.env.page.rewriteAddress(`#${cutUntil}`)
    phone.network.trouble = () => undefined
    await phone.clock.advance(5000)
    // The launch took token-1, so a higher number proves that the token was renewed and not merely
    // kept.
    expect(identity.tokenStorage.getStorageSync('parentToken')).toMatch(/^token-[2-9]$/)
    expect(page.relaunches).toEqual(relaunches)
  })

  test('throws away an exchange during which the app changed its account', async () => {
    const { launch, app, cloud } = trainingPhone()
    const exchange = cloud.routes[EXCHANGE]
    // Changes the account in the middle of the exchange, after the link has asked the app who is
    // signed in. The cloud's reply is still a good one, so the link must notice the change by
    // itself.
    cloud.routes[EXCHANGE] = (call) => {
      app.snapshot = signedIn('a2', 's1', 2)
      return exchange?.(call) ?? refusal(500)
    }
    const page = await launch()
    expect(page.host.getLinkState()).toMatchObject({ phase: 'blocked', reason: 'signed_out' })
    expect(page.identity.owner()).toBeUndefined()
  })

  test('signs out for good, with the vault saved', async () => {
    const { launch, app } = trainingPhone()
    app.methods['logout'] = () => ({ snapshot: { phase: 'signedOut' } })
    const page = await launch()
    page.vault.trainingStorage.setItem(DRAFT, 'last')
    expect(await page.host.logoutFromHost()).toBe(true)
    // Even a forced link is refused after the sign-out, though the app could be asked again.
    expect(await page.host.linkFromHost(true)).toEqual({ ok: false, reason: 'signed_out' })
    expect((await launch()).vault.trainingStorage.getItem(DRAFT)).toBe('last')
  })
})

test('framed by the workbench, it links, opens the vault after each link, and drops a read of the last school', async () => {
  const { launch, app, cloud, phone } = trainingPhone({ browser: true })
  const workbench = {
    status: async () => app.snapshot,
    open: async () => undefined,
    // The ticket names a1 and s1 as the snapshot does, and is good for two minutes of the
    // simulated clock.
    trainingTicket: async () => ({
      ok: true,
      ticket: 'ticket',
      expiresAt: phone.clock.now() + 120_000,
      accountId: 'a1',
      schoolId: 's1',
    }),
  }
  const page = await launch({ workbench })
  // A second link on top of the one from the launch: the vault has to be open and saved again
  // after it.
  await page.host.linkFromHost(true)
  await phone.clock.settle()
  expect(page.gate.view.value).toMatchObject({ kind: 'strip', status: 'saved' })

  // The school changes from s1 to s2 while the teams are being read. The empty list belongs to s1,
  // so the call must fail instead of handing it to the page.
  cloud.routes['GET /teams'] = () => {
    app.snapshot = signedIn('a1', 's2', 2)
    return { data: [] }
  }
  await expect(page.teamsApi.list()).rejects.toMatchObject({
    kind: 'context_changed',
    message: '账号或学校已改变，请重新打开训练空间',
  })
})
