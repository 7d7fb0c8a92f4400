/*
 * Compares the laps of the stopwatch with the wall time of the finger contacts that caused them.
 * Between contact and lap the tests put a blocked page, sleep, reloads, an account check, a clock
 * set forward or a full storage, and the times must still agree. `PE_SW` is read inside the page
 * for the state, while the touches are timed outside it. Later tests turn to taps around a pause
 * or the end, where a finger must not hit what appears beneath it, and to dragging and keys.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { PE_SW as Stopwatch } from '../../src/pe/m/timing/stopwatch/stopwatch.ts'
import { FINAL } from '../support/final-page.ts'
import { type Fingers, fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { answer, FIFTH } from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone, type PhoneOptions } from '../support/phone.ts'
import { useUpStorage } from '../support/storage.ts'

declare const PE_SW: typeof Stopwatch

/**
 * What a half does depends on the state: the left one starts, takes laps, and goes on after a
 * pause. The right one pauses, and asks about the end when paused; on the fitness page it asks at
 * once.
 */
const LEFT = '[data-side="left"]'
const RIGHT = '[data-side="right"]'

/**
 * On a class page an item is chosen before the halves are awaited. The caller's options come last
 * and win over the default.
 */
async function openStopwatch(options: Partial<PhoneOptions> = {}, address = 'timer.html') {
  const phone = await openPhone({ as: 'browser', ...options })
  await phone.open(address)
  const { page } = phone
  if (address.startsWith('class')) await page.getByLabel('随堂测试项目').selectOption('50米跑')
  await page.locator(LEFT).waitFor()
  return { phone, page, fingers: await fingersOn(page) }
}

/**
 * Gives the time of the contact, not of the lift, because laps count from the first touch.
 */
async function tap(page: Page, fingers: Fingers, selector: string): Promise<number> {
  const at = await fingers.down(1, await middleOf(page, selector))
  await fingers.up(1)
  return at
}

/** Starts by touch and lets the page come to rest; gives the wall time of the start. */
async function start(page: Page, fingers: Fingers): Promise<number> {
  const at = await tap(page, fingers, LEFT)
  await page.locator('#sw-lap').waitFor()
  await page.waitForTimeout(200)
  return at
}

/**
 * A timing that belongs to another scope counts as none here, just like no timing at all.
 */
const timing = (page: Page) =>
  page.evaluate(() => {
    const state = PE_SW.running()
    return state && !state.foreignScope ? state : undefined
  })

/**
 * Without a timing the list is empty, so a poll for a length goes on instead of throwing.
 */
const laps = async (page: Page) => (await timing(page))?.laps.map(({ ms }) => ms) ?? []

/** Every lap is there, in order, and none is further off than a fiftieth of a second. */
function expectLaps(taken: readonly number[], started: number, touches: readonly number[]): void {
  expect(taken).toHaveLength(touches.length)
  // Lap and touch are paired by position, so a wrong order shows as an error. With a start at
  // 10,000 and a touch at 12,500 the lap should be 2,500: 2,512 passes, 2,520 does not.
  const errors = taken.map((ms, index) => Math.abs(ms - ((touches[index] ?? 0) - started)))
  expect(Math.max(...errors)).toBeLessThan(20)
}

test('fingers that overlap on a busy phone are laps of their own, each at its first contact', async () => {
  const { page, fingers } = await openStopwatch({ throttle: 6 })
  const started = await start(page, fingers)
  const touches: number[] = []
  for (const selector of [LEFT, '#sw-lap']) {
    // Looked up before the page is blocked, since a blocked page answers only when its loop ends.
    const { x, y } = await middleOf(page, selector)
    // Deliberately not awaited: the loop holds the page for 300 ms while the fingers come down.
    // Their handlers run late, so a lap stamped on handling instead of on contact would be off by
    // far more than 20 ms.
    void page.evaluate(() => {
      const end = performance.now() + 300
      while (performance.now() < end);
    })
    // The second finger lands while the first is still down, and they lift in reverse order. With
    // the single tap after them that makes three laps per target, six in all.
    touches.push(await fingers.down(1, { x: x - 30, y }), await fingers.down(2, { x: x + 30, y: y + 20 }))
    await fingers.up(2)
    await fingers.up(1)
    touches.push(await tap(page, fingers, selector))
  }
  await expect.poll(() => laps(page)).toHaveLength(6)
  expectLaps(await laps(page), started, touches)
  expect(await timing(page)).toMatchObject({ needsReview: false })
})

