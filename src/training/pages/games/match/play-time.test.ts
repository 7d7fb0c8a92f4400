/*
 * Checks that a player's time on court is booked once and at its right length, and that a match
 * shows what the cloud really counted. Two cases drive the tracker directly and the others go
 * through a match session, on a test phone with its own clock, network and cloud. Each case moves
 * the clock, disturbs the link, the app or a reply, and then looks at what the cloud heard, what
 * the outbox still holds or what the session shows. Routes are set before the session calls that
 * need them.
 */
import { expect, test } from 'vitest'
import { createOverlays } from '../../../runtime/overlays/overlays.ts'
import { refusal } from '../../../testing/small-cloud.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { createPlayTimeTracker } from './play-time.ts'
import { createMatchSession } from './session.ts'

// The length is rounded to whole seconds and never goes below zero: 400 ms gives 0, 1500 ms gives
// 1.5 and so 2, and a phone clock set back by a minute gives -60, which becomes 0. The slash in
// the match id and the colon in the athlete id show that neither breaks the path or the storage
// key.
test.each([
  [400, 0],
  [1500, 2],
  [-60_000, 0],
])('a stint of %d ms that is settled twice waits once, as %d s', async (ms, deltaSeconds) => {
  const training = await trainingPhone().launch()
  let now = 1_000_000
  // The real outbox retains the intent while the replaced retry fails, so the stint is still there
  // to be inspected at the end.
  const services = {
    ...training,
    env: { ...training.env, clock: { ...training.env.clock, now: () => now } },
    outbox: { ...training.outbox, retryRecordIntent: () => Promise.reject(new Error('网络错误')) },
  }
  const tracker = createPlayTimeTracker(services, { userId: 'a1', schoolId: 's1' }, 'm/1')
  tracker.start('x:1')
  expect([...tracker.active().keys()]).toEqual(['x:1'])
  expect(() => tracker.start('x:1')).toThrow('请先结算该队员上一段出场时间')
  now += ms
  // Both calls start before either is awaited. The first removes the clock before its first wait,
  // so the second finds none and retains nothing. The first rejects with the network error, which
  // is why the results are only gathered, not awaited as successes.
  await Promise.allSettled([tracker.settle('x:1'), tracker.settle('x:1')])
  expect(tracker.active().size).toBe(0)
  expect(training.outbox.pendingRecordIntents()).toMatchObject([
    { path: '/matches/m%2F1/play-time', payload: { athleteId: 'x:1', deltaSeconds } },
  ])
})

// The player is on for 5 seconds before the session ends, and the ten minutes that follow must not
// be added.
test('a stint that a renewed link cut off is booked as long as it was, and the coach hears of it', async () => {
  const world = trainingPhone()
  const { clock } = world.phone
  world.cloud.routes['GET /matches/m1'] = () => ({ data: { id: 'm1', status: 'live' } })
  world.cloud.routes['POST /matches/m1/play-time'] = ({ body }) => ({
    data: { seconds: body['deltaSeconds'] },
  })
  const training = await world.launch()
  // One set of overlays serves both sessions, so the toast can be read whichever of them raised
  // it.
  const overlays = createOverlays(training.env.clock)
  const open = (current: () => boolean) =>
    createMatchSession({ ...training, overlays }, { userId: 'a1', schoolId: 's1' }, 'm1', current)
  let isShown = true
  const session = open(() => isShown)
  session.court.sendOn('x')
  await clock.advance(5000)
  world.cloud.endSessions()
  await clock.until(training.store.fetchTeams())
  await clock.advance(600_000)

  // The page is opened anew at this moment, but it was the old one that saw the vault open.
  isShown = false
  // The old session settles the clock although its page is no longer current. Its toast depends on
  // the linked teacher still being the owner, not on the page, so the coach is told. The new
  // session then has no stint left to post.
  await clock.until(session.resume())
  await clock.until(open(() => true).resume())
  const posts = world.cloud.heard.filter(({ name }) => name.endsWith('/play-time'))
  expect(posts.map(({ body }) => body)).toEqual([{ athleteId: 'x', deltaSeconds: 5 }])
  expect([session.court.onCourt.value.size, overlays.shown.toast.value?.text]).toEqual([
    0,
    '已换下并累计时长',
  ])
})

