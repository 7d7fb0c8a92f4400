import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'

const CLASS = 'rollcall.html?c=五年级3班&cid=c503'

const student = (page: Page, at: number) => page.locator('.m-stu').nth(at)

/** What the computer has of the roll calls: when, how, who was away, how far it is. */
const calls = ({ received }: Pick<Computer, 'received'>) =>
  received()
    .filter(({ type }) => type === 'rollcall')
    .map(({ data, state }) => {
      const names = (list: unknown) => ((list ?? []) as { name: string }[]).map(({ name }) => name)
      return [data['date'], ...names(data['absent']), ...names(data['late']), ...names(data['leave']), state]
    })

test.each([
  ['a full class', 3, false],
  ['a class with five exceptions', 11, true],
])('from the home page, %s takes %i taps', async (_, expected, exceptions) => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  let taps = 0
  const tap = async (label: string | RegExp) => {
    taps++
    const button = page.getByRole('button', { name: label, exact: true })
    await button.filter({ visible: true }).first().tap()
  }
  const fingers = await fingersOn(page)
  const hold = async (at: number, choice: RegExp) => {
    taps++
    await fingers.down(1, await middleOf(page, `.rollcall-cell:nth-child(${at + 1}) b`))
    await page.getByRole('dialog').waitFor()
    await fingers.up(1)
    await tap(choice)
  }

  await phone.open('index.html')
  await tap('课堂')
  await tap(/^点名签到/)
  await student(page, 44).waitFor()
  const names = await page.locator('.m-stu > b').allTextContents()
  if (exceptions) {
    for (const at of [0, 3, 4]) {
      taps++
      await student(page, at).tap()
    }
    await hold(1, /^标迟到/)
    await hold(2, /^请假登记/)
    await tap('确认登记')
  }
  await tap(/^提交点名/)
  expect(taps).toBe(expected)
  await page.getByText('电脑已保存这次点名').waitFor()
  const today = await page.evaluate(() => new Date().toLocaleDateString('sv'))
  const away = exceptions ? [0, 3, 4, 1, 2].map((at) => names[at]) : []
  expect(calls(computer)).toEqual([[today, ...away, 'committed']])
})

test('two days without Wi-Fi, the app ended right after the first submit: both arrive once, each under its day', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { computer, app } = phone
  const wifi = app.network
  const clock = phone.page.context().clock
  const dayOf = (time: number) => new Date(time).toLocaleDateString('sv', { timeZone: 'Asia/Shanghai' })
  const now = Date.now()
  const yesterday = now - 86_400_000

  app.network = { addresses: [], hosts: {} }
  await clock.setFixedTime(yesterday)
  await phone.open(CLASS)
  await student(phone.page, 7).tap()
  await phone.page.locator('#sub').tap()
  await phone.page.close()

  await clock.setFixedTime(now)
  const page = await phone.newTab()
  await phone.open(CLASS, page)
  await page.locator('.m-counts', { hasText: '45' }).waitFor()
  await page.locator('#sub').tap()
  await page.getByText('点名已存手机').waitFor()
  expect(calls(computer)).toEqual([])

  app.network = wifi
  await expect.poll(() => calls(computer).length, { timeout: 40_000 }).toBe(2)
  await expect
    .poll(() => calls(computer))
    .toEqual([
      [dayOf(yesterday), '黄思远', 'committed'],
      [dayOf(now), 'committed'],
    ])
})

test('a roll call left half done the day before says so where the thumb is, and can be made of today', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  const { clock } = page.context()
  const now = Date.now()
  await clock.setSystemTime(now - 86_400_000)
  await phone.open(CLASS)
  await student(page, 2).tap()
  await phone.leave()
  await clock.setSystemTime(now)
  await phone.comeBack()
  await student(page, 22).tap()
  const notice = page.locator('.m-foot').getByText('没提交的点名：直接提交会记在那一天')
  await notice.waitFor()
  const { y = 0, height = 0 } = (await notice.boundingBox()) ?? {}
  expect([y > 320, y + height < 640]).toEqual([true, true])

  const date = page.getByLabel('点名日期')
  await date.tap()
  const today = (await date.getAttribute('max')) ?? ''
  expect(today).toBe(new Date(now).toLocaleDateString('sv'))
  await date.fill(today)
  await notice.waitFor({ state: 'detached' })
})

test('a plain page that loses the network at its first drawing takes a leave, and sends it by itself', async () => {
  const phone = await openPairedPhone({ as: 'browser', size: 'cheap' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  let cut = true
  // Whatever is asked for after the first drawing fails, however soon.
  await page.route('**/*', async (route) => {
    const drawn = route.request().resourceType() !== 'document' && (await student(page, 0).count()) > 0
    await (cut && drawn ? route.abort('internetdisconnected') : route.continue())
  })
  await phone.open(CLASS)
  await student(page, 44).waitFor()
  await page.context().setOffline(true)
  expect(await page.evaluate(() => isSecureContext)).toBe(false)

  const fingers = await fingersOn(page)
  await fingers.down(1, await middleOf(page, '.rollcall-cell:nth-child(2) b'))
  await page.getByRole('dialog').waitFor()
  await fingers.up(1)
  await page.getByRole('button', { name: /^请假登记/ }).tap()
  await page.getByLabel('原因').fill('发烧')
  await page.getByRole('button', { name: '确认登记' }).tap()
  await page.locator('#sub').tap()
  await page.getByText('连上电脑后会自动发送').waitFor()
  expect(await student(page, 0).isDisabled()).toBe(true)
  expect(calls(computer)).toEqual([])

  cut = false
  await page.context().setOffline(false)
  await page.getByText('电脑已保存这次点名').waitFor({ timeout: 40_000 })
  expect(calls(computer)).toEqual([[expect.any(String), '李梓涵', 'committed']])
})

test('a look at another app while marking and while sending loses nothing and sends nothing twice', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open(CLASS)
  await student(page, 1).tap()
  await phone.leave()
  await phone.comeBack()
  await student(page, 2).tap()
  computer.control.delayReplies(500)
  await page.locator('#sub').tap()
  await phone.leave()
  await page.waitForTimeout(800)
  await phone.comeBack()
  await page.getByText('电脑已保存这次点名').waitFor()
  expect(calls(computer)).toEqual([[expect.any(String), '李梓涵', '张子轩', 'committed']])
})
