/*
 * Tests how one moves between pages in the app: the phone's back key, the back links, the tabs and
 * swipes, along with the signs and errors shown on the way. openApp prepares a paired phone and
 * returns a function that presses the back key. Tests then ask place for the current spot, which
 * is a panel's name on the home page and a file name elsewhere.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'

const CLASS = 'class.html?c=五年级3班&cid=c503'

async function openApp() {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer, app } = phone
  // No lesson is on, whose reminder would lie over the home page.
  Object.assign(computer.school, { schedule: [], scheduleOverrides: [] })
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  return { phone, page, backKey: () => app.happen({ kind: 'back' }) }
}

const tab = (page: Page, name: string) => page.locator('.m-tabs').getByRole('button', { name })
const place = (page: Page) =>
  page.evaluate(() => {
    // A visible panel decides first, giving a name such as register. Without one, the path is cut
    // to its last part, so /pe/m/class.html gives class.html.
    const panel = document.querySelector<HTMLElement>('[data-panel]:not([hidden])')
    return panel?.dataset['panel'] ?? location.pathname.replace(/^.*\//, '')
  })
/**
 * Reading the place fails while a page is being replaced. The catch turns that into an empty
 * answer, and the poll asks again.
 */
const isAt = (page: Page, where: string) =>
  expect.poll(() => place(page).catch(() => ''), { timeout: 30_000 }).toBe(where)

// Builds a path of two tabs, a class page and a connection page, then walks it backwards. The back
// link and the back key have to agree on the same path.
test('back closes a sheet, leaves the page, returns through the tabs, and stays in the app', async () => {
  const { phone, page, backKey } = await openApp()
  await openAfresh(phone, 'index.html')
  await tab(page, '我的').tap()
  await tab(page, '课堂').tap()
  await page.locator('[data-panel="register"]').getByRole('button', { name: '随堂测试' }).tap()
  await page.locator('.m-stu').first().tap()
  await page.locator('[data-key="9"]').tap()
  await page.locator('#sub').tap()
  await page.getByText('课尾核对').tap()
  await page.getByRole('button', { name: '查看回执' }).tap()
  await isAt(page, 'connection.html')
  await page.locator('.m-back').tap()
  await isAt(page, 'class.html')

  await page.getByRole('button', { name: '查看手机登记历史' }).tap()
  // The sheet has to be open before the key is pressed, or the key would leave the page instead of
  // closing it.
  await page.getByRole('dialog').waitFor()
  backKey()
  await expect.poll(() => page.getByRole('dialog').count()).toBe(0)
  expect(await place(page)).toBe('class.html')
  // The tabs come back in the reverse order of the visits. One more press at home must change
  // nothing.
  for (const next of ['register', 'me', 'home']) {
    backKey()
    await isAt(page, next)
  }
  backKey()
  // It may load once more.
  await page.waitForTimeout(300)
  await isAt(page, 'home')
})

test('a page that was opened from elsewhere goes back to its own tab, and no further than home', async () => {
  const { phone, page, backKey } = await openApp()
  // Opened directly, with no tab visited before it, so back has to find the register tab by
  // itself.
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').waitFor()
  backKey()
  await isAt(page, 'register')
  await page.reload()
  await isAt(page, 'register')
  backKey()
  await isAt(page, 'home')
  backKey()
  // It may load once more.
  await page.waitForTimeout(300)
  await isAt(page, 'home')
})

test('tabs follow a level swipe, and nothing is tapped by it', async () => {
  const { phone, page } = await openApp()
  await openAfresh(phone, 'index.html')
  await page.getByText('今天先做').waitFor()
  // The swipe starts on a button, so a tap let through by mistake would lead to another place.
  const link = await middleOf(page, '[data-panel="home"] button >> nth=3')
  const fingers = await fingersOn(page)
  const swipe = async (from: Point, dx: number) => {
    await fingers.down(1, from)
    // Drifts 4 down, as a real finger does, and must still count as level.
    for (const part of [0.2, 0.5, 1]) await fingers.move(1, { x: from.x + dx * part, y: from.y + 4 })
    await fingers.up(1)
    // Some swipes should do nothing, which can't be waited for, so the page gets a fixed time to
    // react.
    await page.waitForTimeout(300)
    return place(page)
  }
  // Too near the left edge to count, though 150 long. The next one goes right from the first tab,
  // where nothing lies further. Leftwards, 60 is too short and 64 is enough.
  expect(await swipe({ ...link, x: 26 }, 150)).toBe('home')
  expect(await swipe(link, 120)).toBe('home')
  expect(await swipe(link, -60)).toBe('home')
  expect(await swipe(link, -64)).toBe('register')
  const start = await middleOf(page, '[data-panel="register"] .home-scenes button >> nth=1')
  expect(await swipe(start, 64)).toBe('home')
  await page.goBack()
  await isAt(page, 'register')

  await page.getByRole('button', { name: '切换班级' }).filter({ visible: true }).tap()
  // Areas marked data-no-swipe keep the finger to themselves: the same 120 that would change the
  // tab elsewhere does nothing here.
  expect(await swipe(await middleOf(page, '[data-panel="register"] [data-no-swipe]'), 120)).toBe('register')
})

test('a step that succeeded shows a sign, without movement for those who want none', async () => {
  const { phone, page } = await openApp()
  await phone.open('queue.html?c=五年级3班&cid=c503')
  await page.getByRole('button', { name: /^逐人认人/ }).tap()
  const card = page.getByRole('region', { name: '队列认人' })
  const badge = card.getByText('已确认 ✓')
  const confirm = card.getByRole('button', { name: /到齐或缺勤$/ })
  /** Signs and movements right after so many presses. */
  const press = (times: number) =>
    confirm.evaluate((button: HTMLElement, count) => {
      // Clicks and counts in one go inside the page, so the badge can't leave in between. Two
      // quick presses must still give one badge and one movement.
      for (let done = 0; done < count; done++) button.click()
      const signed = button.closest('section')
      return [signed?.querySelectorAll('.m-feedback-badge').length, signed?.getAnimations().length]
    }, times)
  expect(await press(2)).toEqual([1, 1])
  await badge.waitFor({ state: 'detached' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  // With reduced motion the badge still appears, but nothing moves.
  expect(await press(1)).toEqual([1, 0])
  await badge.waitFor({ state: 'detached' })
})

test('uncaught errors are told on the page, and do not stand in the way back', async () => {
  const { phone, page } = await openApp()
  phone.expectError(/out of chalk/)
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').waitFor()
  await page.evaluate(() => {
    // Two timers make two separate errors, and the page has to show both, even with the same text.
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