// The limit is two hours unseen. With 8 minutes of dark the stint is 60 + 480 + 60 = 600 seconds.
// With 121 minutes it ends where the dark began, so only the first 60 seconds count. Closing the
// app must change neither result, because the clock lives in the vault.
test.each([
  { dark: 8, app: 'open', seconds: 600 },
  { dark: 8, app: 'ended', seconds: 600 },
  { dark: 121, app: 'open', seconds: 60 },
  { dark: 121, app: 'ended', seconds: 60 },
  { dark: 121, app: 'ended, opened elsewhere and left', seconds: 60 },
])('a stint goes on in the dark, but not for hours: %o', async ({ dark, app, seconds }) => {
  const world = trainingPhone()
  const { clock } = world.phone
  world.cloud.routes['POST /matches/m1/play-time'] = ({ body }) => ({
    data: { seconds: body['deltaSeconds'] },
  })
  async function open() {
    const training = await world.launch()
    const services = { ...training, overlays: createOverlays(training.env.clock) }
    const session = createMatchSession(services, { userId: 'a1', schoolId: 's1' }, 'm1', () => true)
    await clock.until(session.resume())
    return { training, session }
  }
  let { training, session } = await open()
  session.court.sendOn('x')
  await clock.advance(60_000)
  training.tab.hide()
  // This resume, with the tab already hidden, is what lets the clock note since when it is unseen.
  // Without that mark a long absence would count as play.
  await clock.until(session.resume())
  await clock.advance(dark * 60_000)
  if (app !== 'open') {
    world.phone.crash()
    if (app !== 'ended') await clock.until((await world.launch()).host.prepareTrainingExit())
    ;({ training, session } = await open())
  } else {
    training.tab.show()
    await clock.until(session.resume())
  }
  await clock.advance(60_000)
  await clock.until(session.court.settlePlayer('x'))
  const posts = world.cloud.heard.filter(({ name }) => name.endsWith('/play-time'))
  expect(posts.map(({ body }) => body)).toEqual([{ athleteId: 'x', deltaSeconds: seconds }])
})

// A reply after 900 ms arrives within the wait, so nothing is left. One after 5000 ms does not,
// and the stint must still be in the outbox at the next launch.
test.each([
  { replyMs: 900, waiting: 0 },
  { replyMs: 5000, waiting: 1 },
])(
  'who leaves the application waits for a stint’s receipt, but not long: %o',
  async ({ replyMs, waiting }) => {
    const world = trainingPhone()
    const { clock } = world.phone
    world.cloud.routes['POST /matches/m1/play-time'] = () => ({ data: { seconds: 60 } })
    const training = await world.launch()
    const tracker = createPlayTimeTracker(training, { userId: 'a1', schoolId: 's1' }, 'm1')
    tracker.start('x')
    // The delay has to be in place before the stint is settled, since settling posts at once.
    world.phone.network.trouble = () => ({ reply: replyMs })
    tracker.settle('x').catch(() => undefined)
    const before = clock.now()
    expect(await clock.until(training.host.prepareTrainingExit())).toBe(true)
    expect(clock.now() - before).toBeLessThanOrEqual(2000)
    world.phone.network.trouble = () => undefined
    expect((await world.launch()).outbox.pendingRecordIntents()).toHaveLength(waiting)
  },
)

