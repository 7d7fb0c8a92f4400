/*
 * Exercises the shared stopwatch on simulated phones, where a test sets the time itself by
 * advancing the phone's clock. A phone opens tabs, pageOn builds a stopwatch on a tab, and a
 * second stopwatch on the same phone shows what was really stored rather than merely remembered.
 * The groups go from the course of one timing, through pages that are left or reloaded and storage
 * that refuses writes, to the question of who may go on with a timing. Hiding, freezing, closing
 * or crashing stands in for what a real phone does to a page, so the order of those calls and the
 * clock steps matters.
 */
import { describe, expect, test, vi } from 'vitest'
import { type TestPhone, type TestTab, testApp, testPhone } from '../../../../kit/env/test-env.ts'
import { instantNow } from '../tap-instant.ts'
import { createSharedStopwatch, type TimingOptions } from './shared.ts'

/**
 * Both messages are written out again instead of imported, so a changed text in the stopwatch
 * fails here.
 */
const SAVE_FAILED = '秒表状态保存失败，请勿离开当前页面'
const UNCONFIRMED = '请先确认当前教师账号、学校和电脑连接'

/** The stopwatch of a page; `scope` is what the hub says, and an empty one that it does not tell yet. */
function pageOn(tab: TestTab, options: TimingOptions = {}, hub?: { scope: string }) {
  // The scope is read at the moment of the call, so a test can change hub.scope halfway and the
  // same stopwatch sees it. An empty scope throws, which the stopwatch has to survive as "not
  // known yet".
  const formScope = () => {
    if (!hub?.scope) throw new Error('checking')
    return hub.scope
  }
  const stopwatch = createSharedStopwatch({
    env: tab.env,
    // Without a hub this yields undefined, a different case from a hub whose formScope throws: the
    // first leaves a timing detached, the second leaves its owner unconfirmed.
    hub: () => hub && { formScope },
    haptic: () => {},
  })
  stopwatch.serve(options)
  return stopwatch
}

/**
 * Gives a key and text pair that fits the session map, either to seed a new tab or to replace the
 * sign-in of an existing one.
 */
const signIn = (accountId: string): [string, string] => [
  'pe-m-account-scope.v1',
  JSON.stringify({ accountId, workspaceId: 's1', expiresAt: 4_000_000_000_000 }),
]

/** The page is loaded again in the same tab. */
function reload(phone: TestPhone, tab: TestTab): TestTab {
  // Closing comes first so that the old page can store its clock before the next one takes over
  // the session.
  tab.close()
  return phone.openTab({ session: tab.session })
}

/**
 * Sets the quota to exactly what is stored now, so what is there stays but a record that grows by
 * one lap no longer fits.
 */
const fill = (phone: TestPhone) => {
  phone.quota = [...phone.storage].reduce((sum, [key, text]) => sum + key.length + text.length, 0)
}

