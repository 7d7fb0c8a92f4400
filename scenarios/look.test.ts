/*
 * Builds the list of pages from the `.html` files in the site's `pe/m` folder when the module
 * loads, so a new page is checked without being named here. One phone then opens them one after
 * another, with large text and reduced motion set up before the loop, and `lookFaults` has to
 * return an empty list for each.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { expect, inject, test } from 'vitest'
import { enlargeText, lookFaults } from './support/look.ts'
import { openPairedPhone } from './support/pairing.ts'

const CLASS = 'c=五年级3班&cid=c503'
const PATIENT = { timeout: 30_000 }

/** What pages are opened for, where that is not just the class. */
const VIEWS: Record<string, string[]> = {
  'index.html': ['workbench', 'class', 'records', 'me'].map((tab) => `tab=${tab}&${CLASS}`),
  'entrance.html': ['c=九年级1班&cid=c901'],
  'student.html': [`${CLASS}&uid=stu-50301`],
  'team.html': ['mode=local'],
  // It only leads on to the training application.
  'training.html': [],
}

/**
 * A file that `VIEWS` leaves out is opened once with the class query, while an empty list drops
 * it: `index.html` gives four addresses, `training.html` none.
 */
const addresses = readdirSync(join(inject('site'), 'pe/m'))
  .filter((file) => file.endsWith('.html') && file !== 'kit.html')
  .flatMap((file) => (VIEWS[file] ?? [CLASS]).map((search) => `${file}?${search}`))

test('on a small phone with large text, every page opens whole, legible and fit for a thumb', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await enlargeText(page)
  const shown = async (selector: string) =>
    (await page.locator(selector).filter({ visible: true }).count()) > 0
  for (const address of addresses) {
    await phone.open(address)
    await expect.poll(() => shown('button, a'), { ...PATIENT, message: address }).toBe(true)
    // This wait has to come second, because a page that has drawn nothing yet shows no `.m-wait`
    // either.
    await expect.poll(() => shown('.m-wait'), { ...PATIENT, message: address }).toBe(false)
    // The check is soft so that a faulty page does not keep the later ones from being looked at.
    expect.soft(await lookFaults(page), address).toEqual([])
    if (await shown('[aria-modal="true"]')) {
      await page.keyboard.press('Escape')
      expect.soft(await lookFaults(page), `${address}, behind its dialog`).toEqual([])
    }
  }
})