test('a busy phone that is late with the start takes the lap that follows it', async () => {
  const { page, fingers } = await openStopwatch()
  const left = await middleOf(page, LEFT)
  void page.evaluate(() => {
    const end = performance.now() + 900
    while (performance.now() < end);
  })
  // Kept as promises, because awaiting a touch could last until the busy page has dealt with it.
  // So both taps, some 300 ms apart, fall within the 900 ms of the loop.
  const touches: Promise<number>[] = []
  for (const finger of [1, 2]) {
    touches.push(fingers.down(finger, left))
    void fingers.up(finger)
    await page.waitForTimeout(300)
  }
  await expect.poll(() => laps(page)).toHaveLength(1)
  // The first touch is the start, and only the second is a lap.
  const [started = 0, ...lap] = await Promise.all(touches)
  expectLaps(await laps(page), started, lap)
})

test('a timing goes on while the phone sleeps and over a reload, and is then to be reviewed', async () => {
  const { phone, page, fingers } = await openStopwatch()
  const started = await start(page, fingers)
  const touches = [await tap(page, fingers, LEFT)]
  const ASLEEP_MS = 6000
  // Only the wall clock goes on in a sleeping phone.
  const sleep = (ms: number) => {
    // The real function is kept before it is replaced, or the new one would call itself.
    // `performance.now` is left as it is, so the two clocks drift apart by `ms`.
    const awake = Date.now
    Date.now = () => awake() + ms
  }
  await phone.leave()
  // Set twice for two documents: `evaluate` shifts the one that is open, the init script the one
  // after the reload. Without the second the reloaded page would be six seconds behind.
  await page.evaluate(sleep, ASLEEP_MS)
  await page.addInitScript(sleep, ASLEEP_MS)
  await phone.comeBack()
  // The fingers are timed outside the page and know nothing of the shift, so it is added: a touch
  // 2,000 ms after the start must give a lap of 8,000.
  touches.push(ASLEEP_MS + (await tap(page, fingers, LEFT)))
  await page.reload()
  await page.locator('#sw-lap').waitFor()
  touches.push(ASLEEP_MS + (await tap(page, fingers, LEFT)))
  await expect.poll(async () => (await timing(page))?.laps.length).toBe(3)
  expectLaps(await laps(page), started, touches)
  const { laps: taken = [] } = (await timing(page)) ?? {}
  // Only laps taken after the sleep are marked; the one before it stays as it was.
  expect(taken.map(({ needsReview }) => needsReview)).toEqual([false, true, true])
  expect(await page.locator('[data-sw-review]').isVisible()).toBe(true)
})

test('the app takes its time to confirm the teacher: the clock runs on, and the laps stay', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, app } = phone
  await phone.open('class.html?c=五年级3班&cid=c503')
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  const fingers = await fingersOn(page)
  const started = await start(page, fingers)
  const touches = [await tap(page, fingers, LEFT)]

  // Set before leaving, so the app is already undecided when the page asks on its return.
  app.set('booting')
  await phone.leave()
  await phone.comeBack()
  await page.getByText('请核对当前教师账号和学校').waitFor()
  app.set('teacher')
  await page.getByText('请核对当前教师账号和学校').waitFor({ state: 'hidden' })
  touches.push(await tap(page, fingers, LEFT))

  app.set('booting')
  await page.reload()
  // For a second the reloaded page has no confirmed teacher. It must neither drop the timing nor
  // begin a new one meanwhile.
  await page.waitForTimeout(1000)
  app.set('teacher')
  await page.locator('#sw-lap').waitFor()
  touches.push(await tap(page, fingers, LEFT))
  const paused = await tap(page, fingers, RIGHT)
  // The pause has to have arrived before the reload, which is to bring back a paused clock.
  await expect.poll(async () => (await timing(page))?.running).toBe(false)
  await page.reload()
  await page.getByText('已暂停，点左半区继续').waitFor()
  const { laps: taken = [], elapsedMs = 0 } = (await timing(page)) ?? {}
  // The paused total is checked like a last lap: it must match the touch that paused, however long
  // the reload took.
  expectLaps([...taken.map(({ ms }) => ms), elapsedMs], started, [...touches, paused])
})

