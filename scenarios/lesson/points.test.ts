import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { createContext, withLesson } from '../../src/pe/m/shell/lessons/resolution.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { defaultOwner } from '../../stand-ins/owners.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

const CLASS = 'points.html?c=五年级3班&cid=c503'
const DAY_MS = 86_400_000
const SLOW = { timeout: 40_000 }
const PHOTO =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const card = (page: Page, at: number) => page.locator('.m-stu').nth(at)
const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')

/** Score and status word of each card. */
const standings = (page: Page) =>
  page
    .locator('.m-stu')
    .evaluateAll((cards) =>
      cards.map(
        (one) =>
          `${one.querySelector('.points-score')?.textContent}${one.querySelector('small')?.textContent}`,
      ),
    )

/** The students' rows that the page has made in the computer's ledger. */
const rows = (computer: Computer) =>
  computer.points().personal.filter(({ point_id }) => point_id.includes('hub-point-'))

/** Those rows as the end of the uid and the points. */
const booked = (computer: Computer) =>
  rows(computer).map(({ student_uid, delta }) => `${student_uid.slice(-2)} ${delta}`)

/** The points page of one of today's lessons. */
function inLesson({ school }: Computer): string {
  const lesson = {
    id: 'own',
    weekday: new Date().getDay() || 7,
    period: 3,
    startTime: '10:00',
    endTime: '10:45',
    classId: 'c503',
    className: '五年级3班',
    room: '田径场',
    subject: '体育与健康',
  }
  Object.assign(school, { schedule: [lesson], scheduleOverrides: [] })
  return withLesson(
    CLASS,
    createContext({ owner: defaultOwner }, dayOf(Date.now()), lesson, 'c503', 'pe-c503'),
  )
}

test('eleven quick taps and a group are booked one by one; an undo is booked once, whoever was first', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  await phone.open(CLASS)
  const order = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 2]
  // Measured before the first tap: no card may move under the finger.
  await card(page, 44).waitFor()
  const places = await Promise.all(order.map((at) => middleOf(page, `.m-stu:nth-child(${at + 1})`)))
  for (const { x, y } of places) await page.touchscreen.tap(x, y)
  const scores = ['+1', '+1', '+2', '+1', '+1', '+1', '+1', '+1', '+1', '+1', ...Array(35).fill('0')]
  await expect.poll(() => standings(page), SLOW).toEqual(scores)
  expect(booked(computer)).toEqual(order.map((at) => `${String(at + 1).padStart(2, '0')} 1`))
  expect(computer.received()).toHaveLength(11)

  await page.getByText('更多操作').tap()
  await page.getByRole('button', { name: '雄鹰组' }).tap()
  await page.getByRole('button', { name: '撤销上一步 · 雄鹰组 +1' }).tap()
  await page.getByText('雄鹰组的集体分，队列整齐 +1 分；更正待电脑确认').waitFor()
  await page.evaluate('scrollTo(0, 0)')
  expect(await middleOf(page, '.m-stu:nth-child(1)')).toEqual(places[0])
  await page.getByText('雄鹰组的集体分，队列整齐 +1 分；更正已确认').waitFor(SLOW)
  expect(computer.points().groups.map(({ group_name, delta }) => [group_name, delta])).toEqual([
    ['雄鹰组', 1],
    ['雄鹰组', -1],
  ])
  expect(await standings(page)).toEqual(scores)

  await page.getByRole('button', { name: '动作示范 +3' }).tap()
  await card(page, 10).tap()
  await expect.poll(() => booked(computer).at(-1), SLOW).toBe('11 3')
  computer.control.reversePoints(computer.points().personal.at(-1)?.point_id ?? '')
  const fingers = await fingersOn(page)
  await fingers.down(1, await middleOf(page, '.m-stu:nth-child(11)'))
  await page.getByText('撤销已记下').waitFor()
  await fingers.up(1)
  await page.getByText('更正失败，原记录保留').waitFor(SLOW)
  await page.getByText('原电脑没能处理撤销').waitFor()
  expect(booked(computer).slice(11)).toEqual(['11 3', '11 -3'])
})

