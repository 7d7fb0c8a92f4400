/*
 * Saves pictures of the timer page, idle, running with laps and in countdown mode, once in
 * landscape on a phone and once on a tablet. Each size gets a phone of its own, and nothing is
 * compared.
 */
import { test } from 'vitest'
import { fingersOn, middleOf } from './support/fingers.ts'
import { openPhone } from './support/phone.ts'

test('shots', async () => {
  for (const [w, h] of [[844, 390], [820, 1180]] as const) {
    const phone = await openPhone({ as: 'browser' })
    const { page } = phone
    await page.setViewportSize({ width: w, height: h })
    const shot = (n: string, full = false) => page.screenshot({ path: `.cache/shots/t-${w}-${n}.png`, fullPage: full })
    await phone.open('timer.html?c=初一(3)班&cid=c3')
    await page.locator('[data-side="left"]').waitFor()
    await page.waitForTimeout(400)
    await shot('1idle')
    const fingers = await fingersOn(page)
    // Presses with a simulated finger on the middle of the element, down and up at once.
    const tap = async (s: string) => { await fingers.down(1, await middleOf(page, s)); await fingers.up(1) }
    await tap('[data-side="left"]')
    await page.locator('#sw-lap').waitFor()
    // The lap button is there, so the watch is running; three more taps follow, 230 ms apart.
    for (let i = 0; i < 3; i++) { await page.waitForTimeout(230); await tap('[data-side="left"]') }
    await page.waitForTimeout(1300)
    await shot('3run')
    await phone.open('timer.html?mode=countdown')
    await page.waitForTimeout(300)
    await shot('6count')
  }
}, 120000)
