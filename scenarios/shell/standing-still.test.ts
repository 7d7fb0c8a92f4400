/*
 * Drives a paired phone and checks that what is under a finger keeps its place on the screen while
 * the page around it changes. A scenario typically measures a box or a point, changes what stands
 * above it or the size of the screen, and then compares the box or taps at the old point. `grow`
 * and `letGo` change the document that is loaded at that moment, so they come after the page is
 * opened. Where the state of a record matters, `commitAfter` on the computer holds the booking
 * back or lets it happen.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Fingers, fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { end, FIFTH, PATIENT, rows, runners, start, submissions } from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'

const CLASS = 'class.html?c=五年级3班&cid=c503'

/** As on an iPhone, whose browser lets the page go when something comes above what is on the screen. */
const letGo = (page: Page) => page.addStyleTag({ content: 'html { overflow-anchor: none }' })

/** Gives what stands above all else on the page this height. */
const grow = (page: Page, px: number) =>
  page.evaluate((height) => {
    // A second call finds the same element again, so heights replace each other and do not add up.
    // Where the page has no `#m-queuebar`, nothing is inserted and no error tells of it.
    const above = document.querySelector<HTMLElement>('#above') ?? document.createElement('div')
    above.id = 'above'
    above.style.height = `${height}px`
    if (!above.isConnected) document.querySelector('#m-queuebar')?.after(above)
  }, px)

/**
 * Touches the glass at a fixed point. A locator's tap would look the element up again and follow
 * it, which would hide the shift that is being looked for.
 */
async function tapAt(fingers: Fingers, where: Point): Promise<void> {
  await fingers.down(1, where)
  await fingers.up(1)
}

async function startLanes(page: Page, lanes: readonly number[]): Promise<void> {
  await page.getByText('更多设置').tap()
  for (const lane of lanes) await page.getByLabel(`第${lane}道学生`).selectOption(`stu-5030${lane}`)
  await start(page)
  await page.locator('#lane-capture.on').waitFor()
  await page.waitForTimeout(300)
}

test('a record is refused in the middle of a heat, and the phone is turned: the lanes stay under the fingers', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  computer.control.commitAfter(null)
  // Something above the lanes changes before they hear of the turn.
  await page.addInitScript(() => {
    // An init script runs only in documents loaded after it was added, so this has to stand before
    // `open`. It also runs ahead of the page's own scripts, which puts this listener first in
    // line.
    addEventListener('resize', () => document.querySelector('#m-queuebar')?.setAttribute('data-turned', ''))
  })
  await phone.open(FIFTH)
  await letGo(page)
  await startLanes(page, [1, 2, 3, 4])
  const places: Point[] = []
  for (const lane of [1, 2, 3, 4]) places.push(await middleOf(page, `[data-lane="${lane}"]`))
  const fingers = await fingersOn(page)
  const waiting = () => submissions(computer, 'hub_received').length

  for (const place of places.slice(0, 2)) await tapAt(fingers, place)
  await expect.poll(waiting, PATIENT).toBe(2)
  await computer.control.refuse(computer.received()[0]?.qid ?? '')
  await page.locator('#m-queuebar').waitFor(PATIENT)
  for (const place of places.slice(2, 3)) await tapAt(fingers, place)
  // The refusal takes one record out of this state and lane 3 adds one: 2 - 1 + 1 = 2. Lane 4
  // brings it to 3 below.
  await expect.poll(waiting, PATIENT).toBe(2)
  const scrolled = await page.evaluate('scrollY')
  await page.setViewportSize({ width: 844, height: 390 })
  await page.locator('#m-queuebar[data-turned]').waitFor()
  expect(await page.evaluate('scrollY')).toBe(scrolled)
  // The turn lays the lanes out anew, so the point taken before it is of no use. The 60 px have to
  // come between this measurement and the tap.
  const last = await middleOf(page, '[data-lane="4"]')
  await grow(page, 60)
  await tapAt(fingers, last)
  await expect.poll(waiting, PATIENT).toBe(3)
})

test('the last of eight lanes is in: the same tap strikes no other time, and the stopwatch stays for a pause', async () => {
  const { page, open } = await openPairedPhone({ as: 'app' })
  await open(FIFTH)
  const lanes = [1, 2, 3, 4, 5, 6, 7, 8]
  await startLanes(page, lanes)
  // Only the length of this list counts: two laps are taken that no lane claims, and these are the
  // two rows expected after all eight lanes are in.
  for (const _ of ['two', 'without a lane']) {
    await page.locator('#sw-lap').tap()
    await page.waitForTimeout(300)
  }
  const fingers = await fingersOn(page)
  for (const lane of lanes) await tapAt(fingers, await middleOf(page, `[data-lane="${lane}"]`))
  await page.locator('[data-lane]:enabled').waitFor({ state: 'detached' })
  await page.waitForTimeout(300)
  expect(await rows(page).count()).toBe(2)

  // Where the finger goes on, it also takes the next time.
  await page.evaluate('scrollTo(0, 150)')
  const watch = page.locator('.m-sw-stage')
  const place = await watch.boundingBox()
  await page.locator('[data-side="right"]').tap()
  await start(page)
  await page.waitForTimeout(300)
  // Compares x, y, width and height, so a stage that changed its size fails as well as one that
  // moved.
  expect(await watch.boundingBox()).toEqual(place)
})