test('namesakes who cannot be told apart get no points and are never drawn, until a photo tells one', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  const [one, other, third] = computer.school.students
  computer.school.students = [
    { ...one, name: '李欣怡', student_number: '007' },
    { ...other, name: '李欣怡', student_number: '7' },
    { ...third, name: '<img onerror=x>' },
  ] as typeof computer.school.students
  await phone.open(CLASS)
  await page.getByText('同名或学生标识待核对').waitFor()
  await card(page, 0).tap({ force: true })
  await page.getByRole('alert').getByText('待辨识：请到电脑端名册补唯一学号或照片').waitFor()
  await page.getByText('更多操作').tap()
  await page.getByRole('button', { name: '抽人' }).tap()
  await page.getByText('抽中：<img onerror=x> · 学号 50303').waitFor(SLOW)

  await page.evaluate(`MHUB.submit('avatar', { key: '${one?.student_uid}', dataUrl: '${PHOTO}' })`)
  await expect.poll(() => computer.received().map(({ state }) => state), SLOW).toEqual(['committed'])
  await page.evaluate('MHUB.getConfig(true)')
  await page.getByRole('button', { name: '给 李欣怡，请按照片核对' }).tap()
  expect(await card(page, 1).getAttribute('aria-disabled')).toBe('true')
  await expect.poll(() => booked(computer), SLOW).toEqual(['01 1'])
})

test('a date picked by hand books under that day and is gone tomorrow', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  const now = Date.now()
  await page.context().clock.setFixedTime(now - DAY_MS)
  await phone.open(CLASS)
  await page.getByLabel('积分登记日期').fill(dayOf(now - 5 * DAY_MS))
  await card(page, 0).tap()
  await expect.poll(() => booked(computer), SLOW).toHaveLength(1)
  await page.reload()
  expect(await page.getByLabel('积分登记日期').inputValue()).toBe(dayOf(now - 5 * DAY_MS))

  await page.context().clock.setFixedTime(now)
  await card(page, 1).tap()
  await expect
    .poll(() => rows(computer).map(({ at }) => dayOf(Date.parse(at))), SLOW)
    .toEqual([dayOf(now - 5 * DAY_MS), dayOf(now)])
})

test('a tap and its undo in a lesson without Wi-Fi, the app killed: the next day’s home page finishes both', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer, app } = phone
  const address = inLesson(computer)
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open(CLASS)
  await page.evaluate('MHUB.getConfig(true)')
  const wifi = app.network
  app.network = { addresses: [], hosts: {} }
  await phone.open(address)
  await page.getByText('第3节 · 五年级3班').waitFor()
  expect(await page.getByLabel('积分登记日期').count()).toBe(0)
  await card(page, 1).tap()
  await page.locator('#undo').tap()
  await page.getByText('撤销已记下').waitFor()
  await page.close()
  expect(booked(computer)).toEqual([])

  app.network = wifi
  await page.context().clock.setSystemTime(Date.now() + DAY_MS)
  await phone.open('index.html', await phone.newTab())
  await expect.poll(() => booked(computer), SLOW).toEqual(['02 1', '02 -1'])
})

test('a class without students, one without PE lessons and a phone without a computer each get their card', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { school } = phone.computer
  school.students = school.students.filter(({ classId }) => classId !== 'c702')
  school.removedPeClasses = school.peClasses.splice(2)
  await phone.open('points.html?c=七年级2班&cid=c702')
  await phone.page.getByRole('heading', { name: '当前名单 0 人' }).waitFor()
  expect(await phone.page.locator('#undo, input, .m-chip').count()).toBe(0)
  await phone.open('points.html?c=九年级1班&cid=c901')
  await phone.page.locator('[data-scope-kind="removed"]').waitFor()

  const alone = await openPhone({ as: 'app' })
  await alone.open(CLASS)
  await alone.page.getByText('还没连接电脑').first().waitFor()
  await alone.page.getByRole('link', { name: '改用点名签到' }).waitFor()
})
