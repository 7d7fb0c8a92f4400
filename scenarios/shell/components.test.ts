/*
 * Tries the shared parts on one sample page, kit.html: sheet, dialog, snack bar, keypad, search
 * field and class list. Before each test a fresh phone opens that page and fills the two shared
 * variables, which the helpers read. The helpers send raw touch events, since a pull or two
 * fingers at once is more than Playwright's tap can do. Outcomes are read from fields that the
 * sample page fills in.
 */
import type { CDPSession, Locator, Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { openPhone } from '../support/phone.ts'

let page: Page
let fingers: CDPSession

beforeEach(async () => {
  const phone = await openPhone({ as: 'browser' })
  page = phone.page
  // The session belongs to this one page, so it has to be made anew whenever the page is.
  fingers = await page.context().newCDPSession(page)
  await phone.open('kit.html')
})

type Point = { x: number; y: number }

const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: Point[]) =>
  fingers.send('Input.dispatchTouchEvent', { type, touchPoints })

/**
 * Scrolls first, because touches are given in screen coordinates. A box at x 100 that is 40 wide
 * gives x 120; an element without a box throws.
 */
async function middle(target: Locator): Promise<Point> {
  await target.scrollIntoViewIfNeeded()
  const box = await target.boundingBox()
  if (!box) throw new Error('not on the screen')
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

async function pullDown(sheet: Locator, distance: number) {
  // The sheet may still be sliding in, and a position measured on the way would miss its title.
  await sheet.evaluate((element) => Promise.all(element.getAnimations().map(({ finished }) => finished)))
  const { x, y } = await middle(sheet.locator('.m-sheet-t'))
  await touch('touchStart', { x, y })
  // Moves in three steps as a finger does: a distance of 120 passes 24 and 72 on its way.
  for (const part of [0.2, 0.6, 1]) await touch('touchMove', { x, y: y + distance * part })
  await touch('touchEnd')
}

test('a sheet closes beside it, pulled down and with the way back, and is picked from', async () => {
  const sheet = page.getByRole('dialog')
  const last = page.locator('#last')
  const open = async () => {
    await page.locator('#open-sheet').click()
    await sheet.waitFor()
  }

  await open()
  // A point near the top of the screen, beside the sheet.
  await page.touchscreen.tap(195, 60)
  await expect.poll(() => sheet.count()).toBe(0)

  await open()
  // A pull of 40 is too short and leaves the sheet open, while 120 closes it.
  await pullDown(sheet, 40)
  expect(await sheet.count()).toBe(1)
  await pullDown(sheet, 120)
  await expect.poll(() => sheet.count()).toBe(0)

  await open()
  await page.evaluate(() => history.back())
  await expect.poll(() => sheet.count()).toBe(0)
  // Closing without a choice is reported as a cancel, unlike the pick below, which reports its own
  // value.
  expect(await last.textContent()).toBe('取消')

  await open()
  await sheet.getByRole('button', { name: '见习登记' }).click()
  await expect.poll(() => last.textContent()).toBe('watch')
})

test('a dialog keeps the focus while it is open and then gives it back', async () => {
  const focused = () => page.evaluate(() => document.activeElement?.id || document.activeElement?.textContent)
  await page.locator('#open-dialog').focus()
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').waitFor()
  const stops = []
  // Three presses for two buttons: the third has to come round to the first instead of leaving the
  // dialog.
  for (let press = 0; press < 3; press++) {
    await page.keyboard.press('Tab')
    stops.push(await focused())
  }
  expect(stops).toEqual(['重新核对', '取消', '重新核对'])
  await page.keyboard.press('Escape')
  await expect.poll(focused).toBe('open-dialog')
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a snack bar takes back what was done, or leaves after five seconds', async () => {
  const last = page.locator('#last')
  await page.locator('#open-snack').click()
  await page.getByRole('button', { name: '撤销' }).click()
  await expect.poll(() => last.textContent()).toBe('已撤销')

  // From here time moves only by runFor. After 4900 ms the old text still stands; 200 more make
  // 5100, past the five seconds, and the deletion becomes final.
  await page.clock.install({ time: 0 })
  await page.clock.pauseAt(60_000)
  await page.locator('#open-snack').click()
  await page.locator('#pe-snack').waitFor()
  await page.clock.runFor(4900)
  expect(await last.textContent()).toBe('已撤销')
  await page.clock.runFor(200)
  await expect.poll(() => last.textContent()).toBe('已删除')
})

test('two thumbs type on the keypad before either has lifted, and so does a keyboard', async () => {
  const result = page.locator('#result')
  const [one, nine] = [
    await middle(page.locator('[data-key="1"]')),
    await middle(page.locator('[data-key="9"]')),
  ]
  await touch('touchStart', one)
  // Lists both fingers, because the first is still down. The field held 178, so 1 and 9 make
  // 17819.
  await touch('touchStart', one, nine)
  await expect.poll(() => result.inputValue()).toBe('17819')
  await touch('touchEnd', nine)
  await touch('touchEnd')
  await page.getByRole('button', { name: '删除', exact: true }).last().tap()
  await page.locator('[data-key="5"]').focus()
  await page.keyboard.press('Enter')
  // Deleting took the 9 away, and Enter on the focused key added 5: 17819, 1781, 17815.
  await expect.poll(() => result.inputValue()).toBe('17815')
})

test('a search waits until Chinese input is composed', async () => {
  const field = page.getByRole('textbox', { name: '搜索学生姓名' })
  const searches = page.locator('#searches')
  await field.focus()
  // The letters stand in the field while they are being composed, yet no search may run. Only the
  // inserted character ends the composition and counts as one search.
  for (const text of ['c', 'ch', 'chen']) {
    await fingers.send('Input.imeSetComposition', {
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    })
  }
  expect(await field.inputValue()).toBe('chen')
  expect(await searches.textContent()).toBe('搜了 0 次')
  await fingers.send('Input.insertText', { text: '陈' })
  await expect.poll(() => page.locator('#found').textContent()).toBe('陈浩然、陈宇轩')
  expect(await searches.textContent()).toBe('搜了 1 次')
})

// Brackets and tags in a name have to come through as text, both in the list and on the button
// that shows the choice.
test('a class is picked from the list, whatever signs its name holds', async () => {
  await page.getByRole('button', { name: '初一(3)班' }).click()
  await page.getByRole('button', { name: '<b>初二</b>(1)班' }).click()
  await expect.poll(() => page.locator('#se-class-btn b').textContent()).toBe('<b>初二</b>(1)班')
  expect(await page.locator('#se-class-list').isHidden()).toBe(true)
})