describe('one timing', () => {
  test('carries its round and laps into the result, which stays after it', async () => {
    const phone = testPhone()
    const onLap = vi.fn()
    const onStop = vi.fn()
    const beforeStart = () => 'round-1'
    const stopwatch = pageOn(phone.openTab(), { key: 'run', beforeStart, onLap, onStop })
    stopwatch.start('50米跑', 'run')
    await phone.clock.advance(7000)
    stopwatch.lap()
    await phone.clock.advance(500)
    stopwatch.lap(undefined, { lane: 3 })
    await phone.clock.advance(500)
    const result = stopwatch.stop()

    expect(result).toMatchObject({ ms: 8000, roundId: 'round-1', key: 'run', owner: 'web-local' })
    expect(result?.laps.map(({ ms, meta }) => [ms, meta])).toEqual([
      [7000, null],
      [7500, { lane: 3 }],
    ])
    // The page must receive the very lap that ends up in the result, so both places agree on time
    // and meta.
    expect(onLap).toHaveBeenLastCalledWith(
      7500,
      expect.objectContaining({ roundId: 'round-1' }),
      result?.laps[1],
    )
    expect(onStop).toHaveBeenCalledWith(8000, null, result)
    expect(stopwatch.running()).toBeNull()
    // A second tab has no memory of the timing, so an equal result here proves that it was stored
    // for the phone.
    expect(pageOn(phone.openTab()).lastResult()).toEqual(result)
    expect(stopwatch.elapsed()).toBe(0)
  })

  test.each([
    [
      'an error',
      {
        beforeStart: () => {
          throw new Error('请先核对名单')
        },
      },
      '请先核对名单',
    ],
    ['false', { beforeStart: () => false }, '本机草稿无法保存，计时未开始'],
  ])('does not start when the page refuses with %s', (_, options, message) => {
    // The key has to match the one passed to start, because beforeStart is asked only when the two
    // are equal.
    const stopwatch = pageOn(testPhone().openTab(), { key: 'run', ...options })
    expect(() => stopwatch.start('', 'run')).toThrow(message)
    expect(stopwatch.running()).toBeNull()
  })

  test('goes on after a pause, whoever asks for a start', async () => {
    const phone = testPhone()
    const stopwatch = pageOn(phone.openTab())
    stopwatch.start('50米跑', 'run')
    await phone.clock.advance(1000)
    stopwatch.pause()
    await phone.clock.advance(1000)
    stopwatch.start('跳远', 'jump')
    // The first start resumed the paused run, so this one meets a running timing and just reports
    // it. The label stays that of the first start: 跳远 is ignored.
    expect(stopwatch.start('跳远', 'jump')).toEqual({ resumed: true, label: '50米跑' })
    await phone.clock.advance(1000)
    // 1000 ms before the pause and 1000 ms after it make 2000; the second spent paused does not
    // count.
    expect(stopwatch.lap()).toMatchObject({ ms: 2000, key: 'run', resumed: true, needsReview: false })
  })

  test('ends at the moment when the end was asked for, but not before its last lap', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const stopwatch = pageOn(tab)
    stopwatch.start()
    await phone.clock.advance(1000)
    const asked = instantNow(tab.env.clock)
    await phone.clock.advance(4000)
    // The end was asked for at 1000 and confirmed at 5000; the passed ms wins over the later
    // clock.
    expect(stopwatch.stop(asked, 1000)?.ms).toBe(1000)
    stopwatch.start()
    await phone.clock.advance(1000)
    stopwatch.lap()
    // 400 lies before the lap at 1000, so the result is raised to 1000 and no lap is later than
    // the end.
    expect(stopwatch.stop(undefined, 400)?.ms).toBe(1000)
  })

  test('keeps overlapping fingers in the order in which they touched', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const onLap = vi.fn()
    const stopwatch = pageOn(tab, { onLap })
    stopwatch.start()
    const touchAfter = async (ms: number) => {
      await phone.clock.advance(ms)
      return stopwatch.holdLap(instantNow(tab.env.clock))
    }
    // The awaits run in order, so the fingers touch at 100, 120 and 140 ms.
    const [first, second, drag] = [await touchAfter(100), await touchAfter(20), await touchAfter(20)]
    drag.drop()
    await phone.clock.advance(20)
    // Lifting the second finger takes every held touch up to 120, hence the first one too, in
    // order of touch. The later take of the first then finds its touch gone and adds nothing, as
    // does that of the dropped drag.
    second.take()
    first.take()
    drag.take()
    await touchAfter(100)
    // The touch at 260 is still held; a pause counts held touches before it halts the clock.
    stopwatch.pause()
    expect(onLap.mock.calls.map(([ms]) => ms)).toEqual([100, 120, 260])
  })
})

describe('a page that is left', () => {
  test.each([
    ['running', 9000, true],
    ['paused', 3000, false],
  ])('finds its timing again %s after a reload', async (how, elapsedMs, needsReview) => {
    const phone = testPhone()
    const tab = phone.openTab()
    const stopwatch = pageOn(tab)
    stopwatch.start()
    await phone.clock.advance(3000)
    if (how === 'paused') stopwatch.pause()
    const next = reload(phone, tab)
    await phone.clock.advance(6000)
    // A running clock also counts the 6000 ms without a page, 3000 + 6000 = 9000, and is marked
    // for review because nobody watched it. A paused one stays at 3000 and needs no review.
    expect(pageOn(next).running()).toMatchObject({ running: how === 'running', elapsedMs, needsReview })
  })

  test('goes on after a look at another app, and says so once', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const onState = vi.fn()
    const stopwatch = pageOn(tab, { onState })
    stopwatch.start()
    tab.hide()
    await phone.clock.advance(6000)
    tab.show()
    expect(stopwatch.lap()).toMatchObject({ ms: 6000, needsReview: true })
    expect(onState.mock.calls.map(([type]) => type)).toEqual(['start', 'recover'])
  })

  test('drops what another page ended meanwhile', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const stopwatch = pageOn(tab)
    stopwatch.start()
    stopwatch.pause()
    tab.freeze()
    const other = phone.openTab({ session: tab.session })
    pageOn(other).stop()
    // Carries the other tab's removals over to the frozen tab's session, since a leftover record
    // there would be found again on return.
    for (const key of tab.session.keys()) if (!other.session.has(key)) tab.session.delete(key)
    tab.thaw()
    expect(stopwatch.running()).toBeNull()
  })

  test('finds its timing when the app has lost the session, but never another teacher’s', async () => {
    const phone = testPhone({ app: testApp() })
    pageOn(phone.openTab({ session: [signIn('a1')] })).start('50米跑', 'run')
    phone.crash()
    await phone.clock.advance(5000)
    expect(pageOn(phone.openTab({ session: [signIn('a2')] })).running()).toBeNull()
    const tab = phone.openTab({ session: [signIn('a1')] })
    // The lookup by a2 in between must not have harmed the record: a1 still finds it, with the
    // 5000 ms after the crash counted.
    expect(pageOn(tab).running()).toMatchObject({ label: '50米跑', elapsedMs: 5000, needsReview: true })
    pageOn(tab).discard()
    expect(pageOn(phone.openTab({ session: [signIn('a1')] })).running()).toBeNull()
  })
})

