/*
 * Checks two parts of kit-hub.html by touch and keyboard: the sheet of choices behind a long
 * press, and the bar that reports waiting records. The page writes the outcome of each choice into
 * #last, which is how the first test knows whether anything was chosen.
 */
import { expect, test } from 'vitest'
import { fingersOn, middleOf } from './support/fingers.ts'
import { openPhone } from './support/phone.ts'

test('a long press opens the choices, and lifting the finger chooses nothing', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('kit-hub.html')
  const last = page.locator('#last')
  const sheet = page.getByRole('dialog')
  const fingers = await fingersOn(page)
  // The sheet must appear while the finger is still down; the finger lifts afterwards, over a
  // sheet that is already open.
  const hold = async () => {
    await fingers.down(1, await middleOf(page, '#row .m-grow'))
    await sheet.waitFor()
    await fingers.up(1)
  }

  await hold()
  // Nothing visible marks a choice that did not happen, so a stray click gets 300 ms to show
  // itself.
  await page.waitForTimeout(300)
  expect([await sheet.count(), await last.textContent()]).toEqual([1, '还没有操作'])
  await sheet.getByRole('button', { name: '请假' }).tap()
  await page.getByRole('button', { name: '撤销' }).tap()
  await expect.poll(() => last.textContent()).toBe('撤销了')

  await page.locator('#row').click({ button: 'right' })
  await sheet.getByRole('button', { name: '取消' }).tap()
  await expect.poll(() => last.textContent()).toBe('选了 取消')
  await page.locator('#row').tap()
  await expect.poll(() => last.textContent()).toBe('点了')
})

test('the queue bar keeps the focus while it has nothing new to say', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('kit-hub.html')
  const bar = page.locator('#m-queuebar')
  const known = bar.getByRole('button', { name: '知道了' })
  await known.focus()
  // An event without news. If the bar rebuilt its button for it, the focused element would be gone
  // and the focus lost with it.
  await page.evaluate(() => dispatchEvent(new CustomEvent('pe-m-hub', { detail: {} })))
  expect(await known.evaluate((button) => button === document.activeElement)).toBe(true)

  await page.keyboard.press('Enter')
  await expect
    .poll(() => bar.textContent())
    .toBe('有 1 条记录存在手机里，需要你处理一下（1 条超过 1 天还没送到电脑）去处理')
  expect(await bar.getByRole('link').getAttribute('href')).toBe(`connection.html?t=${phone.computer.token}`)
})