test('to-dos are ticked while others are booked: the list stays under the finger', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  computer.control.commitAfter(null)
  await phone.open('todo.html#list')
  await letGo(page)
  const ticks = page.getByRole('region', { name: '电脑端待办' }).locator('.m-lanes button')
  await ticks.last().scrollIntoViewIfNeeded()
  // Measured only after scrolling, since the scroll itself moves the button on the screen.
  const place = await ticks.last().boundingBox()
  const states = () => ticks.allTextContents()
  await ticks.first().tap()
  await expect.poll(states).toEqual(['待电脑确认', '标记完成', '标记完成'])
  // Waits for the notice to show its new count, so that the box is compared after that change and
  // not before it.
  await page.getByText('待老师处理 0 条 · 后台待传或待入账 1 条').waitFor()
  expect(await ticks.last().boundingBox()).toEqual(place)
  computer.control.commitAfter(0)
  await expect.poll(states, PATIENT).toEqual(['已完成', '标记完成', '标记完成'])
  expect(await ticks.last().boundingBox()).toEqual(place)
})

test('notices of odd heights come and go on a page without an end to scroll to: it comes to rest', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await page.setViewportSize({ width: 390, height: 1400 })
  await phone.open('todo.html#list')
  const row = page.getByRole('region', { name: '电脑端待办' }).getByText('来源').first()
  await row.waitFor()
  await grow(page, 60)
  await row.tap()
  const place = await row.boundingBox()
  // Written into a style and read from it again, no gap is quite what it was.
  for (const gap of [40.140625, 36.0625]) await grow(page, 60 - gap)
  // The block above shrinks from 60 to 19.859375 and then grows to 23.9375 px; left alone, the row
  // would end 36.0625 px too high. One digit of precision accepts a difference below 0.05 px.
  expect((await row.boundingBox())?.y).toBeCloseTo(place?.y ?? 0, 1)
})

test('where a notice was at the head of the page, no gap is left once the teacher taps further down', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await phone.open('points.html?c=五年级3班&cid=c503')
  const cards = page.locator('.m-stus .m-stu')
  await cards.last().waitFor()
  const height = () => page.evaluate('document.body.offsetHeight')
  // Puts the empty block in first, so that the height measured next already includes whatever its
  // mere presence adds.
  await grow(page, 0)
  const before = await height()
  await grow(page, 100)
  const place = await cards.nth(1).boundingBox()
  await cards.nth(1).tap()
  // At the head of the page there is no scrolling back by 100 px, so the card can only stay if the
  // page keeps a gap. After the scroll by 300 px there is room to give it up.
  await grow(page, 0)
  expect(await cards.nth(1).boundingBox()).toEqual(place)
  await page.evaluate('scrollBy(0, 300)')
  const next = await cards.nth(15).boundingBox()
  await cards.nth(15).tap()
  expect(await height()).toBe(before)
  expect(await cards.nth(15).boundingBox()).toEqual(next)
})

test('a heat is saved from the end of a page that was kept long: the teacher sees what comes next', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  await start(page)
  await page.locator('.m-sw-main', { hasNotText: '00:00' }).waitFor()
  await page.locator('#sw-lap').tap()
  await end(page)
  await page.evaluate('scrollTo(0, document.body.scrollHeight)')
  await runners(page).last().tap()
  const place = await runners(page).last().boundingBox()
  await page.evaluate(() => {
    const blocks = [...document.querySelectorAll<HTMLElement>('main > *')]
    // Pushes the runners down by 80 px while the end of the page gets shorter, so the place can
    // only be kept if the page stays longer than its content.
    blocks.at(0)?.style.setProperty('margin-block-start', '80px')
    blocks.at(-1)?.style.setProperty('display', 'none')
  })
  expect(await runners(page).last().boundingBox()).toEqual(place)
  await page.getByRole('button', { name: '保存本组 1 人' }).tap()
  await runners(page).first().waitFor({ state: 'detached' })
  await expect.poll(async () => (await page.locator('.m-sw-stage').boundingBox())?.y).toBeGreaterThan(0)
})
