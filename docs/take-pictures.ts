import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium, type Page } from 'playwright-core'
import { findBrowser } from '../build/browser.ts'
import { buildSite } from '../build/site.ts'
import { startComputer } from '../stand-ins/computer/index.ts'

/** A school morning, whenever the pictures are taken. */
const MORNING = new Date('2026-10-14T10:05:00+08:00')
const TIME_ZONE = 'Asia/Shanghai'
const CLASS = { c: '五年级3班', cid: 'c503' }

/** The README's pictures: the page, and what the teacher has done on it. */
const pictures: Record<string, (page: Page) => Promise<void>> = {
  async index(page) {
    await page.getByLabel('关闭提醒').tap()
  },
  async rollcall(page) {
    // `nth` counts from zero: the second and the seventh.
    for (const absent of [1, 6]) await page.locator('.m-stu').nth(absent).tap()
  },
  async class(page) {
    await page.locator('.class-students > button').first().tap()
    for (const key of '98') await page.locator(`#class-keypad [data-key="${key}"]`).tap()
  },
}

process.env['TZ'] = TIME_ZONE
const site = await mkdtemp(join(tmpdir(), 'pictures-'))
// With the folder in front, since `buildSite` compares path endings and a bare `index` would match
// every `index.html`.
await buildSite({ outDir: site, only: Object.keys(pictures).map((name) => `m/${name}`) })
const computer = await startComputer({ site, now: () => MORNING })
const browser = await chromium.launch({ executablePath: await findBrowser() })
try {
  const page = await browser.newPage({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 1.5,
    hasTouch: true,
    isMobile: true,
    locale: 'zh-CN',
    timezoneId: TIME_ZONE,
  })
  // The computer has its time from `now`; the browser's clock is set separately, before the first
  // page loads.
  await page.clock.setSystemTime(MORNING)
  for (const [name, work] of Object.entries(pictures)) {
    // Spreading `false` adds nothing, so `index` gets the token without a class.
    const search = new URLSearchParams({ ...(name !== 'index' && CLASS), t: computer.token })
    await page.goto(new URL(`${name}.html?${search}`, computer.pairingAddress).href, {
      waitUntil: 'networkidle',
    })
    await work(page)
    const path = fileURLToPath(new URL(`${name}.png`, import.meta.url))
    await page.screenshot({ path, animations: 'disabled' })
  }
} finally {
  await browser.close()
  await computer.close()
  await rm(site, { recursive: true })
}
