/*
 * Fills the phone's storage with copies of a real receipt and then checks that scores and a roll
 * call still get through. The copies come from a receipt that the page wrote itself, so one score
 * has to be sent and settled first. Storage is topped up again before the roll call, because
 * sending scores may have freed some.
 */
import { expect, test } from 'vitest'
import { openPairedPhone } from '../support/pairing.ts'
import { useUpStorage } from '../support/storage.ts'

const CLASS = 'c=五年级3班&cid=c503'
const RECEIPT = 'pe-m-business-receipt:'

test('after a term of class tests a full phone still takes scores and roll calls', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  const enter = async () => {
    for (const key of '126') await page.locator(`#class-keypad [data-key="${key}"]`).tap()
    await page.locator('#sub').tap()
  }
  const arrived = (type: string) => computer.received().filter((record) => record.type === type).length
  const receipts = () =>
    page.evaluate((prefix) => Object.keys(localStorage).filter((key) => key.startsWith(prefix)), RECEIPT)

  await phone.open(`class.html?${CLASS}`)
  await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
  await enter()
  await expect.poll(() => arrived('classscore')).toBe(1)
  const waiting = () => Object.keys(localStorage).some((key) => key.startsWith('pe-m-queue-item:'))
  // The copy is taken when no queue item is left, so that it is made from a settled record.
  await expect.poll(() => page.evaluate(waiting), { timeout: 20_000 }).toBe(false)
  const [first = ''] = await receipts()
  await page.evaluate((key) => {
    const text = localStorage.getItem(key) ?? ''
    const qid = key.split(':')[1] ?? ''
    try {
      // The loop has no end of its own: setItem throws when storage is full, and the empty catch
      // ends it. Each twin swaps the last four characters of the qid for a number, 1000, then
      // 1001, in both key and text.
      for (let n = 1000; ; n++) {
        const twin = `${qid.slice(0, -4)}${n}`
        localStorage.setItem(key.replace(qid, twin), text.replaceAll(qid, twin))
      }
    } catch {}
  }, first)
  await useUpStorage(page)
  const before = (await receipts()).length

  await phone.open(`class.html?${CLASS}`)
  for (let pupil = 0; pupil < 2; pupil++) await enter()
  // One score from before and two entered on the full phone.
  await expect.poll(() => arrived('classscore'), { timeout: 20_000 }).toBe(3)
  await useUpStorage(page)
  await phone.open(`rollcall.html?${CLASS}`)
  await page.locator('.m-stu').first().tap()
  await page.getByRole('button', { name: /^提交点名/ }).tap()
  await page.getByText('电脑已保存这次点名').waitFor({ timeout: 20_000 })
  // More than 4000 receipts show that the phone really was full; fewer at the end show that old
  // ones made room.
  expect([before > 4000, (await receipts()).length < before]).toEqual([true, true])
})