describe('a full storage', () => {
  test('loses no lap: the page hears of it, then the teacher, and memory is newer than what is stored', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const onLap = vi.fn()
    const stopwatch = pageOn(tab, { onLap })
    stopwatch.start()
    await phone.clock.advance(1000)
    stopwatch.lap()
    fill(phone)
    await phone.clock.advance(1000)
    // The throw comes after the lap was added in memory and the page was told, so a caller must
    // not repeat the lap.
    expect(() => stopwatch.lap()).toThrow(SAVE_FAILED)
    expect(stopwatch.unsaved()).toBe(true)
    tab.hide()
    await phone.clock.advance(1000)
    tab.show()
    // On return the stopwatch rebuilds from its unsaved record instead of the older stored one.
    // Otherwise the lap at 2000 would be lost and the result would hold two laps, not three.
    expect(() => stopwatch.lap()).toThrow(SAVE_FAILED)
    expect(onLap.mock.calls.map(([ms]) => ms)).toEqual([1000, 2000, 3000])
    expect(stopwatch.stop()?.laps).toHaveLength(3)
    expect(pageOn(reload(phone, tab)).lastResult()?.laps).toHaveLength(3)
  })

  test('that takes no result leaves the timing paused, to be ended again', async () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const set = vi.spyOn(tab.env.session, 'set').mockImplementation(() => {
      throw new Error('full')
    })
    // Session and phone storage both have to refuse, or the stopwatch would still find a place for
    // its record.
    phone.quota = 0
    const stopwatch = pageOn(tab)
    expect(() => stopwatch.start()).toThrow(SAVE_FAILED)
    await phone.clock.advance(1000)
    expect(() => stopwatch.stop()).toThrow('秒表结果保存失败，请核对后重试')
    await phone.clock.advance(1000)
    // The clock was paused before the result was written, so the second that passes after the
    // failed stop is not added.
    expect(stopwatch.running()).toMatchObject({ running: false, elapsedMs: 1000 })
    set.mockRestore()
    // The quota is still 0: a session that takes writes again is enough to end the timing.
    expect(stopwatch.stop()?.ms).toBe(1000)
  })
})

