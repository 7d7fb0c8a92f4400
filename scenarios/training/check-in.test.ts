import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../../src/kit/time/cloud-days.ts'
import { marks } from '../../stand-ins/cloud/training/tables.ts'
import { defaultOwner } from '../../stand-ins/owners.ts'
import { openPhone, type Phone } from '../support/phone.ts'
import {
  chooseTeam,
  linkByCode,
  shownPage,
  type TrainingPhone,
  trainingPhone,
  vaultOpen,
} from '../support/training.ts'

const CHECK_IN = '/pages/attendance/index'
const BATCH = '/attendance/batch-session-v2'

/** Of the coming Tuesday, whose morning cut-off is 07:20. */
function tuesdayAt(time: string): number {
  // Seven days from tomorrow on hold exactly one Tuesday; on a Tuesday that is the one a week
  // ahead. The weekday is read in UTC because a bare date is parsed as midnight UTC, so the time
  // zone of the machine cannot shift it.
  const days = Array.from({ length: 7 }, (_, ahead) => cloudDay(Date.now() + (ahead + 1) * DAY_MS))
  return Date.parse(`${days.find((day) => new Date(day).getUTCDay() === 2)}T${time}:00+08:00`)
}

async function openCheckIn(size: 'phone' | 'cheap'): Promise<TrainingPhone> {
  const phone = await trainingPhone({ size })
  await phone.launch('/pages/training/index')
  await vaultOpen(phone.page)
  await chooseTeam(phone.page, '田径队')
  // Both clocks are set before the check-in page opens, so that the page and the cloud agree on
  // the day and the half-day from the start.
  phone.cloud.setTime(tuesdayAt('07:10'))
  await phone.page.clock.setSystemTime(tuesdayAt('07:10'))
  await phone.goTo(CHECK_IN)
  await shownPage(phone.page).getByText('未标记 24 · 截止 07:20').waitFor()
  return phone
}

const cards = (page: Page) => shownPage(page).locator('.check-in-card')
const booked = ({ cloud }: Phone) => cloud.withWorld(({ db }) => db(marks).all())
const acknowledge = (page: Page, title: string) =>
  page.getByRole('dialog', { name: title }).getByRole('button', { name: '知道了' }).tap()

test('24 quick taps are 24 right records, and midnight starts an empty page', async () => {
  const phone = await openCheckIn('cheap')
  const { page, cloud } = phone
  // Replies take 300 ms, so later taps are made while earlier ones are still unanswered.
  cloud.control.delayReplies(300)
  await cards(page).nth(0).getByRole('button', { name: '请假' }).tap()
  await cards(page).nth(1).getByRole('button', { name: '没到' }).tap()
  // Cards 2 to 19 are tapped on the name, which makes 18 on time. Together with one leave and one
  // absence, that is the 20 awaited next.
  for (let at = 2; at < 20; at++) await cards(page).nth(at).locator('b').tap()
  await expect.poll(() => booked(phone).length).toBe(20)
  // Only the cloud passes the cut-off; the page's clock was set to 07:10. The last four still
  // become late, so the cloud's time decides. The wait for 20 rows has to come before this, or
  // slow taps would be late as well.
  cloud.setTime(tuesdayAt('07:25'))
  for (let at = 20; at < 24; at++) await cards(page).nth(at).locator('b').tap()

  await shownPage(page).getByText('已全部标记 · 截止 07:20').waitFor()
  expect(await shownPage(page).locator('.m-counts dd').allTextContents()).toEqual(['18', '4', '1', '1'])
  // The first letters of the states in order: one `a`, five `l` (four late and one leave) and 18
  // `o` make 24. A lost or doubled tap would change the text.
  expect(
    booked(phone)
      .map(({ status }) => status[0])
      .sort()
      .join(''),
  ).toBe(`alllll${'o'.repeat(18)}`)
  expect(await cards(page).last().textContent()).toContain('迟到 07:25')

  // The page now believes it is the next day. The tap on yesterday's card turns the page over and
  // books nothing, so the cloud still has 24 rows.
  await page.clock.setSystemTime(tuesdayAt('07:10') + DAY_MS)
  await cards(page).last().locator('b').tap()
  await shownPage(page, CHECK_IN).getByText('未标记 24').waitFor()
  expect(booked(phone)).toHaveLength(24)
})

test('left open, the page turns to the half-day in which it is seen again; in one without training nobody comes too late', async () => {
  const phone = await openCheckIn('phone')
  const { page, cloud } = phone
  const choose = (halfDay: string) => shownPage(page).getByRole('button', { name: halfDay }).tap()
  async function lookAgain(time: number): Promise<void> {
    // The clocks move while the app is in the background, so the page first meets the new time
    // when it comes back.
    await phone.leave()
    cloud.setTime(time)
    await page.clock.setSystemTime(time)
    await phone.comeBack()
  }

  await lookAgain(tuesdayAt('15:20'))
  await shownPage(page).getByText('未标记 24 · 截止 15:30').waitFor()
  await cards(page).first().locator('b').tap()
  await cards(page).first().getByText('已签到 15:20').waitFor()
  // A half-day chosen by hand holds as long as the half-day on the clock stays the same: 15:20 and
  // 15:40 are both afternoon, so the morning with its 07:20 is still shown.
  await choose('上午')
  await lookAgain(tuesdayAt('15:40'))
  await shownPage(page).getByText('未标记 24 · 截止 07:20').waitFor()

  const wednesday = tuesdayAt('16:00') + DAY_MS
  cloud.setTime(wednesday)
  await page.clock.setSystemTime(wednesday)
  // This tap only begins the new day.
  await cards(page).first().locator('b').tap()
  await shownPage(page).getByText('今日无下午训练').waitFor()
  // Wednesday has no afternoon training and so no cut-off to miss: 16:00 counts as checked in and
  // not as late.
  await cards(page).first().locator('b').tap()
  await cards(page).first().getByText('已签到 16:00').waitFor()

  // So does the page that corrects, but never under a mark that is being changed.
  const isFor = (time: number, halfDay: string) =>
    shownPage(page)
      .getByText(`本次提交：${cloudDay(time)} · ${halfDay}（`)
      .waitFor()
  const thursday = tuesdayAt('07:00') + 2 * DAY_MS
  await choose('补签 / 修改签到')
  await shownPage(page).getByRole('button', { name: '补签', exact: true }).first().tap()
  // The clock is already on Thursday, but the open dialog holds the page at Wednesday afternoon.
  // Cancelling does not turn it either; the next look does.
  await lookAgain(thursday)
  await page.getByRole('dialog', { name: '补签确认' }).getByRole('button', { name: '取消' }).tap()
  await isFor(wednesday, '下午')
  await lookAgain(thursday)
  await isFor(thursday, '上午')
})

