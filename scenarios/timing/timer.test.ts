/*
 * Follows a training timer from the first touch until its laps are handed to the class test, and
 * compares the totals that the page lists with the contact times of the fingers. `listed` turns
 * the shown text back into milliseconds, and `expectTimes` checks number, order and closeness.
 * Other tests cover the countdown and a timing left open under another item or class, which has to
 * be finished or dropped before a new one can start.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { PE_SW as Stopwatch } from '../../src/pe/m/timing/stopwatch/stopwatch.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone, type PhoneOptions } from '../support/phone.ts'
import { useUpStorage } from '../support/storage.ts'

declare const PE_SW: typeof Stopwatch

const LEFT = '[data-side="left"]'
const RIGHT = '[data-side="right"]'

/**
 * The default query opens one particular class, and a timing belongs to its class. The `tap` it
 * returns gives the time of the contact, which the laps are measured from.
 */
async function openTimer(options: Partial<PhoneOptions> = {}, query = '?c=初一(3)班&cid=c3') {
  const phone = await openPhone({ as: 'browser', ...options })
  await phone.open(`timer.html${query}`)
  const { page } = phone
  const fingers = await fingersOn(page)
  const tap = async (selector: string) => {
    const at = await fingers.down(1, await middleOf(page, selector))
    await fingers.up(1)
    return at
  }
  return { phone, page, fingers, tap }
}

/** The totals that the page lists, in finish order. */
async function listed(page: Page): Promise<number[]> {
  // The last number of a row is its total. A text of 01:02.35 splits into 1 and 2.35 and becomes
  // 62,350; rounding removes the remainder of the floating-point sum. The page has the newest on
  // top, hence the reversal.
  const texts = await page.locator('.timer-laps .m-num:last-child').allTextContents()
  return texts
    .map((text) => text.split(':').map(Number))
    .map(([minutes = 0, seconds = 0]) => Math.round((60 * minutes + seconds) * 1000))
    .reverse()
}

function expectTimes(times: readonly number[], started: number, touches: readonly number[]): void {
  expect(times).toHaveLength(touches.length)
  // Sorts a copy, since `sort` changes its array. Equal times are allowed, as two runners may
  // finish together.
  expect([...times].sort((a, b) => a - b)).toEqual(times)
  for (const [at, touch] of touches.entries()) {
    expect(Math.abs((times[at] ?? 0) - (touch - started))).toBeLessThan(20)
  }
}

