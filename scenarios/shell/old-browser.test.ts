/*
 * Opens each listed page twice: first as it is, where no warning may appear, then as an old
 * browser would meet it, where the warning must.
 */
import { expect, test } from 'vitest'
import { openPhone } from '../support/phone.ts'

const pages = ['class.html', 'connection.html', 'account.html', '/training/index.html']

test.each(pages)('a browser too old to read %s is told so, and no other one', async (name) => {
  const phone = await openPhone({ as: 'browser', size: 'cheap' })
  const { page } = phone
  const word = page.getByText('这部手机的浏览器太旧')
  await phone.open(name)
  await page.locator('button, a').filter({ visible: true }).first().waitFor()
  expect(await word.count()).toBe(0)

  // A script that can't be read has no stack to tell of.
  phone.expectError(/^$/)
  // Takes effect from the next load on. The broken script below fails to parse, as newer syntax
  // does in an old browser.
  await page.addInitScript('delete globalThis.CSSLayerBlockRule')
  await page.route(/\/assets\/.*\.js$/, (route) =>
    route.fulfill({ contentType: 'text/javascript', body: 'const newer = ;' }),
  )
  await phone.open(name)
  await word.waitFor()
  await phone.screenshot(`old-browser-${name.replaceAll('/', '-')}`)
})