test('a correction without the cloud outlives the app, and is booked once; a refused one says so', async () => {
  const phone = await openCheckIn('phone')
  const { page, cloud } = phone
  const dialog = page.getByRole('dialog', { name: '修改签到' })

  // Leaves the dialog open with a submission whose outcome is unknown. The cloud is cut after the
  // dialog has opened and is back when this returns, so what follows tests the retry and not the
  // connection.
  async function correctOffline(status: string): Promise<void> {
    await cards(page).first().locator('b').tap()
    await dialog.getByRole('button', { name: status }).tap()
    await phone.cutCloud(true)
    await dialog.getByRole('button', { name: '确认保存' }).tap()
    await dialog.getByRole('button', { name: '重试提交（编号不变）' }).waitFor()
    await phone.cutCloud(false)
  }

  await cards(page).first().locator('b').tap()
  // The page's clock keeps running, so any minute from 07:10 to 07:19 will do.
  await cards(page).first().getByText('已签到 07:1').waitFor()
  await correctOffline('请假')
  await phone.launch(CHECK_IN)
  const pending = shownPage(page).getByRole('button', { name: '有 1 条考勤提交结果尚未确认' })
  phone.expectError(/ERR_CONNECTION_RESET|status of 403/)
  // The cloud does the work but its answer is lost. The row read just after already says `leave`,
  // while the phone still calls the submission unconfirmed.
  cloud.control.dropNextReply(BATCH)
  await pending.tap()
  await acknowledge(page, '仍有未确认的提交')
  const once = booked(phone)
  await pending.tap()
  await acknowledge(page, '已确认入账')
  await pending.waitFor({ state: 'detached' })
  // The second try sends the same submission again and leaves the rows exactly as they were: one
  // row, changed once, which still knows its original state.
  expect(booked(phone)).toEqual(once)
  expect(once).toMatchObject([{ status: 'leave', originalStatus: 'on_time' }])

  await correctOffline('没到')
  cloud.control.failNext(403, BATCH)
  await dialog.getByRole('button', { name: '重新读取核对' }).tap()
  await shownPage(page).getByText('当前账号没有提交考勤的权限').waitFor()
  // A refusal is an answer, so the submission must not go on waiting as unconfirmed.
  expect(await shownPage(page).getByText('尚未确认').count()).toBe(0)
})

test('a group photo checks in whom it shows, and rings the others', async () => {
  const phone = await openCheckIn('phone')
  const { page, cloud } = phone
  const names = await cards(page).locator('b').allTextContents()
  cloud.control.nextPhotoShows(names.slice(4))
  const buffer = await page.screenshot()
  // Listening starts before the tap, or the chooser could open unnoticed.
  const chooser = page.waitForEvent('filechooser')
  await shownPage(page).getByRole('button', { name: '合影签到' }).tap()
  await (await chooser).setFiles({ name: 'team.png', mimeType: 'image/png', buffer })

  await page.getByText('本次匹配全校 20 人。当前筛选中 4 人未匹配').waitFor()
  await acknowledge(page, '合影签到已处理')
  await shownPage(page).getByText('未标记 4').waitFor()
  expect(await shownPage(page).locator('.ringed b').allTextContents()).toEqual(names.slice(0, 4))
  const photo = shownPage(page).getByRole('img', { name: '训练合影' })
  // An image has a natural width above 0 once its data has been loaded and decoded, so a broken
  // picture fails here.
  await expect.poll(() => photo.evaluate((img: HTMLImageElement) => img.naturalWidth)).toBeGreaterThan(0)
  await photo.tap()
  await acknowledge(page, '今日合影已保存')
})

test('in a browser, where the page has its own team bar, the team is read once and can be checked in', async () => {
  const phone = await openPhone({ as: 'browser', insecure: false, cloud: true })
  const { page } = phone
  await phone.open('/training/index.html#/packages/appLink/index?role=teacher')
  await linkByCode(phone, defaultOwner)
  await chooseTeam(page, '田径队')
  let reads = 0
  // Counting begins after the team has been chosen, so reads made before that are left out.
  page.on('request', (call) => {
    if (call.url().endsWith('/teams/team-track')) reads++
  })
  await page.getByRole('button', { name: /① 签到/ }).tap()
  await expect.poll(() => reads).toBe(1)
  await cards(page).first().getByRole('button', { name: '请假' }).tap()
  await expect.poll(() => booked(phone).length).toBe(1)
  // The poll above is content as soon as the count reaches 1. This second look, after a mark has
  // been booked, catches a read that came later.
  expect(reads).toBe(1)
})
