/*
 * Clicks through the guided tours of the sample page at a wide and a narrow size and saves a
 * numbered picture after most steps. The clicks depend on each other, since each one brings up the
 * step that the next expects.
 */
import { test } from 'vitest'
import { openPhone } from './support/phone.ts'

declare const PE_TOUR: { show(key: string): boolean, start(key: string): boolean, close(): void }

test.each([
  ['d', 1280, 800],
  ['s', 390, 700],
] as const)('look %s', async (name, width, height) => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await page.setViewportSize({ width, height })
  await phone.open('/pe/m/kit-tour.html')
  let n = 0
  // The pause gives movements time to settle. The number rises with each picture, so the files
  // sort in the order of the steps: `d1`, `d2` and so on.
  const shot = async () => { await page.waitForTimeout(700); await page.screenshot({ path: `/tmp/tours/${name}${++n}.png` }) }
  await shot()
  // Logs what the tour answers for a key it may know and for one named "nothing", without checking
  // either.
  console.log(await page.evaluate(() => [PE_TOUR.show('sample'), PE_TOUR.show('nothing')]))
  await shot()
  await page.getByRole('button', { name: '下一条' }).click()
  await shot()
  await page.getByRole('button', { name: '下一条' }).click()
  await shot()
  await page.locator('#export').click()
  await shot()
  await page.locator('#done').click()
  await shot()
  await page.getByRole('button', { name: '开始使用' }).click()
  await shot()
  await page.evaluate(() => PE_TOUR.start('team'))
  await page.waitForTimeout(5000)
  await page.getByRole('button', { name: '下一条' }).click()
  await shot()
  await page.waitForTimeout(5000)
  await shot()
})
