/*
 * Checks how the app moves between pages and tabs: by the phone's back key, by links and by
 * swipes, together with the signs and errors that a page shows on the way. `openApp` serves
 * workshop pages under the product's addresses and hands out `backKey`, which plays the phone's
 * back event. After a step, `place` tells the open panel or the file name, and `isAt` polls it
 * until the move is complete.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fingersOn, middleOf, type Point } from './support/fingers.ts'
import { openPhone, type PhoneOptions } from './support/phone.ts'

/** The workshop pages stand in place of the product's: only pages with known names have a way back. */
async function openApp(options: Partial<PhoneOptions> = {}) {
  const phone = await openPhone({ as: 'app', ...options })
  await phone.page.context().route(/\/m\/(index|class|todo)\.html/, (route) => {
    const url = route.request().url()
    const stand = url.includes('/index.html') ? 'kit-nav-home' : 'kit-nav-page'
    return route.fallback({ url: url.replace(/(index|class|todo)(?=\.html)/, stand) })
  })
  return { phone, page: phone.page, backKey: () => phone.app.happen({ kind: 'back' }) }
}

/**
 * A page with tabs is known by the name of its unhidden panel, such as `register`, and one without
 * panels by its file name, such as `class.html`.
 */
const place = (page: Page) =>
  page.evaluate(() => {
    const panel = document.querySelector<HTMLElement>('[data-panel]:not([hidden])')
    return panel?.dataset['panel'] ?? location.pathname.replace(/^.*\//, '')
  })
/**
 * Reading the page can fail while it is being replaced. Such a failure counts as an empty place,
 * and the poll tries again.
 */
const isAt = (page: Page, where: string) => expect.poll(() => place(page).catch(() => '')).toBe(where)

test('back closes a sheet, leaves the page, returns through the tabs, and stays in the app', async () => {
  const { phone, page, backKey } = await openApp()
  await phone.open('index.html')
  await page.getByRole('button', { name: '我的' }).tap()
  await page.getByRole('button', { name: '课堂' }).tap()
  await page.locator('[data-panel="register"]').getByRole('link', { name: 'class' }).tap()
  await isAt(page, 'class.html')
  await page.getByRole('link', { name: '待办' }).tap()
  await isAt(page, 'todo.html')
  await page.getByRole('link', { name: '返回课堂' }).tap()
  await isAt(page, 'class.html')

  await page.getByRole('button', { name: '更多' }).tap()
  await page.getByRole('dialog').waitFor()
  backKey()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  expect(await place(page)).toBe('class.html')
  // The tabs were visited as home, me, register, so the key has to return through them in the
  // opposite order.
  for (const next of ['register', 'me', 'home']) {
    backKey()
    await isAt(page, next)
  }
  backKey()
  // Staying put gives no event to wait for, so the test allows time for a wrong move before it
  // looks.
  await page.waitForTimeout(300)
  expect(await place(page)).toBe('home')
})

test('a page that was opened from elsewhere goes back to its own tab, and no further than home', async () => {
  const { phone, page, backKey } = await openApp()
  await phone.open('class.html')
  backKey()
  await isAt(page, 'register')
  // The reload shows that the tab is kept in what survives a reload, not just in the page's
  // memory.
  await page.reload()
  await isAt(page, 'register')
  backKey()
  await isAt(page, 'home')
  backKey()
  await page.waitForTimeout(300)
  expect(await place(page)).toBe('home')
})

test('tabs follow a level swipe, and nothing is tapped by it', async () => {
  const { phone, page } = await openApp()
  await phone.open('index.html')
  // The points are measured once, on the home panel, and used again after the panel has changed.
  // They are places on the screen, not elements.
  const link = await middleOf(page, '[data-panel="home"] li:first-child a')
  const still = await middleOf(page, '[data-panel="home"] [data-no-swipe]')
  const fingers = await fingersOn(page)
  const swipe = async (from: Point, dx: number) => {
    await fingers.down(1, from)
    // The finger travels in three parts and drifts 4 px down, so a swipe need not be perfectly
    // level to count.
    for (const part of [0.2, 0.5, 1]) await fingers.move(1, { x: from.x + dx * part, y: from.y + 4 })
    await fingers.up(1)
    await page.waitForTimeout(300)
    return place(page)
  }
  expect(await swipe(still, -120)).toBe('home')
  expect(await swipe({ ...link, x: 26 }, 150)).toBe('home')
  expect(await swipe(link, 120)).toBe('home')
  // Here 60 px to the left is too short to change the tab, while 64 px on the next line is enough.
  expect(await swipe(link, -60)).toBe('home')
  expect(await swipe(link, -64)).toBe('register')
  expect(await swipe(link, -64)).toBe('training')
  expect(await swipe(link, 64)).toBe('register')
  // The last swipe went from training to register, so going back in the history has to reach
  // training: a swipe leaves an entry as a tap does.
  await page.goBack()
  await isAt(page, 'training')
})

test('a step that succeeded shows a sign, without movement for those who want none', async () => {
  const { phone, page } = await openApp()
  await phone.open('class.html')
  const badge = page.getByText('已确认 ✓')
  const moving = () => page.locator('#card').evaluate((card) => card.getAnimations().length)
  const confirm = page.getByRole('button', { name: '确认' })
  // Two taps in quick succession have to leave one badge and one running animation, not two of
  // each.
  await confirm.tap()
  await confirm.tap()
  expect([await badge.count(), await moving()]).toEqual([1, 1])
  await expect.poll(() => badge.count(), { timeout: 3000 }).toBe(0)
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await confirm.tap()
  expect([await badge.count(), await moving()]).toEqual([1, 0])
  await expect.poll(() => badge.count(), { timeout: 3000 }).toBe(0)
})

test('uncaught errors are told on the page, and do not stand in the way back', async () => {
  const { phone, page } = await openApp()
  phone.expectError(/out of chalk/)
  await phone.open('class.html')
  await page.evaluate(() => {
    // The delays of 0 and 1 ms put the errors in separate tasks, so the first cannot stop the
    // second from being thrown. Both have to be told, although their words are the same.
    for (const wait of [0, 1]) {
      setTimeout(() => {
        throw new Error('out of chalk')
      }, wait)
    }
  })
  await expect.poll(() => page.getByText('JS: Uncaught Error: out of chalk @').count()).toBe(2)
  await page.getByRole('link', { name: '返回课堂' }).tap()
  await isAt(page, 'register')
})
