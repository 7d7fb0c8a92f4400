/*
 * Plays guided tours in a real browser and checks what they light up, when they give way and what
 * they remember. The phone's tab tours are drawn as a dialog and come up by themselves or through
 * PE_MT; the workbench tours are injected by loadTours, which has to run before PE_TOUR is called.
 * Both share isLit, which compares boxes on the screen. What has been seen outlives a reload, so
 * several tests reload the page to tell a finished tour from one that was cut short.
 */
import type { Frame, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { tabTours } from '../src/pe/m/shell/tour/steps.ts'
import { operatorConsole } from '../src/pe/tour/content/operators.ts'
import type { Tours } from '../src/pe/tour/create-tours.ts'
import type { TourStep } from '../src/pe/tour/definition.ts'
import { openPairedPhone } from './support/pairing.ts'
import type { PhoneOptions } from './support/phone.ts'
import { newWorkbench } from './support/workbench.ts'

/**
 * These globals live in the browser page, so they can be named just inside functions handed to
 * evaluate. The test process has no such variables.
 */
declare const PE_MT: { start(key: string): boolean }
declare const PE_TOUR: Tours
declare const PE_TOUR_CONTENT: object

/**
 * A phone that shows its tours although a script drives it. It opens beside the workbench, where a lesson that
 * begins now would ask for the teacher as well.
 */
async function openNewPhone(as: PhoneOptions['as'], tabName: string) {
  const phone = await openPairedPhone({ as, size: 'cheap' })
  // An init script runs before the page's own scripts on each navigation, so both values are there
  // again after a reload. It leaves the marks of seen tours alone, which the tests with a reload
  // depend on.
  await phone.page.addInitScript(() => {
    localStorage.setItem('pe-m-onboarded', '1')
    Object.assign(globalThis, { PE_MT_FORCE_AUTOPLAY: true })
  })
  await phone.open(`index.html?tab=${tabName}`)
  return phone
}

/**
 * Matches whatever dialog is open. With two open at once a tap through `press` would fail, because
 * Playwright refuses an ambiguous target.
 */
const card = (page: Page) => page.getByRole('dialog')
const tab = (page: Page, name: string) => page.locator('.m-tabs').getByRole('button', { name })
const press = (page: Page, name: string) => card(page).getByRole('button', { name }).tap()
/**
 * Gives null until a tour is stored as seen, then '1'. The key goes in as an argument because the
 * callback is sent to the page and cannot reach variables of the test.
 */
const seen = (page: Page, key: string) =>
  page.evaluate((name) => localStorage.getItem(name), `pe-m-tour.${key}`)
/** Longer than a tour takes to come up. */
const stayAway = async (page: Page) => {
  // A poll for "no card" would pass at once, before a tour had its chance to appear, so real time
  // has to go by first.
  await page.waitForTimeout(700)
  expect(await card(page).count()).toBe(0)
}

/** Waits until the light falls on a thing: at least its middle lies in the hole. */
async function isLit(hole: Locator, thing: Locator, step: string): Promise<void> {
  const liesInside = async () => {
    const [around, box] = [await hole.boundingBox(), await thing.boundingBox()]
    // A box is null while its element is not visible. That counts as not lit yet, and the poll
    // asks again.
    if (!around || !box) return false
    // The middle of the thing, measured from the corner of the hole. A thing at x 40 that is 100
    // wide, in a hole at x 30 that is 120 wide, gives 40 + 50 - 30 = 60, which lies between 0 and
    // 120.
    const [x, y] = [box.x + box.width / 2 - around.x, box.y + box.height / 2 - around.y]
    return x > 0 && x < around.width && y > 0 && y < around.height
  }
  await expect.poll(liesInside, { message: step, timeout: 15_000 }).toBe(true)
}

/** What each step of a tab's tour speaks of, in the page's own words. */
const SPOKEN_OF: Record<string, string[][]> = {
  dashboard: [['今天要上的课'], ['切换班级', '进入课堂'], ['点名签到', '体质健康', '积分记录', '随手拍']],
  classroom: [['当前班级'], ['点名签到']],
  training: [['日常训练', '训练考勤', '训练计划', '田径秒表'], ['田径秒表']],
  records: [['手机近期登记'], ['查看状态']],
  mine: [['连接电脑'], ['自建班级', '本周登记', '待传记录']],
}

test('every step of every tab’s tour lights up what it speaks of', async () => {
  // In the app the training tab is the training application, which has no tour.
  const { page, open } = await openPairedPhone({ as: 'browser', size: 'cheap' })
  await open('index.html')
  await page.getByRole('button', { name: '关闭提醒' }).tap()
  // The steps come from the app's own table: `label` finds the tab, `panel` limits the search for
  // words, and `key` names both the tour and its row in SPOKEN_OF.
  for (const { key, label, panel, steps } of tabTours) {
    await tab(page, label).tap()
    await page.locator(`[data-panel="${panel}"]`).waitFor()
    if (panel === 'training') await page.getByText('云端训练功能请在澜跃 APP 中打开').tap()
    // Start is called again and again until it answers true, so a tab that is not ready yet merely
    // costs another try.
    await expect.poll(() => page.evaluate((tour) => PE_MT.start(tour), key)).toBe(true)
    // Whoever adds a step or a tab to the app must add its words to SPOKEN_OF, or this fails. A
    // missing row fails here too, so the empty fallback below cannot hide it.
    expect(SPOKEN_OF[key]).toHaveLength(steps.length)
    for (const [at, things] of (SPOKEN_OF[key] ?? []).entries()) {
      // Steps are shown counted from 1: in a tour of three, `at` 0 reads 1/3. Waiting for the line
      // makes sure the light is judged for this step and not the one before.
      const line = `${label}引导 · ${at + 1}/${steps.length}`
      await card(page).getByText(line).waitFor()
      // Where a step names several things, the middle of each has to lie in the same hole.
      for (const words of things) {
        const thing = page.locator(`[data-panel="${panel}"]`).getByText(words).first()
        await isLit(page.locator('.m-tour-hole'), thing, `${line} ${words}`)
      }
      // The last step has a different button. With three steps, `at` 0 and 1 press 下一步 and `at` 2
      // presses 知道了.
      await press(page, at + 1 < steps.length ? '下一步' : '知道了')
    }
  }
})

test('a tab is explained once, and nothing behind the tour can be touched', async () => {
  const { page, app } = await openNewPhone('app', 'class')
  await card(page).getByText('课堂引导 · 1/2').waitFor()
  const bar = await tab(page, '记录').boundingBox()
  // A raw touch at a point inside the 记录 button. A locator's tap would wait for the covered button
  // to become reachable and run into its timeout instead of testing the cover.
  await page.touchscreen.tap((bar?.x ?? 0) + 20, (bar?.y ?? 0) + 20)
  // The back key of the app and a backward Tab are two more ways out. After them the same step
  // must still be showing and the focus must still be inside the card.
  app.happen({ kind: 'back' })
  await page.keyboard.press('Shift+Tab')
  await page.waitForTimeout(300)
  expect(await card(page).textContent()).toContain('课堂引导 · 1/2')
  expect(await card(page).evaluate((element) => element.contains(document.activeElement))).toBe(true)

  await press(page, '下一步')
  // Going on to the second step stores nothing; the mark is written when the tour is finished.
  expect(await seen(page, 'classroom')).toBeNull()
  await press(page, '知道了')
  expect(await seen(page, 'classroom')).toBe('1')
  await page.reload()
  await tab(page, '记录').tap()
  await card(page).getByText('记录引导 · 1/2').waitFor()
  // Escape counts as having seen the tour, as the second visit to 记录 below shows.
  await page.keyboard.press('Escape')
  for (const name of ['课堂', '记录']) {
    await tab(page, name).tap()
    await stayAway(page)
  }
})

test('a tour leaves out what is not there, and comes back when its target went away', async () => {
  const { page } = await openNewPhone('browser', 'training')
  await page.getByText('云端训练功能请在澜跃 APP 中打开').waitFor()
  // In a browser this tab shows a notice where the app has the training application. The tour does
  // not come up, and it must not be marked as seen for that.
  await stayAway(page)
  expect(await seen(page, 'training')).toBeNull()

  await tab(page, '我的').tap()
  await card(page).getByText('我的引导 · 1/2').waitFor()
  // Hiding the target in the middle of the tour takes the card away. Tapping the tab again does
  // not bring it back in this page load, but nothing is stored, so the reload starts it at step 1.
  await page.evaluate(() => document.querySelector('#me-connection')?.setAttribute('style', 'display: none'))
  await expect.poll(() => card(page).count()).toBe(0)
  await tab(page, '我的').tap()
  await stayAway(page)
  expect(await seen(page, 'mine')).toBeNull()
  await page.reload()
  await card(page).getByText('我的引导 · 1/2').waitFor()
})

/** Loads the tours as a page of the desktop workbench does; `steps` become the tour `sample`. */
async function loadTours(page: Page | Frame, steps?: TourStep[]): Promise<void> {
  // The order matters: the content script has to create PE_TOUR_CONTENT before `sample` can be put
  // into it, and `sample` is in place before the script that plays the tours is loaded.
  await page.addScriptTag({ url: '/pe/pe-tour-content.js' })
  const sample = steps && { title: '样例 · 使用引导', steps }
  // `void` keeps evaluate from sending the whole content object back to the test. Without `steps`,
  // `sample` is simply undefined.
  await page.evaluate((tour) => void Object.assign(PE_TOUR_CONTENT, { sample: tour }), sample)
  await page.addScriptTag({ url: '/pe/pe-tour.js' })
}

const step = (page: Page | Frame) => page.locator('.pt-card h2')
const next = (page: Page | Frame) => page.getByRole('button', { name: /下一条|开始使用/ })

test('every step of the operators’ tour points at a part of their console', async () => {
  const workbench = await newWorkbench()
  const { page, cloud } = workbench
  cloud.settings.adminKey = 'key-of-this-test'
  // Installed before the workbench opens, so that its timers run on a clock the test can push
  // forward.
  await page.clock.install()
  await workbench.open()
  await page.getByRole('button', { name: '管理员台' }).click()
  await workbench.tab.getByLabel('管理员密钥').waitFor()
  // The console is a frame with its own globals, so the tours are loaded into that frame. Loaded
  // into the outer page, they could not find the parts by their selectors.
  const admin = page.frame({ url: /admin\.html/ }) ?? expect.fail('the console is not framed')
  await loadTours(admin)
  expect(await admin.evaluate(() => PE_TOUR.show('admin'))).toBe(true)

  // One name per step, in the order of the tour; the fourth and fifth steps both point at 标准审核. A
  // step beyond the list stops the test with its title.
  const parts = ['管理员密钥', '用户总览', '用户反馈', '标准审核', '标准审核', '退出登录']
  for (const [at, { t: title }] of operatorConsole.steps.entries()) {
    const name = parts[at] ?? expect.fail(`nothing is known of ${title}`)
    const part = admin
      .locator('main')
      .getByLabel(name)
      .or(admin.locator('main button', { hasText: name }))
    await expect.poll(() => step(admin).textContent()).toBe(title)
    await isLit(admin.locator('.pt-ring'), part, title)
    // The first step lights the key field, so the key is entered while that step is showing,
    // before the tour moves on to the other parts.
    if (at === 0) {
      await part.fill(cloud.settings.adminKey)
      await part.press('Enter')
    }
    // Fires whatever timers fall due in the next 8 seconds, without waiting that long.
    await page.clock.runFor(8000)
    await next(admin).click()
  }
  await admin.getByRole('banner').getByRole('button', { name: '使用引导' }).waitFor()
})

test('a tour steps aside while a frame of its page asks something', async () => {
  const workbench = await newWorkbench()
  const { page, tab: desk } = workbench
  await workbench.open()
  await desk.getByRole('navigation').getByRole('button', { name: '队伍管理' }).click()
  // The tour runs in the outer page and points at the frame, while the question below is asked
  // inside the frame. The tour has to notice it across that border.
  await loadTours(page, [{ t: '管理队伍', d: '短', sel: 'iframe' }])
  await page.evaluate(() => PE_TOUR.show('sample'))
  await step(page).waitFor()
  // The event goes straight to the button. An ordinary click would first require that nothing of
  // the tour lies over it.
  await desk.getByRole('button', { name: '新建队伍' }).first().dispatchEvent('click')
  await step(page).waitFor({ state: 'hidden' })
  await desk
    .getByRole('dialog')
    .getByRole('button', { name: /取消|关闭/ })
    .first()
    .click()
  // The same step returns by itself once the dialog is closed; nobody calls show again.
  await step(page).waitFor()
})

/** 我的 has something folded away, something that asks, and more than fits on the screen. */
const THROUGH_MY_TAB: TourStep[] = [
  { t: '看数字', d: '短', sel: '.my-stats', place: 'right' },
  { t: '打开折起的内容', d: '短', sel: '.me-settings select' },
  { t: '点提醒', d: '短', sel: '[aria-label="工作提醒"]', kind: 'click' },
  { t: '看结果', d: '短', sel: '.me-settings select' },
]

async function openMyTab(steps = THROUGH_MY_TAB): Promise<Page> {
  const { page, open } = await openPairedPhone({ as: 'browser', size: 'small' })
  await page.emulateMedia({ reducedMotion: 'reduce' })
  await page.clock.install()
  await open('index.html?tab=me')
  await page.locator('.my-stats').waitFor()
  // The page's half of the bargain: when `pe-ui-reveal` reaches an element inside a closed
  // `details`, this opens it. The listener is gone after a reload.
  await page.evaluate(() =>
    addEventListener('pe-ui-reveal', ({ target }) => {
      if (target instanceof Element) target.closest('details')?.setAttribute('open', '')
    }),
  )
  await loadTours(page, steps)
  return page
}

test('a tour opens what is folded away, and goes on once what a click has opened is closed', async () => {
  const page = await openMyTab()
  // An unknown name is refused with false, and the refusal does not keep the next tour from
  // starting.
  expect(await page.evaluate(() => [PE_TOUR.show('none'), PE_TOUR.show('sample')])).toEqual([false, true])
  await next(page).click()
  await page.getByText('教师插画').waitFor()
  await next(page).click()
  // This step is of the kind `click`, so pressing its target moves the tour on, not the tour's own
  // button. The dialog that opens hides the tour until it is closed.
  await page.getByRole('button', { name: '工作提醒' }).click()
  await step(page).waitFor({ state: 'hidden' })
  await page.getByRole('dialog', { name: '工作提醒' }).getByRole('button', { name: '关闭' }).click()
  await expect.poll(() => step(page).textContent()).toBe('看结果')
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(0)
  await next(page).click()
  // Once finished, the tour is no longer active, show refuses it as already seen, and the page
  // stays scrolled where the last step left it.
  expect(await page.evaluate(() => [PE_TOUR.active(), PE_TOUR.show('sample'), scrollY > 0])).toEqual([
    false,
    false,
    true,
  ])
})

test('whoever only reads a tour is back where they were, and can see it again', async () => {
  const page = await openMyTab()
  const button = page.getByRole('button', { name: '课堂工具', exact: true })
  await button.focus()
  await page.evaluate(() => PE_TOUR.show('sample'))
  await next(page).click()
  await expect.poll(() => page.evaluate(() => scrollY)).toBeGreaterThan(0)
  await page.keyboard.press('Escape')
  // Unlike a tour in which the reader clicked something, one that was merely read and then left
  // puts both the scroll position and the focus back.
  expect(await page.evaluate(() => scrollY)).toBe(0)
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true)

  await page.reload()
  await page.locator('.my-stats').waitFor()
  // Injected scripts do not survive a reload, so they are loaded again. What has been seen does
  // survive, which is why show now answers false while the button in the header still plays the
  // tour.
  await loadTours(page, THROUGH_MY_TAB)
  expect(await page.evaluate(() => PE_TOUR.show('sample'))).toBe(false)
  await page.locator('header').getByRole('button', { name: '使用引导' }).click()
  await expect.poll(() => step(page).textContent()).toBe('看数字')
})

test('a step that waits for a click leads on when there is nothing to click', async () => {
  const page = await openMyTab([{ t: '点还没有的按钮', d: '短', sel: '#later', kind: 'click' }])
  // From here the page's time stands still and moves by runFor alone, so the two waits below are
  // exact.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.evaluate(() => PE_TOUR.start('sample'))
  await page.clock.runFor(4000)
  // After 4 seconds the step still waits for its click; after 4 + 2.5 = 6.5 seconds it offers the
  // button. The limit lies between the two.
  expect(await next(page).count()).toBe(0)
  await page.clock.runFor(2500)
  await page.clock.resume()
  await next(page).click()
  // The tour counts as seen although its target never appeared.
  expect(await page.evaluate(() => [PE_TOUR.active(), PE_TOUR.seen('sample')])).toEqual([false, true])
})
