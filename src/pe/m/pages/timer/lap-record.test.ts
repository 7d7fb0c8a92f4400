/*
 * Checks the lap record together with the real shared stopwatch, on a simulated phone with its own
 * clock, storage and quota. The stopwatch calls the record before a start and after each lap,
 * change or stop, and the tests read the result from the record's signal or from the stored text.
 * Tabs opened on one phone share its storage, which lets the cases cover reloads, other classes,
 * pages side by side and other owners.
 */
import { describe, expect, test } from 'vitest'
import { type TestPhone, type TestTab, testPhone } from '../../../../kit/env/test-env.ts'
import { createSharedStopwatch } from '../../timing/stopwatch/shared.ts'
import { createLapRecord, stopwatchKey } from './lap-record.ts'
import { readAddress } from './timer-address.ts'

/**
 * The name serves as both class name and class id, so class A gets the source ["A","A",""] that is
 * expected further down.
 */
const addressOf = (name: string) => `https://school.test/pe/m/timer.html?c=${name}&cid=${name}`

/** The timer page, open for a class, with the stopwatch on it. */
function openTimer(tab: TestTab) {
  const { source } = readAddress(tab.env.page.address())
  const stopwatch = createSharedStopwatch({ env: tab.env, hub: () => undefined, haptic: () => {} })
  const laps = createLapRecord({ env: tab.env, stopwatch, source })
  // The record takes a timing for its own only when the key matches the one made from its source.
  // Serving under another key would leave the list empty.
  const key = stopwatchKey(source)
  stopwatch.serve({
    key,
    businessContext: source,
    beforeStart: laps.begin,
    onLap: laps.follow,
    onState: laps.follow,
    onStop: laps.follow,
  })
  const start = () => stopwatch.start('正计时', key)
  /** The page says itself that its laps are not saved. */
  const lap = () => {
    try {
      stopwatch.lap()
    } catch {}
  }
  // Undefined when there is no current round, which differs from a round with an empty list.
  const times = () => laps.shown.value.current?.laps.map(({ ms }) => ms)
  return { stopwatch, laps, start, lap, times }
}

/**
 * Opening under another name plays a teacher who changes class in the same tab, with the session
 * kept.
 */
function reload(phone: TestPhone, tab: TestTab, name = 'A') {
  tab.close()
  return phone.openTab({ address: addressOf(name), session: tab.session })
}

describe('the laps of a run', () => {
  test('are there again after a reload, those too that a full phone did not take', async () => {
    const phone = testPhone()
    const tab = phone.openTab({ address: addressOf('A') })
    const { start, lap, laps, times } = openTimer(tab)
    start()
    // Laps are stored as totals since the start: 1000, then 1000 + 400 = 1400, and later 1400 +
    // 600 = 2000.
    for (const ms of [1000, 400]) {
      await phone.clock.advance(ms)
      lap()
    }
    // The record puts its own saving off with a zero delay. Settling the clock lets that happen
    // before the quota drops, so that only the third lap meets a full phone.
    await phone.clock.settle()
    phone.quota = 0
    await phone.clock.advance(600)
    lap()
    await phone.clock.settle()
    expect([times(), laps.shown.value.unsaved]).toEqual([[1000, 1400, 2000], true])

    phone.quota = 5_000_000
    const next = openTimer(reload(phone, tab))
    expect(next.times()).toEqual([1000, 1400, 2000])
    // Stopping must not add the end as a fourth lap where laps were pressed.
    next.stopwatch.stop()
    expect(next.times()).toEqual([1000, 1400, 2000])
  })

  test('are the end alone where nobody pressed', async () => {
    const phone = testPhone()
    const { start, stopwatch, times } = openTimer(phone.openTab({ address: addressOf('A') }))
    start()
    // With no lap pressed, the time at the stop is the only one there is and stands as the result.
    await phone.clock.advance(8123)
    stopwatch.stop()
    expect(times()).toEqual([8123])
  })

  test('can be cleared in the middle, and the next ones count', async () => {
    const phone = testPhone()
    const tab = phone.openTab({ address: addressOf('A') })
    const { start, lap, laps, times } = openTimer(tab)
    start()
    await phone.clock.advance(1000)
    lap()
    // Holds the round as it was with one lap. Clearing it counts that one lap as cleared, so the
    // lap at 2000 ms, taken before the clearing, stays.
    const asked = laps.shown.value.current
    await phone.clock.advance(1000)
    lap()
    if (asked) laps.clear(asked)
    expect(times()).toEqual([2000])
    await phone.clock.settle()
    // The stopwatch still has both laps after the reload. The number of cleared ones is kept with
    // the round, and this hides the first again.
    expect(openTimer(reload(phone, tab)).times()).toEqual([2000])
  })

  test('need a phone that can keep them', () => {
    const phone = testPhone({ quota: 0 })
    const { start, stopwatch, laps } = openTimer(phone.openTab({ address: addressOf('A') }))
    // The record cannot store the new round and answers false before the start, so the stopwatch
    // refuses to run.
    expect(start).toThrow('本机草稿无法保存，计时未开始')
    expect([stopwatch.running(), laps.shown.value.unsaved]).toEqual([null, true])
  })
})

