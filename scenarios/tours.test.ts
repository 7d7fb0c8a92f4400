import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Tours } from '../src/pe/tour/create-tours.ts'
import { openPairedPhone } from './support/pairing.ts'
import { openPhone, type PhoneOptions } from './support/phone.ts'

declare const PE_TOUR: Tours

/**
 * A phone that shows its tours although a script drives it. It opens beside the workbench, where a lesson that
 * begins now would ask for the teacher as well.
 */
async function openNewPhone(as: PhoneOptions['as'], tabName: string) {
  const phone = await openPairedPhone({ as })
  await phone.page.addInitScript(() => {
    localStorage.setItem('pe-m-onboarded', '1')
    Object.assign(globalThis, { PE_MT_FORCE_AUTOPLAY: true })
  })
  await phone.open(`index.html?tab=${tabName}`)
  return phone
}

const card = (page: Page) => page.getByRole('dialog')
const tab = (page: Page, name: string) => page.locator('.m-tabs').getByRole('button', { name })
const press = (page: Page, name: string) => card(page).getByRole('button', { name }).tap()
const seen = (page: Page, key: string) =>
  page.evaluate((name) => localStorage.getItem(name), `pe-m-tour.${key}`)
/** Longer than a tour takes to come up. */
const stayAway = async (page: Page) => {
  await page.waitForTimeout(700)
  expect(await card(page).count()).toBe(0)
}

test('a tab is explained once, and nothing behind the tour can be touched', async () => {
  const { page, app } = await openNewPhone('app', 'class')
  await card(page).getByText('课堂引导 · 1/2').waitFor()
  const bar = await tab(page, '记录').boundingBox()
  await page.touchscreen.tap((bar?.x ?? 0) + 20, (bar?.y ?? 0) + 20)
  app.happen({ kind: 'back' })
  await page.keyboard.press('Shift+Tab')
  await page.waitForTimeout(300)
  expect(await card(page).textContent()).toContain('课堂引导 · 1/2')
  expect(await card(page).evaluate((element) => element.contains(document.activeElement))).toBe(true)

  await press(page, '下一步')
  expect(await seen(page, 'classroom')).toBeNull()
  await press(page, '知道了')
  expect(await seen(page, 'classroom')).toBe('1')
  await page.reload()
  await tab(page, '记录').tap()
  await card(page).getByText('记录引导 · 1/2').waitFor()
  await page.keyboard.press('Escape')
  for (const name of ['课堂', '记录']) {
    await tab(page, name).tap()
    await stayAway(page)
  }
})

test('a tour leaves out what is not there, and comes back when its target went away', async () => {
  const { page } = await openNewPhone('browser', 'training')
  await page.getByText('云端训练功能请在澜跃 APP 中打开').waitFor()
  await stayAway(page)
  expect(await seen(page, 'training')).toBeNull()

  await tab(page, '我的').tap()
  await card(page).getByText('我的引导 · 1/2').waitFor()
  await page.evaluate(() => document.querySelector('#me-connection')?.setAttribute('style', 'display: none'))
  await expect.poll(() => card(page).count()).toBe(0)
  await tab(page, '我的').tap()
  await stayAway(page)
  expect(await seen(page, 'mine')).toBeNull()
  await page.reload()
  await card(page).getByText('我的引导 · 1/2').waitFor()
})

async function openDesktopPage() {
  const { page, open } = await openPhone({ as: 'browser' })
  await page.setViewportSize({ width: 1280, height: 800 })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await open('/pe/m/kit-tour.html')
  return page
}

const step = (page: Page) => page.locator('.pt-card h2')
const next = (page: Page) => page.getByRole('button', { name: '下一条' })

test('a tour opens what is folded away, and steps aside while the page asks something', async () => {
  const page = await openDesktopPage()
  expect(await page.evaluate(() => [PE_TOUR.show('none'), PE_TOUR.show('sample')])).toEqual([false, true])
  await next(page).click()
  await page.locator('#check').waitFor()
  await next(page).click()
  await page.locator('#export').click()
  await step(page).waitFor({ state: 'hidden' })
  await page.keyboard.press('Escape')
  await page.locator('#done').click()
  await expect.poll(() => step(page).textContent()).toBe('看结果')

  const dialogInFrame = (open: boolean) =>
    page
      .frameLocator('iframe')
      .locator('dialog')
      .evaluate((dialog, state) => {
        dialog.toggleAttribute('open', state)
      }, open)
  await dialogInFrame(true)
  await step(page).waitFor({ state: 'hidden' })
  await dialogInFrame(false)
  await page.getByRole('button', { name: '开始使用' }).click()
  expect(await page.evaluate(() => [PE_TOUR.active(), PE_TOUR.show('sample'), scrollY > 0])).toEqual([
    false,
    false,
    true,
  ])
})

test('whoever only reads a tour is back where they were, and can see it again', async () => {
  const page = await openDesktopPage()
  const field = page.getByLabel('查找学生')
  await field.focus()
  await page.evaluate(() => PE_TOUR.show('sample'))
  await next(page).click()
  await next(page).click()
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(0)
  await page.keyboard.press('Escape')
  expect(await page.evaluate(() => scrollY)).toBe(0)
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(true)

  await page.reload()
  expect(await page.evaluate(() => PE_TOUR.show('sample'))).toBe(false)
  await page.getByRole('banner').getByRole('button', { name: '使用引导' }).click()
  await expect.poll(() => step(page).textContent()).toBe('选批次')
})

test('a step that waits for a click leads on when there is nothing to click', async () => {
  const page = await openDesktopPage()
  await page.clock.install()
  await page.evaluate(() => PE_TOUR.start('waiting'))
  const forward = page.getByRole('button', { name: '开始使用' })
  await page.clock.runFor(4000)
  expect(await forward.count()).toBe(0)
  await page.clock.runFor(2500)
  await forward.click()
  expect(await page.evaluate(() => [PE_TOUR.active(), PE_TOUR.seen('waiting')])).toEqual([false, true])
})