describe('whose timing it is', () => {
  /** A timing that teacher a1 started with computer c1, seen again by somebody. */
  async function seenBy(account: string | undefined, scope: string | undefined) {
    const phone = testPhone({ app: testApp() })
    const tab = phone.openTab({ session: [signIn('a1')] })
    pageOn(tab, {}, { scope: 'c1' }).start('50米跑', 'run')
    tab.close()
    const [key, text] = signIn(account ?? '')
    tab.session.set(key, text)
    const next = phone.openTab({ session: tab.session })
    return { phone, stopwatch: pageOn(next, {}, scope === undefined ? undefined : { scope }), next }
  }

  test.each([
    ['the same teacher', 'a1', 'c1', { running: true }, undefined],
    ['another teacher', 'a2', 'c1', { detached: false, unowned: false }, '此计时属于其他账号'],
    ['the same teacher at another computer', 'a1', 'c2', { detached: true }, '此计时属于其他账号'],
    ['a page without the hub', 'a1', undefined, { detached: true }, '此计时属于其他账号'],
    ['a page whose hub is still checking', 'a1', '', { detached: false }, UNCONFIRMED],
    ['nobody', undefined, 'c1', { detached: false }, UNCONFIRMED],
  ])('%s', async (_, account, scope, state, refusal) => {
    const { stopwatch } = await seenBy(account, scope)
    // Reading the state does not throw, even while the account is unconfirmed; the refusal comes
    // with the lap.
    expect(stopwatch.running()).toMatchObject(state)
    if (refusal) expect(() => stopwatch.lap()).toThrow(refusal)
    else expect(stopwatch.lap()).not.toBeNull()
  })

  test('stays the teacher’s own while the account is confirmed again', async () => {
    const phone = testPhone({ app: testApp() })
    const tab = phone.openTab({ session: [signIn('a1')] })
    const hub = { scope: 'c1' }
    const stopwatch = pageOn(tab, {}, hub)
    stopwatch.start()
    // From here the owner can't be confirmed, but a timing already found to be the teacher's own
    // stays usable, also across hide and show.
    hub.scope = ''
    tab.hide()
    await phone.clock.advance(3000)
    tab.show()
    await phone.clock.advance(1000)
    expect(stopwatch.lap()?.ms).toBe(4000)
    hub.scope = 'c1'
    expect(stopwatch.running()).toMatchObject({ running: true, laps: [{ ms: 4000 }] })
  })

  // Account and school; a third entry names the team. Detached needs the first two to match while
  // the team differs or is missing on one side.
  const A1 = ['a1', 's1']
  test.each([
    ['another team of the coach', [...A1, 't1'], [...A1, 't2'], true],
    ['a class of the coach', [...A1, 't1'], A1, true],
    ['a team, while a class is timed', A1, [...A1, 't1'], true],
    ['another coach of the team', [...A1, 't1'], ['a2', 's1', 't1'], false],
    ['the coach at another school', [...A1, 't1'], ['a1', 's2', 't1'], false],
  ])('%s: it is only ever given up, and only by its own teacher', async (_, owner, viewer, detached) => {
    const phone = testPhone()
    const tab = phone.openTab()
    pageOn(tab, { owner: JSON.stringify(owner) }).start('100米')
    const stopwatch = pageOn(reload(phone, tab), { owner: JSON.stringify(viewer) })
    // Compared exactly, so label, laps and time of a timing that can't be used here must not show
    // up in the state.
    expect(stopwatch.running()).toEqual({ foreignScope: true, unowned: false, detached, running: false })
    for (const use of [stopwatch.start, stopwatch.lap, stopwatch.stop, stopwatch.discard])
      expect(use).toThrow('此计时属于其他账号')
    expect(stopwatch.detached()?.timing.label).toBe(detached ? '100米' : undefined)
    if (!detached) return expect(() => stopwatch.archive('detached')).toThrow()
    stopwatch.archive('detached')
    expect(stopwatch.start()).toEqual({ started: true })
  })

  test('is not met again on a page that comes back after it was given up elsewhere', () => {
    const phone = testPhone()
    const tab = phone.openTab()
    const training = pageOn(tab, { owner: '["a1","s1","t1"]' })
    training.start('100米')
    // The open timing no longer fits the page's owner, so it is detached while still in memory.
    // Coming back has to forget it instead of trusting that memory.
    training.serve({ owner: '["a1","s1","t2"]' })
    tab.freeze()
    pageOn(phone.openTab({ session: tab.session }), { owner: '["a1","s1"]' }).archive('detached')
    tab.session.clear()
    tab.thaw()
    expect(training.running()).toBeNull()
  })

  test('needs somebody to belong to', () => {
    const tab = testPhone({ app: testApp() }).openTab()
    expect(() => pageOn(tab).start()).toThrow(UNCONFIRMED)
  })

  test('is put aside unread when it was started with another computer', async () => {
    const { phone, stopwatch, next } = await seenBy('a1', 'c2')
    // Taken before archiving, to show below that the text is moved unchanged and not written anew.
    const original = [...next.session.values()].find((text) => text.includes('50米跑'))
    // A refused archive must leave the timing in place, since the next call still has to find it.
    expect(() => stopwatch.archive('unowned')).toThrow('只有未归属的旧计时可封存')
    const key = stopwatch.archive('detached')
    expect(key).toMatch(/-detached:\d+-[0-9a-z]{6}$/)
    expect(phone.storage.get(key)).toBe(original)
    expect(stopwatch.running()).toBeNull()
    expect(stopwatch.start()).toEqual({ started: true })
  })
})