test('pairs of runners, a full phone and a reload: every lap is kept, and goes on to the test', async () => {
  const { phone, page, fingers, tap } = await openTimer()
  const started = await tap(LEFT)
  await page.locator('#sw-lap').waitFor()
  await page.waitForTimeout(250)
  // The lap button lies where the page has a place for it.
  expect(await middleOf(page, '#sw-lap')).toEqual(await middleOf(page, '[data-sw-dock]'))

  const touches: number[] = []
  for (const selector of [LEFT, '#sw-lap']) {
    const { x, y } = await middleOf(page, selector)
    // The second finger comes down before the first lifts, as when two runners finish almost at
    // once.
    touches.push(await fingers.down(1, { x: x - 30, y }), await fingers.down(2, { x: x + 30, y: y + 20 }))
    await fingers.up(1)
    await fingers.up(2)
    // Filled after the first pair, so the second pair already meets a full storage.
    await useUpStorage(page)
  }
  await page.getByText('计次保存失败，请保持页面开启并记下成绩。').waitFor()
  // Four laps are still listed although saving failed: the page goes on showing those it holds in
  // memory.
  expectTimes(await listed(page), started, touches)
  await page.evaluate(() => {
    // Makes room just before the reload, and the page has to use it: the laps that could not be
    // saved must still be there afterwards. `Object.keys` gives a finished list, so removing
    // entries skips none.
    for (const key of Object.keys(localStorage)) if (key.startsWith('filler')) localStorage.removeItem(key)
  })
  await page.reload()
  await page.locator('#sw-lap').waitFor()
  touches.push(await tap(LEFT))
  await expect.poll(() => listed(page)).toHaveLength(5)
  expectTimes(await listed(page), started, touches)

  await tap(RIGHT)
  await page.getByRole('button', { name: '200米' }).tap()
  // An empty page stands in for the class test, which could otherwise use up the handoff before it
  // is read. The address stays the same, and with it the session storage.
  await page.route('**/class.html*', (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  await page.getByRole('button', { name: '按冲线顺序点学生（5 人）' }).tap()
  await page.waitForURL('**/class.html?c=*&cid=c3*')
  const handoff = await page.evaluate(() => JSON.parse(sessionStorage.getItem('pe-m-timer-handoff') ?? ''))
  expect(handoff).toMatchObject({ project: '200米跑', cid: 'c3' })
  expectTimes(handoff.laps, started, touches)
  await phone.open('timer.html?c=初一(3)班&cid=c3')
  await page.getByText('已交给随堂测试（200米跑），可以再交一次。').waitFor()
})

test('a run that goes on while the account is still being checked loses nothing', async () => {
  const { page, tap } = await openTimer({ as: 'app' })
  // Writes the account record by hand, valid for an hour. A write from the same document fires no
  // `storage` event there, so the page has to notice it by looking again.
  const confirm = () =>
    page.evaluate(() => {
      const account = { accountId: 'a1', workspaceId: 's1', expiresAt: Date.now() + 3_600_000 }
      sessionStorage.setItem('pe-m-account-scope.v1', JSON.stringify(account))
    })
  await confirm()
  const started = await tap(LEFT)
  await page.locator('#sw-lap').waitFor()
  // After the reload nobody is confirmed, yet the timing must be kept. The lap is later measured
  // from the start before the reload, so a clock begun anew would fail.
  await page.evaluate(() => sessionStorage.removeItem('pe-m-account-scope.v1'))
  await page.reload()
  await page.getByText('请先确认当前教师账号、学校和电脑连接').waitFor()
  await confirm()
  await page.locator('#sw-lap').waitFor()
  const touch = await tap('#sw-lap')
  await expect.poll(() => listed(page)).toHaveLength(1)
  expectTimes(await listed(page), started, [touch])
})

test('a countdown is set, locked while it runs, and ends', async () => {
  const { page } = await openTimer({}, '?mode=countdown')
  await page.getByLabel('秒数', { exact: true }).fill('1')
  await page.getByRole('button', { name: '开始' }).tap()
  // A running countdown must not change its mode or its length.
  expect(await page.getByRole('button', { name: '间歇' }).isDisabled()).toBe(true)
  expect(await page.getByLabel('分钟', { exact: true }).isDisabled()).toBe(true)
  await page.getByText('时间到').waitFor()
  await page.getByRole('button', { name: '再来一轮' }).tap()
  // Another round brings back the second that was set, not the zero it ended on.
  expect(await page.locator('.m-sw-big').textContent()).toBe('00:01.00')
  // The address had asked for a new countdown, and no longer does.
  await page.reload()
  expect(await page.locator('.m-sw-big').textContent()).toBe('00:01.00')
  await page.getByRole('button', { name: '间歇' }).tap()
  await page.getByText('运动 · 第 1 / 12 段 · 第 1 / 6 组').waitFor()
})

test('a test that runs is named, and led back to while its clock goes on', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await phone.open('class.html?c=五年级3班&cid=c503')
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  await page.locator(LEFT).tap()
  await page.locator('#sw-lap').waitFor()
  // Taken once the lap button is there, so a little after the true start. That and the 500 ms of
  // slack below absorb the time that the calls themselves take.
  const started = Date.now()
  await phone.open('timer.html?c=五年级3班&cid=c503')
  await page.getByText('另一项目正在计时').waitFor()
  await page.getByText('50米跑尚未结束，请返回原项目处理。').waitFor()
  // The listener has to be there before the tap: the question blocks the page until somebody
  // answers it. Dismissing it keeps the timing, which the way back then needs.
  const asked = page.waitForEvent('dialog').then(async (dialog) => {
    await dialog.dismiss()
    return dialog.message()
  })
  await page.getByRole('button', { name: '放弃原计时' }).tap()
  expect(await asked).toBe('确认放弃“50米跑”计时？')
  await page.getByRole('link', { name: '返回原计时处理' }).tap()
  await page.waitForURL('**/class.html?*')
  await page.locator('#sw-lap').waitFor()
  // The clock must have gone on during the visit to the other page; one that had stopped would
  // fall behind the time passed since `started`.
  expect(await page.evaluate(() => PE_SW.elapsed())).toBeGreaterThan(Date.now() - started - 500)
})

test('keys take laps on this page; that of another class shows whose timing is open, and can drop it', async () => {
  const { phone, page } = await openTimer()
  await page.locator(LEFT).press('Enter')
  await page.waitForTimeout(250)
  // Pressed on the page as a whole, without aiming at a control, and still a lap.
  await page.keyboard.press('j')
  await expect.poll(() => listed(page)).toHaveLength(1)
  await phone.open('timer.html?c=初一(4)班&cid=c4')
  await page.getByText('正计时尚未结束，请返回原项目处理。').waitFor()
  // This key names the class now open, which has no timing; the one that runs belongs to the class
  // before.
  expect(await page.evaluate(() => PE_SW.volumeReady('training:timer:["初一(4)班","c4",""]'))).toBe(false)
  // While a foreign timing is open the left half is missing and a remote tap is turned down, so
  // nothing can be added to the other class.
  expect([await page.locator(LEFT).count(), await page.evaluate(() => PE_SW.remoteTap())]).toEqual([0, false])
  // Without a listener Playwright dismisses dialogs by itself, and the old timing would stay.
  page.on('dialog', (dialog) => void dialog.accept())
  await page.getByRole('button', { name: '放弃原计时' }).tap()
  await page.locator(LEFT).waitFor()
  // `running` also reports timings of other scopes, so null means that none is left at all.
  expect(await page.evaluate(() => PE_SW.running())).toBeNull()
})