// The first attempt to end fails without a network but closes three stints at 60 seconds each.
// They stay that long while time runs on, and x plays another 5 seconds before the second attempt.
test('the end of a match stops every clock at once; times that wait go first, and a refused one keeps nothing open', async () => {
  const world = trainingPhone()
  const { clock, network } = world.phone
  const refused = new Set<unknown>()
  const match = { id: 'm1', status: 'live' }
  world.cloud.routes['GET /matches/m1'] = () => ({ data: match })
  world.cloud.routes['POST /matches/m1/end'] = () => {
    match.status = 'ended'
    throw new TypeError('The answer is lost')
  }
  world.cloud.routes['POST /matches/m1/play-time'] = ({ body }) =>
    refused.has(body['athleteId']) ? refusal(404) : { data: { seconds: body['deltaSeconds'] } }
  const training = await world.launch()
  const overlays = { ...createOverlays(training.env.clock), confirm: async () => true }
  const owner = { userId: 'a1', schoolId: 's1' }
  const session = createMatchSession({ ...training, overlays }, owner, 'm1', () => true)
  // Empties the cloud's log as it reads it. A stint appears as its seconds, the end of the match
  // as its route name, so one list shows the order of both.
  const calls = () => {
    const heard = world.cloud.heard.splice(0).filter(({ name }) => name.startsWith('POST /matches/m1'))
    return heard.map(({ name, body }) => body['deltaSeconds'] ?? name)
  }
  for (const id of ['x', 'y', 'z']) session.court.sendOn(id)
  await clock.advance(60_000)
  network.trouble = () => ({ request: 'failed' })
  await clock.until(session.end())
  expect(session.court.onCourt.value.size).toBe(0)

  await clock.advance(60_000)
  session.court.sendOn('x')
  await clock.advance(5000)
  network.trouble = () => undefined
  // A refusal for y leaves that stint in the outbox, yet the match must still end.
  refused.add('y')
  await clock.until(session.end())
  expect(calls()).toEqual([5, 60, 60, 60, 'POST /matches/m1/end'])
  expect(training.outbox.pendingRecordIntents()).toMatchObject([{ payload: { athleteId: 'y' } }])
  // The reply to the end was lost, so this status can only have come from the read that follows a
  // failed send.
  expect(session.match.value.value).toMatchObject({ status: 'ended' })
})

test('an event or its undoing whose reply was lost is in the count as soon as the cloud can be read', async () => {
  const world = trainingPhone()
  const { clock } = world.phone
  let points = 0
  let trouble: (() => Response) | undefined
  const noNetwork = () => {
    throw new TypeError('Failed to fetch')
  }
  // Changes the count first and then fails, as when the cloud has done the work but its answer
  // never arrives.
  const lose = (change: number) => () => {
    points += change
    return noNetwork()
  }
  world.cloud.routes['GET /matches/m1'] = () => trouble?.() ?? { data: { id: 'm1', status: 'live', points } }
  world.cloud.routes['POST /matches/m1/events'] = lose(2)
  world.cloud.routes['DELETE /matches/m1/events'] = lose(-2)
  const training = await world.launch()
  const overlays = createOverlays(training.env.clock)
  const owner = { userId: 'a1', schoolId: 's1' }
  const session = createMatchSession({ ...training, overlays }, owner, 'm1', () => true)
  const shown = () => session.match.value.value
  const reads = () => world.cloud.count('GET /matches/m1')
  // Recording brings the count to 2 and undoing brings it back to 0. The words of the failure stay
  // on screen because the read after it is silent.
  for (const [change, count] of [[session.record, 2] as const, [session.undo, 0] as const]) {
    await clock.until(change('x', 'pts2'))
    expect(shown()).toMatchObject({ points: count })
    expect(overlays.shown.toast.value?.text).toContain('重试')
  }

  const leave = session.keepReading()
  trouble = noNetwork
  await clock.until(session.record('x', 'pts2'))
  await clock.advance(9000)
  // The event is counted in the cloud but cannot be read yet, so the old 0 still shows. The
  // repeated reads raise no new toast.
  expect([shown(), overlays.shown.toast.value]).toMatchObject([{ points: 0 }, undefined])
  trouble = undefined
  await clock.advance(2000)
  expect(shown()).toMatchObject({ points: 2 })

  const quiet = reads()
  await clock.advance(9000)
  expect(reads()).toBe(quiet)
  // A 503 is an answer, so this load is not repeated: one read more and then quiet.
  trouble = () => refusal(503)
  await clock.until(session.load())
  await clock.advance(9000)
  expect(reads()).toBe(quiet + 1)
  trouble = noNetwork
  await clock.until(session.load())
  // Leaving while a repeat is due cancels it, so the failed load adds one read and no further one
  // follows.
  leave()
  await clock.advance(9000)
  expect(reads()).toBe(quiet + 2)
})
