/*
 * Opens several pages in turn and raises two kinds of error in each: a resize loop, which must not
 * appear in the page's text, and a thrown error, which must appear as an alert.
 */
import { expect, test } from 'vitest'
import { openPairedPhone } from '../support/pairing.ts'

const CLASS = 'c=五年级3班&cid=c503'

/** Each tells of uncaught errors in its own way. */
const pages = ['index.html', `class.html?${CLASS}`, `final.html?${CLASS}`, 'analysis.html']

test('a page tells of a script that failed, and not of sizes that follow in the next frame', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  phone.expectError(/out of chalk/)
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  for (const address of pages) {
    await phone.open(address)
    const report = await page.evaluate(async () => {
      const box = document.body.appendChild(document.createElement('div'))
      const heard = new Promise<string>((hear) => {
        addEventListener('error', ({ message }) => hear(message), { once: true })
      })
      // The callback resizes the very box it observes, which cannot be delivered in the same
      // frame, so the browser fires an `error` event on the window.
      new ResizeObserver(() => {
        box.style.height = '1px'
      }).observe(box)
      return heard
    })
    // Thrown from a timer, the error is uncaught in the page; thrown directly, it would only
    // reject `evaluate`.
    await page.evaluate(() => {
      setTimeout(() => {
        throw new Error('out of chalk')
      })
    })
    await page.getByRole('alert').filter({ hasText: 'out of chalk' }).waitFor()
    expect(report).toContain('ResizeObserver')
    expect(await page.locator('body').textContent(), address).not.toContain(report)
  }
})
