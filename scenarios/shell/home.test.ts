/*
 * Checks how the home page opens and where it leads: by account and first use, with late answers,
 * through its tabs, into roll call and after a script error. The small helpers name places and
 * panels, so the tests read as a teacher's path. Where the moment before an answer matters,
 * holdAnswers keeps the app's replies back until the test lets them go.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

const place = (page: Page) => new URL(page.url())
/**
 * Compares the whole path and leaves out the query and hash, which tests check on their own with
 * place.
 */
const isAt = (page: Page, file: string) => page.waitForURL((url) => url.pathname === file)
const panel = (page: Page, name: string) => page.locator(`[data-panel="${name}"]`)
const tab = (page: Page, name: string) => page.locator('.m-tabs').getByRole('button', { name })

/** The app says nothing to the page until the result is called. */
async function holdAnswers(page: Page): Promise<() => void> {
  // A stand-by that is replaced at once, since a promise runs its function while it is being made.
  let answer: () => void = () => undefined
  const late = new Promise<void>((resolve) => {
    answer = resolve
  })
  await page.route('**/phone-app/call', async (route) => {
    // Calls that arrive meanwhile wait on the same promise. Once it is resolved, later ones pass
    // straight through to the usual handler.
    await late
    await route.fallback()
  })
  return answer
}

// Changes the account under one phone: signed out, then teacher, then parent. The choice made on
// the first day leads to the class list once; the next opening stays on the home page.
test('the first day begins where the teacher wanted to, and every other one on the home page', async () => {
  const phone = await openPhone({ as: 'app', state: 'signedOut' })
  const { page, app } = phone
  phone.expectError(/404/)
  await phone.open('index.html')
  await isAt(page, '/pe/m/onboard.html')
  // The button stays locked until the statement has been ticked, which the taps below do.
  expect(await page.getByRole('button', { name: '请先阅读并勾选上方说明' }).isDisabled()).toBe(true)
  await page.getByText('手机先上课').tap()
  await page.getByText('我已阅读并同意以上说明').tap()
  await page.getByRole('button', { name: '我已了解，开始使用' }).tap()
  await isAt(page, '/pe/m/account.html')
  await page.getByText('尚未关联教师账号').waitFor()

  app.set('teacher')
  await phone.open('index.html')
  await isAt(page, '/pe/m/local-roster.html')
  await phone.open('index.html')
  await page.getByText('手机里还没有班级').or(page.getByText('尚未选择班级')).first().waitFor()

  // Held before the event is sent, or the answer could come so fast that the checking notice is
  // never seen.
  const answerAgain = await holdAnswers(page)
  app.push({ event: 'homeSessionInvalidated' })
  await page.getByText('正在核验账号').waitFor()
  answerAgain()
  await page.getByText('今天先做').waitFor()
  // Drawing the page again after the check must not leave a second row of tabs.
  expect(await page.locator('.m-tabs').count()).toBe(1)

  app.set('parent')
  await phone.open('index.html')
  await isAt(page, '/training/index.html')
  expect(place(page).hash).toBe('#/packages/parent/index')
})

test('an answer that comes late still opens the page', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  // Installed before the page opens, so its timers use this clock and twelve seconds pass at once.
  await page.clock.install()
  const answer = await holdAnswers(page)
  await phone.open('index.html')
  await page.getByText('正在核验账号').waitFor()
  await page.clock.runFor(12_000)
  await page.getByText('账号状态暂时无法确认').waitFor()
  // The page has already reported that it can't confirm the account. The late answer still has to
  // replace that message.
  answer()
  await page.getByText('今天先做').waitFor()
})

test('tabs change by tap and swipe, and each keeps its place', async () => {
  const phone = await openPairedPhone({ as: 'browser', size: 'small' })
  const { page } = phone
  await phone.open('index.html')
  await page.getByRole('button', { name: '关闭提醒' }).tap()
  const offset = () => page.evaluate(() => window.scrollY)
  const scrollTo = (top: number) => page.evaluate((y) => window.scrollTo(0, y), top)
  await scrollTo(200)
  await tab(page, '课堂').tap()
  await panel(page, 'register').getByText('班级资料').waitFor()
  // A tab seen for the first time starts at the top, although the one before stood at 200.
  await expect.poll(offset).toBe(0)
  await scrollTo(300)
  await expect.poll(offset).toBe(300)

  const fingers = await fingersOn(page)
  // Starts on a button, the usual place for a thumb, and moves 120 to the right, which leads to
  // the tab on the left.
  const start = await middleOf(page, '[data-panel="register"] .home-scenes button >> nth=1')
  await fingers.down(1, start)
  for (const part of [40, 80, 120]) await fingers.move(1, { x: start.x + part, y: start.y })
  await fingers.up(1)
  await panel(page, 'home').waitFor()
  // Home returns to 200, and register keeps its 300 for the step back after the reload.
  await expect.poll(offset).toBe(200)

  await page.reload()
  await panel(page, 'home').getByText('今天先做').waitFor()
  await expect.poll(offset).toBe(200)
  await page.goBack()
  await panel(page, 'register').waitFor()
  await expect.poll(offset).toBe(300)
})

test('an entry opens for the class at hand, or says what is missing', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  phone.expectError(/404/)
  const [first, second] = computer.school.classes
  if (!first || !second) throw new Error('the school has too few classes')
  // The second class stays in the school but loses its PE class, which is what the sheet below
  // reports.
  computer.school.peClasses = computer.school.peClasses.filter(
    ({ rosterClassId }) => rosterClassId !== second.id,
  )
  await phone.open(`index.html?tab=class&c=${encodeURIComponent(first.name)}&cid=${first.id}`)
  // Other panels can hold the same button while hidden, so only the visible one is taken.
  await page.getByRole('button', { name: '切换班级' }).filter({ visible: true }).tap()
  await page.getByRole('button', { name: `${second.name}（` }).tap()
  await panel(page, 'register').getByRole('button', { name: '点名签到' }).tap()
  const sheet = page.getByRole('dialog', { name: `${second.name} 还没加入体育课` })
  // Accepting the offer has to carry the first class into the address, together with a pcid.
  await sheet.getByRole('button', { name: `改用 ${first.name}` }).tap()
  await isAt(page, '/m/rollcall.html')
  expect(Object.fromEntries(place(page).searchParams)).toMatchObject({ c: first.name, cid: first.id })
  expect(place(page).searchParams.get('pcid')).toBeTruthy()
})

test('a failing script leaves a way on', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page } = phone
  phone.expectError(/out of chalk|no board/)
  await phone.open('index.html?tab=me')
  await panel(page, 'me').waitFor()
  await page.evaluate(() => {
    // Thrown from a timer, the error reaches the window as uncaught. Thrown directly, it would
    // only make evaluate fail. The rejected promise covers the second way a script can fail.
    setTimeout(() => {
      throw new Error('out of chalk')
    })
    void Promise.reject(new Error('no board'))
  })
  const card = page.getByRole('alert').filter({ hasText: '页面暂时无法正常显示' })
  await card.getByText('诊断详情').tap()
  await card.getByText(/Promise: no board/).waitFor()
  expect(await card.innerText()).toContain('Uncaught Error: out of chalk @')
  await card.getByRole('button', { name: '返回上页' }).tap()
  await panel(page, 'home').waitFor()
  expect(await card.count()).toBe(0)
})