test('neither a clock that is set forward nor a full storage costs a lap', async () => {
  const { page, fingers } = await openStopwatch()
  const started = await start(page, fingers)
  const touches = [await tap(page, fingers, LEFT), await tap(page, fingers, LEFT)]
  await page.evaluate(() => {
    const real = Date.now
    // The page's clock jumps by an hour, the touches keep their own time. A lap reckoned from the
    // wall clock alone would be 3,600,000 ms too long.
    Date.now = () => real() + 3_600_000
  })
  await useUpStorage(page)
  touches.push(await tap(page, fingers, LEFT), await tap(page, fingers, '#sw-lap'))
  await page.getByText('秒表状态保存失败，请勿离开当前页面').waitFor()
  expectLaps(await laps(page), started, touches)
  await page.locator('#sw-exit').tap()
  // The laps that storage refused must come from memory, so the page is not reloaded before
  // asking.
  await expect.poll(() => page.evaluate(() => PE_SW.lastResult()?.laps.length)).toBe(4)
})

test('the clock runs on under the question whether to end', async () => {
  const { page, fingers } = await openStopwatch({}, FIFTH)
  const started = await start(page, fingers)
  // The dialog must open on the contact, while the finger is still down. The lift and the 300 ms
  // after it must not answer it, or the `answer` that follows would find no dialog.
  const askToEnd = async () => {
    const at = await fingers.down(1, await middleOf(page, RIGHT))
    await page.getByRole('dialog', { name: '结束并归零？' }).waitFor()
    expect(await page.locator('#sw-fab').count()).toBe(0)
    await fingers.up(1)
    await page.waitForTimeout(300)
    return at
  }
  await askToEnd()
  await answer(page, '取消')
  await page.locator('#sw-lap').waitFor()
  const lap = await tap(page, fingers, LEFT)
  await expect.poll(() => laps(page)).toHaveLength(1)
  expectLaps(await laps(page), started, [lap])

  const asked = await askToEnd()
  await answer(page, '结束并归零')
  await expect.poll(() => timing(page)).toBeUndefined()
  // The result ends at the touch that asked, not at the later answer.
  expectLaps([(await page.evaluate(() => PE_SW.lastResult()?.ms)) ?? 0], started, [asked])
})

test('a pause moves nothing: the second tap asks for the end, and no student gets a time', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await phone.open(FINAL)
  await page.locator(LEFT).waitFor()
  const fingers = await fingersOn(page)
  await start(page, fingers)
  await tap(page, fingers, LEFT)
  await page.getByText('计次 1 · 已绑 0').waitFor()
  // Measured once, while the clock runs. Both taps of a round use this point, 8 px above the lower
  // edge, so it must still lie on the right half after the pause.
  const { x = 0, y = 0, width = 0, height = 0 } = (await page.locator(RIGHT).boundingBox()) ?? {}
  const foot = { x: x + width / 2, y: y + height - 8 }
  // The first tap pauses and the second, at the same point, must ask for the end, whether it
  // follows after 300 ms or after 1500.
  for (const pause of [300, 700, 1000, 1500]) {
    await fingers.down(1, foot)
    await fingers.up(1)
    await page.waitForTimeout(pause)
    await fingers.down(1, foot)
    await fingers.up(1)
    await page.getByRole('dialog', { name: '结束并归零？' }).waitFor()
    // The last round leaves its dialog open to be confirmed below. The others cancel, and the left
    // half then resumes without a lap, so the count stays at 1.
    if (pause === 1500) break
    await answer(page, '取消')
    await tap(page, fingers, LEFT)
    await page.locator('#sw-lap').waitFor()
  }
  await answer(page, '结束并归零')
  await page.getByText('上一轮成绩已保留；点左半区开始新的一轮').waitFor()
  await page.getByText('计次 1 · 已绑 0').waitFor()

  // Why no new timing may start is told for as long as it is true.
  const refusal = page.getByText('上一轮还有 1 条成绩没提交')
  await page.locator(LEFT).tap()
  await refusal.waitFor()
  await page.getByRole('button', { name: '清除本轮计时' }).tap()
  await answer(page, '清除 1 条计时成绩')
  await refusal.waitFor({ state: 'detached' })
})