/** One run with one lap. */
async function run(phone: TestPhone, { start, stopwatch }: ReturnType<typeof openTimer>) {
  start()
  await phone.clock.advance(1000)
  stopwatch.lap()
  // The stop comes at 1010 ms, apart from the lap, so a stop wrongly taken as a lap would show up
  // as a second time.
  await phone.clock.advance(10)
  stopwatch.stop()
}

test('a round stays with its class and its day', async () => {
  const phone = testPhone()
  const tab = phone.openTab({ address: addressOf('A') })
  await run(phone, openTimer(tab))
  // Class B has no round of its own, yet it is told that the last timing belongs to class A and
  // sees that round among the earlier ones.
  const other = openTimer(reload(phone, tab, 'B'))
  expect(other.laps.shown.value).toMatchObject({
    current: undefined,
    elsewhere: { source: '["A","A",""]' },
    earlier: [{ laps: [{ ms: 1000 }] }],
  })
  expect(openTimer(phone.openTab({ address: addressOf('A') })).times()).toEqual([1000])
  // A full day later the same class finds nothing, as only rounds of the current day are shown.
  await phone.clock.advance(86_400_000)
  expect(openTimer(phone.openTab({ address: addressOf('A') })).laps.shown.value).toMatchObject({
    current: undefined,
    elsewhere: undefined,
    earlier: [],
  })
})

test('two pages side by side keep each other’s rounds, and old ones go by themselves', async () => {
  const phone = testPhone()
  // Both pages are open before either one runs, so each later writes without having seen the
  // other's round on opening. The order A, B, A shows that no write wiped out another.
  const [first, second] = ['A', 'B'].map((name) => openTimer(phone.openTab({ address: addressOf(name) })))
  if (!first || !second) return
  await run(phone, first)
  await run(phone, second)
  await run(phone, first)
  const stored = () => JSON.parse(phone.storage.get('pe-m-training-laps-v2') ?? '{}')
  // The third character of the source is the class letter, after the bracket and the quote.
  expect(stored().rounds.map(({ source }: { source: string }) => source.slice(2, 3))).toEqual(['A', 'B', 'A'])
  // After 31 days the next run leaves itself as the only stored round.
  await phone.clock.advance(31 * 86_400_000)
  await run(phone, second)
  expect(stored().rounds).toHaveLength(1)
})

test('a round handed over stays listed, and can be handed over again', async () => {
  const phone = testPhone()
  const tab = phone.openTab({ address: addressOf('A') })
  const timer = openTimer(tab)
  await run(phone, timer)
  const { current } = timer.laps.shown.value
  // The distance of 60 becomes the project 60米跑, and the handoff carries bare lap totals with the
  // class id and the time.
  expect(current && timer.laps.handOver(current, '60')).toBe(true)
  const handoff = () => JSON.parse(tab.session.get('pe-m-timer-handoff') ?? 'null')
  expect(handoff()).toEqual({ laps: [1000], project: '60米跑', cid: 'A', at: tab.env.clock.now() })

  // Removing the handoff plays one that has been used up or lost. The second run then turns the
  // first round into an earlier one, which still has its mark and project.
  tab.session.delete('pe-m-timer-handoff')
  await run(phone, timer)
  const [earlier] = timer.laps.shown.value.earlier
  expect(earlier).toMatchObject({ handed: true, project: '60米跑' })
  expect(earlier && timer.laps.handOver(earlier, '60')).toBe(true)
  expect(handoff().laps).toEqual([1000])
})

test('old records go without those of another teacher', async () => {
  // A round of the same day with another owner. The phone's clock is set to the real time as well,
  // so it is the owner and not the day that keeps this round off the list.
  const foreign = { id: 'r-x', source: '', owner: 'other', laps: [{ ms: 1, delta: 1, at: Date.now() }] }
  const text = JSON.stringify({ version: 1, activeId: null, rounds: [foreign] })
  const phone = testPhone({ now: Date.now(), local: { 'pe-m-training-laps-v2': text } })
  const timer = openTimer(phone.openTab({ address: addressOf('A') }))
  await run(phone, timer)
  // The second run makes the first one an earlier round, which gives the removal something to take
  // away.
  await run(phone, timer)
  expect(timer.laps.shown.value.earlier).toHaveLength(1)
  expect(timer.laps.removeEarlier()).toBe(true)
  expect(timer.laps.shown.value.earlier).toEqual([])
  // The current round survives the removal, and the stored text still holds the other owner's
  // round.
  expect(timer.times()).toEqual([1000])
  expect(phone.storage.get('pe-m-training-laps-v2')).toContain('"owner":"other"')
})