test.each([
  ['class test', 'class.html?c=五年级3班&cid=c503', 280, 400],
  ['fitness page', FIFTH, 150, 0],
])(
  'the end is confirmed with a double tap: nobody has a time, and the next tap counts (%s)',
  async (_, address, pause, rest) => {
    const { page, fingers } = await openStopwatch({ size: 'cheap' }, address)
    await start(page, fingers)
    await tap(page, fingers, LEFT)
    await page.getByText('计次 1 · 已绑 0').waitFor()
    await page.locator('.m-sw-exit').tap()
    const { x, y } = await middleOf(page, '.m-sheet .m-btn')
    // The students stand in two columns, and their gap is in the middle.
    const confirm = { x: x - 50, y }
    const touches: Promise<unknown>[] = []
    // The contacts are collected and awaited later, so the gap between taps comes from the timers
    // and not from how fast the page answers.
    const touch = async (where: Point, ms = 0) => {
      touches.push(fingers.down(1, where))
      if (ms) await new Promise((next) => setTimeout(next, ms))
      touches.push(fingers.up(1))
    }
    await touch(confirm)
    await new Promise((next) => setTimeout(next, pause))
    // The first tap closes the sheet, and this one lands where a student may now be. It must not
    // give that student the lap.
    await touch(confirm, rest)
    await Promise.all(touches)
    await page.waitForTimeout(200)
    await page.getByText('计次 1 · 已绑 0').waitFor()
    // After the short rest a tap must count again: 70 px higher it hits a student, and the lap is
    // tied.
    await touch({ x: confirm.x, y: y - 70 })
    await page.getByText('计次 1 · 已绑 1').waitFor()
  },
)

test('the lap button is dragged without a lap, stays there, and works from the keyboard', async () => {
  const { page, fingers } = await openStopwatch()
  await start(page, fingers)
  const { x, y } = await middleOf(page, '#sw-lap')
  await fingers.down(1, { x, y })
  // Moves in steps as a finger does, and ends 100 px to the right and 400 px down.
  for (const step of [20, 60, 100]) await fingers.move(1, { x: x + step, y: y + 4 * step })
  await fingers.up(1)
  expect(await middleOf(page, '#sw-lap')).toEqual({ x: x + 100, y: y + 400 })
  // Nothing is left of the place that it had.
  expect(await page.locator('[data-sw-dock]').boundingBox()).toBeNull()
  await page.reload()
  await page.locator('#sw-lap').waitFor()
  expect(await middleOf(page, '#sw-lap')).toEqual({ x: x + 100, y: y + 400 })
  // Empty after the drag and the reload: letting go of the button was no lap.
  expect((await timing(page))?.laps).toEqual([])
  await page.locator('#sw-lap').press('Enter')
  await page.locator(LEFT).press('Enter')
  expect((await timing(page))?.laps).toHaveLength(2)
})

test('volume keys start, count, pause and go on, but not while somebody types or right after the end', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await phone.open(FINAL)
  await page.getByText('音量键已接管').waitFor()
  // An empty object matches any lap, but the arrays must be equally long, so this compares the
  // number of laps and not their times.
  const press = async (key: 'down' | 'up', running: boolean, count: number) => {
    phone.app.push({ event: 'volumeKey', key })
    // One of the keys must do nothing.
    await page.waitForTimeout(250)
    await expect.poll(() => timing(page)).toMatchObject({ running, laps: Array(count).fill({}) })
  }
  await press('down', true, 0)
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
  await press('down', true, 1)
  await press('up', false, 1)
  await press('up', true, 1)
  await page.evaluate(() => {
    // With the field focused the next key must leave the state as it is: running, one lap.
    document.body.appendChild(document.createElement('input')).focus()
  })
  await press('down', true, 1)
  const ready = await page.evaluate(() => {
    // The field loses focus first, or it would account for a refusal. The role is removed again
    // before `stop`, so the last answer depends on the end alone. All three are taken in one go,
    // which puts the last one right after the end.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    const open = PE_SW.running()
    const ready = () => PE_SW.volumeReady(open && !open.foreignScope ? open.key : '')
    const answers = [ready()]
    localStorage.setItem('pe-app-active-role', 'parent')
    answers.push(ready())
    localStorage.removeItem('pe-app-active-role')
    PE_SW.stop()
    return [...answers, ready()]
  })
  expect(ready).toEqual([true, false, false])
})
