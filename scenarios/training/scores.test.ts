/*
 * Drives the score pages in a browser and then asks the cloud's API what was booked, so a message
 * on the screen alone passes no booking. Small helpers read and fill the rows of the page shown,
 * while ask goes round the page with its own token. Lost replies are armed before the tap that
 * sends, because they hit the next one. Relaunches that must bring back a draft come after
 * vaultOpen. Where days pass, nights moves the clocks of cloud and page together; the test process
 * keeps its own, so bookings are then compared through newestScore and not scoresOfToday.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { cloudDay, DAY_MS } from '../../src/kit/time/cloud-days.ts'
import { cnDateDisplay } from '../../src/training/pages/scores/record-date.ts'
import type { ScoreRecord } from '../../src/training/records/records-api.ts'
import { enter, events } from '../support/team-page.ts'
import { chooseTeam, openTraining, shownPage, type TrainingPhone, vaultOpen } from '../support/training.ts'

const SCORES = '/pages/scores/index'

const fields = (page: Page) => shownPage(page).getByRole('textbox', { name: /的成绩$/ })
/**
 * Searches the whole page and not just the route shown, since dialogs are pressed through it too.
 * A string matches any part of a button's name, and the tap fails if two buttons match.
 */
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).tap()
const typed = (page: Page) =>
  fields(page).evaluateAll((inputs: HTMLInputElement[]) => inputs.map(({ value }) => value))
const nameAt = async (page: Page, row: number) =>
  ((await fields(page).nth(row).getAttribute('aria-label')) ?? '').replace('的成绩', '')

async function ask<Data>({ cloud }: TrainingPhone, method: string, path: string): Promise<Data> {
  const headers = { authorization: `Bearer ${cloud.control.tokenFor()}` }
  return (await (await fetch(`${cloud.origin}/api${path}`, { method, headers })).json()).data
}

/**
 * sort() compares the numbers as text: 12.9 comes before 14.11, but 9.5 would come after 14.1.
 * Expected lists have to be written in that order.
 */
async function scoresOfToday(phone: TrainingPhone): Promise<number[]> {
  const records = await ask<ScoreRecord[]>(phone, 'GET', '/records')
  const today = records.filter(({ date }) => cloudDay(date) === cloudDay(Date.now()))
  return today.map(({ score }) => score).sort()
}

async function idOf(phone: TrainingPhone, name: string): Promise<string | undefined> {
  const athletes = await ask<{ id: string; name: string }[]>(phone, 'GET', '/athletes')
  return athletes.find((athlete) => athlete.name === name)?.id
}

async function openScores(): Promise<TrainingPhone> {
  const phone = await openTraining(SCORES, { team: '田径队', size: 'cheap' })
  await fields(phone.page).nth(23).waitFor()
  return phone
}

test('24 times outlive the app and two lost replies, and are booked once with the last value', async () => {
  const phone = await openScores()
  const { page, cloud } = phone
  phone.expectError(/ERR_/)
  const times = Array.from({ length: 24 }, (_, row) => `14.${row + 11}`)
  for (const [row, time] of times.entries()) await fields(page).nth(row).fill(time)
  await vaultOpen(page)

  await phone.launch(SCORES)
  await fields(page).nth(23).waitFor()
  expect(await typed(page)).toEqual(times)

  // One bad text holds back the whole batch: the 23 good rows are not sent either, as the empty
  // list of batch calls shows.
  await fields(page).nth(5).fill('12..5')
  await press(page, '保存100米成绩（24 项）')
  await page.getByText(`${await nameAt(page, 5)} 成绩格式有误`).waitFor()
  expect(cloud.heard.filter(({ path }) => path.endsWith('/records/batch'))).toEqual([])

  await fields(page).nth(5).fill('12.5')
  // Both rounds lose their answer, so the page can't know the result. The second saves the same
  // values again, and the cloud still has 24 records for today rather than 48.
  for (const _ of ['first', 'unchanged']) {
    cloud.control.dropNextReply('/records/batch')
    await press(page, '保存100米成绩（24 项）')
    await press(page, '知道了')
    expect(await scoresOfToday(phone)).toHaveLength(24)
  }

  // A value changed after an unknown result still belongs to the same run: row 5 goes from 12.5 to
  // 12.9, the other 23 count as saved before, and the total stays 24.
  await fields(page).nth(5).fill('12.9')
  await press(page, '保存100米成绩（24 项）')
  await page.getByText('已录入 24 条 100米成绩（其中 23 条此前已保存，未重复）').waitFor()
  expect(await scoresOfToday(phone)).toEqual([12.9, ...times.filter((_, row) => row !== 5).map(Number)])
  expect((await typed(page)).join('')).toBe('')
})

// The retry happens on another page, so the score page has to learn of the confirmation when the
// coach comes back.
test('a run that was confirmed later leaves the page, and the next one is booked beside it', async () => {
  const phone = await openScores()
  const { page, cloud } = phone
  phone.expectError(/ERR_/)
  await fields(page).first().fill('14.1')
  cloud.control.dropNextReply('/records/batch')
  await press(page, '保存100米成绩（1 项）')
  const failure = page.getByText('成绩没有提交成功，输入已保留')
  await failure.waitFor()
  await shownPage(page).getByRole('button', { name: '待确认提交' }).tap()
  await press(page, '原样重试')
  await page.getByText('已确认保存，同一提交只记一次。').waitFor()
  await page.goBack()
  await shownPage(page, SCORES).waitFor()
  expect((await typed(page)).join('')).toBe('')
  await failure.waitFor({ state: 'detached' })

  // A value changed under an unknown result replaces the record, but one typed after the
  // confirmation starts a run of its own: 14.2 joins 14.1.
  await fields(page).first().fill('14.2')
  await press(page, '保存100米成绩（1 项）')
  await page.getByText('已录入 1 条 100米成绩').waitFor()
  expect(await scoresOfToday(phone)).toEqual([14.1, 14.2])
})

test('a score that is booked while the coach looks at another item has left its field on return', async () => {
  const { page } = await openScores()
  const held: Route[] = []
  // A handler that neither answers nor passes the route on leaves the request hanging, which keeps
  // the save open while the item is changed. void drops the number that push returns.
  await page.route('**/records/batch', (route) => void held.push(route))
  await fields(page).first().fill('14.1')
  await press(page, '保存100米成绩（1 项）')
  for (const item of ['200米', '100米']) {
    await press(page, '切换项目')
    await press(page, item)
    await shownPage(page).getByText(`${item} · 单位：秒`).waitFor()
  }
  expect((await typed(page)).join('')).toBe('14.1')
  for (const route of held) await route.fallback()
  await page.getByText('已录入 1 条 100米成绩').waitFor()
  await expect.poll(() => typed(page).then((texts) => texts.join(''))).toBe('')
})

test('an athlete deleted in the cloud is named; the other inputs stay, on both score pages', async () => {
  const phone = await openScores()
  const { page } = phone
  phone.expectError(/status of 4/)
  const name = await nameAt(page, 0)
  await fields(page).nth(0).fill('14.1')
  await fields(page).nth(1).fill('14.2')
  await ask(phone, 'DELETE', `/athletes/${await idOf(phone, name)}`)
  await press(page, '保存100米成绩（2 项）')
  await page.getByText(`${name} 已在云端被删除`).waitFor()

  await phone.goTo('/packages/scoreEntry/index')
  // The deleted athlete's row has gone and the next one moved up, so 14.2, typed in row 1, now
  // stands in row 0.
  await expect.poll(() => fields(page).first().inputValue()).toBe('14.2')
  await fields(page).nth(1).fill('14.3')
  await page.goBack()
  await shownPage(page, SCORES).waitFor()
  await press(page, '保存100米成绩（2 项）')
  await page.getByText('已录入 2 条 100米成绩').waitFor()
  expect(await scoresOfToday(phone)).toEqual([14.2, 14.3])
})

test('stopwatch, smart entry and counter end in the draft, and send nothing', async () => {
  const phone = await openScores()
  const { page } = phone
  const names = await Promise.all([0, 1, 2, 3, 4, 5, 6, 7].map((row) => nameAt(page, row)))

  const timing = page.getByRole('dialog', { name: '田径队 · 100米' })
  const lapButton = page.locator('#sw-fab').getByRole('button', { name: /计次/ }).first()
  const pause = timing.getByRole('button', { name: '暂停（再点结束并归零）' })
  // Takes one lap per runner, waiting for the count after each tap, then gives the finishes to the
  // names. An assigned finish no longer reads 待归属, so first() moves on to the next one. Filling
  // back closes the stopwatch, hence the last step opens it again for the next group.
  async function fillIn(runners: string[], isLast: boolean): Promise<void> {
    for (let lap = 1; lap <= runners.length; lap++) {
      await lapButton.tap()
      await timing.getByText(`待保存冲线（${lap}）`).waitFor()
    }
    if (isLast) await pause.tap()
    for (const name of runners) {
      await timing.getByText('待归属（点选）').first().tap()
      await timing.getByRole('button', { name, exact: true }).tap()
    }
    await press(page, `回填到记录（已绑定 ${runners.length} 条）`)
    await page.getByText(`已回填 ${runners.length} 条成绩`).waitFor()
    expect(await page.locator('#sw-fab').count()).toBe(0)
    await press(page, '秒表计时')
  }
  await press(page, '秒表计时')
  await timing.getByRole('button', { name: /开始/ }).first().tap()
  // A tap right after the start still belongs to it.
  await page.waitForTimeout(250)
  await fillIn(names.slice(0, 5), false)
  await fillIn(names.slice(5, 6), true)
  // Left paused, the clock would keep every other team and class from timing.
  await timing.getByRole('button', { name: '开始', exact: true }).first().waitFor()
  await press(page, '返回记录')

  await page.getByRole('tab', { name: '智能录入' }).tap()
  await page.getByRole('dialog').getByRole('textbox').fill(`${names[6]} 13.5，${names[7]} 14.2`)
  await press(page, /整理/)
  await press(page, /加入录分表/)
  await page.getByText('已加入 2 人，本机草稿待提交。').waitFor()
  const times = await typed(page)
  expect(times.filter(Boolean)).toHaveLength(8)
  expect(times.slice(6, 8)).toEqual(['13.5', '14.2'])

  await press(page, '切换项目')
  await press(page, '三跳')
  await press(page, '次数计数')
  // Three up and one down leave 2. Closing and reopening the counter must keep that number until
  // it is filled back.
  for (const step of ['加', '加', '加', '减']) await press(page, `${names[0]}${step}一`)
  await press(page, '关闭快速计数')
  await press(page, '继续计数')
  await press(page, '回填到记录（1 人）')
  await expect.poll(() => fields(page).first().inputValue()).toBe('2')
  await vaultOpen(page)

  await phone.launch(SCORES)
  await fields(page).nth(23).waitFor()
  expect(await typed(page)).toEqual(times)
  expect(await scoresOfToday(phone)).toEqual([])
})

test("one athlete's test is booked once, and the next one opens on today", async () => {
  const phone = await openScores()
  const { page, cloud } = phone
  phone.expectError(/ERR_/)
  const route = `/packages/athleteScores/index?athleteId=${await idOf(phone, await nameAt(page, 0))}`
  const date = shownPage(page).getByLabel('测试日期')
  const before = (await ask<unknown[]>(phone, 'GET', '/records')).length

  await phone.goTo(route)
  await date.fill('2026-01-05')
  await shownPage(page).getByLabel('100米', { exact: true }).fill('13.2')
  cloud.control.dropNextReply('/records/batch')
  await press(page, '保存本次测试（1 项）')
  await press(page, '知道了')
  await page.goBack()
  await shownPage(page, SCORES).waitFor()

  // The lost reply left the outcome open, so the route opens with the old date and score. Saving
  // again without typing must add no second record: the count ends at before + 1.
  await phone.goTo(route)
  expect(await date.inputValue()).toBe('2026-01-05')
  await press(page, '保存本次测试（1 项）')
  await shownPage(page, SCORES).waitFor()
  expect(await ask(phone, 'GET', '/records')).toHaveLength(before + 1)

  await phone.goTo(route)
  expect(await date.inputValue()).toBe(cloudDay(Date.now()))
})

/** Nights after the test began: moves phone and cloud there, and writes days as the page does. */
function nights({ page, cloud }: TrainingPhone) {
  // Taken once, so counts are measured from the beginning: pass(2) after pass(1) moves one day on,
  // not two.
  const start = Date.now()
  const time = (count: number) => start + count * DAY_MS
  return {
    date: (count: number) => cloudDay(time(count)),
    day: (count: number) => cnDateDisplay(cloudDay(time(count))),
    // Both clocks have to move, or page and cloud would disagree about which day is today.
    // setSystemTime fires no timers, so the tests touch the page, relaunch it or leave and come
    // back afterwards.
    async pass(count: number): Promise<void> {
      cloud.setTime(time(count))
      await page.clock.setSystemTime(time(count))
    },
  }
}

/**
 * With no record at all it gives two undefined values and the day of time 0, so a polled
 * comparison goes on failing instead of throwing.
 */
async function newestScore(phone: TrainingPhone): Promise<unknown[]> {
  const [record] = await ask<ScoreRecord[]>(phone, 'GET', '/records?limit=1')
  return [record?.event, record?.score, cloudDay(record?.date ?? 0)]
}

// Empty rows follow the clock, filled rows keep the day they were typed on, and a picked day lasts
// until the next day or another team.
test('left open over night, the page records for the new day, unless results are typed', async () => {
  const phone = await openScores()
  const { page } = phone
  const { date, day, pass } = nights(phone)
  async function lookAgain(): Promise<void> {
    await phone.leave()
    await phone.comeBack()
  }

  await pass(1)
  await fields(page).first().fill('14.1')
  await page.getByText(`今日 ${day(1)}`).waitFor()

  // The clock is on day 2 now, but 14.1 was typed on day 1 and holds the date there. A new heat
  // would mix today's times into it, so timing is refused.
  await pass(2)
  await lookAgain()
  await page.getByText(`记录日期 ${day(1)}`).waitFor()
  await press(page, '秒表计时')
  await page.getByText(`这里是${day(1)}的成绩；把日期改成今天，再计时`).waitFor()
  await press(page, '保存100米成绩（1 项）')
  await expect.poll(() => newestScore(phone)).toEqual(['100m', 14.1, date(1)])
  await page.getByText(`今日 ${day(2)}`).waitFor()
  expect((await typed(page)).join('')).toBe('')

  // What a coach picks holds for the day and the team.
  const pickYesterday = () => shownPage(page).getByLabel('记录日期').fill(date(1))
  await pickYesterday()
  await lookAgain()
  await page.getByText(`记录日期 ${day(1)}`).waitFor()
  await pass(3)
  await lookAgain()
  await page.getByText(`今日 ${day(3)}`).waitFor()
  await pickYesterday()
  await page.getByText(`记录日期 ${day(1)}`).waitFor()
  await chooseTeam(page, '篮球队')
  await page.getByText(`今日 ${day(3)}`).waitFor()
})

test('what is left over beside the rows holds no day, until the coach comes to check it', async () => {
  const phone = await openScores()
  const { page } = phone
  const { date, day, pass } = nights(phone)
  const sheet = page.getByRole('dialog', { name: '智能录入' })
  await page.getByRole('tab', { name: '智能录入' }).tap()
  // The text has one athlete of the team and one unknown name. It is closed without 整理, so the
  // rows stay empty and the date is free to move on.
  await sheet.getByRole('textbox').fill(`${await nameAt(page, 0)} 13.5，新队员 14.2`)
  await sheet.getByRole('button', { name: '关闭' }).tap()

  await pass(1)
  await phone.leave()
  await phone.comeBack()
  await page.getByText(`今日 ${day(1)}`).waitFor()
  await press(page, '去核对')
  await page.getByText(`记录日期 ${day(0)}`).waitFor()
  await page.getByRole('tab', { name: '智能录入' }).tap()
  await press(page, /整理/)
  // The unknown name is left out, so the save button counts 1 and 13.5 goes to day 0. The 14.2 is
  // not booked, and the line about day 0 stays.
  await sheet.getByRole('checkbox', { name: /新队员/ }).uncheck()
  await press(page, /加入录分表/)
  await press(page, '保存100米成绩（1 项）')
  await page.getByText(`今日 ${day(1)}`).waitFor()
  expect(await newestScore(phone)).toEqual(['100m', 13.5, date(0)])
  await page.getByText(`${day(0)}的100米成绩还没有保存`).waitFor()

  // Nor do finishes, which the rows don't show.
  await press(page, '秒表计时')
  await page.getByRole('button', { name: '开始', exact: true }).first().tap()
  await page.waitForTimeout(250)
  await page.locator('#sw-fab').getByRole('button', { name: /计次/ }).first().tap()
  await page.getByText('待保存冲线（1）').waitFor()
  await press(page, '返回记录')
  await pass(2)
  await phone.leave()
  await phone.comeBack()
  await page.getByText(`今日 ${day(2)}`).waitFor()
  await page.getByText(`${day(1)}的100米成绩还没有保存`).waitFor()

  // A set that is being counted does: nobody can count it again.
  await press(page, '切换项目')
  await press(page, '三跳')
  await press(page, '次数计数')
  await page.getByRole('button', { name: /加一$/ }).first().tap()
  await pass(3)
  await phone.leave()
  await phone.comeBack()
  // The count was begun on day 2 and is filled back on day 3: the rows take the day of the
  // counting.
  await press(page, '回填到记录（1 人）')
  await page.getByText(`记录日期 ${day(2)}`).waitFor()
})

test('times that were typed or taken and not saved are named on the next day, and booked for their own', async () => {
  const phone = await openScores()
  const { page } = phone
  const { date, day, pass } = nights(phone)
  const name = await nameAt(page, 0)
  const timing = page.getByRole('dialog', { name: '田径队 · 100米' })
  await press(page, '秒表计时')
  await timing.getByRole('button', { name: '开始', exact: true }).first().tap()
  await page.waitForTimeout(250)
  for (const lap of [1, 2]) {
    await page.locator('#sw-fab').getByRole('button', { name: /计次/ }).first().tap()
    await timing.getByText(`待保存冲线（${lap}）`).waitFor()
  }
  await press(page, '返回记录')
  await press(page, '切换项目')
  await press(page, '200米')
  await fields(page).first().fill('27.5')
  await vaultOpen(page)

  await pass(1)
  await phone.launch(SCORES)
  await press(page, '去核对')
  await page.getByText(`记录日期 ${day(0)}`).waitFor()
  // Nothing waits under this item: today is back before the next touch, and so is the line above the rows.
  await press(page, '切换项目')
  await press(page, '400米')
  await page.getByText(`${day(0)}的200米成绩还没有保存`).waitFor()
  // Focus on the very field that was tapped shows that the change of day did not swap the row
  // under the finger.
  await fields(page).nth(1).tap()
  expect(
    await fields(page)
      .nth(1)
      .evaluate((field) => field === document.activeElement),
  ).toBe(true)
  await press(page, '去核对')
  expect((await typed(page)).join('')).toBe('27.5')
  await press(page, '保存200米成绩（1 项）')
  await page.getByText(`今日 ${day(1)}`).waitFor()
  expect(await newestScore(phone)).toEqual(['200m', 27.5, date(0)])

  // The first round looks and goes back, after which the line must still be there; the second
  // stays and opens the choice of athlete for a finish.
  for (const way of ['返回记录', '待归属（点选）']) {
    await page.getByText(`${day(0)}的100米成绩还没有保存`).waitFor()
    await press(page, '去核对')
    await timing.getByText(way).first().tap()
  }
  await timing.getByRole('button', { name, exact: true }).tap()
  // Nobody has stopped the clock: the lap button keeps off the finishes.
  await timing.getByText('点蓝色按钮计次').waitFor()
  // Today's heat has no place among them.
  page.once('dialog', (question) => question.accept())
  // Playwright dismisses a browser dialog that has no listener, so the handler stands ready before
  // these taps, and once answers a single question. The last tap, a new start, is refused because
  // old finishes remain.
  for (const name of ['暂停', '结束并归零', '开始']) await timing.getByRole('button', { name }).first().tap()
  await timing.getByText(`这里是${day(0)}的成绩；把日期改成今天，再计时`).waitFor()
  // One lap too many would otherwise be named for ever.
  await timing.getByText('待归属（点选）').tap()
  await press(page, '多按的，删掉')
  // exact is needed, because the name 多按的，删掉 contains the same word.
  await page.getByRole('button', { name: '删掉', exact: true }).tap()
  await timing.getByText('待保存冲线（1）').waitFor()
  await press(page, '回填到记录（已绑定 1 条）')
  await press(page, '保存100米成绩（1 项）')
  await page.getByText(`今日 ${day(1)}`).waitFor()
  expect(await newestScore(phone)).toEqual(['100m', expect.any(Number), date(0)])
  expect(await page.getByText('成绩还没有保存').count()).toBe(0)
})

test("unsent scores of the phone's team page are taken over once, and its draft stays", async () => {
  const phone = await openScores()
  const { page } = phone
  phone.expectError(/Failed to load resource/)
  const oldDrafts = () =>
    page.evaluate(() =>
      Object.entries(localStorage).filter(([key]) => key.startsWith('pe-m-form-draft:team:')),
    )
  await phone.open('team.html?team=team-track&from=scenario')
  await press(page, '成绩速记')
  await events(page).selectOption('200m')
  await events(page).selectOption('100m')
  await enter(page, 0, '14.25')
  await enter(page, 1, '15')
  await phone.launch(SCORES)
  // Taken before the takeover. The same keys and values must be there at the end, so the old
  // drafts are copied and not moved.
  const written = await oldDrafts()

  await press(page, '核对旧成绩')
  await press(page, '恢复为待核对输入')
  await press(page, '确认恢复')
  await press(page, '保存100米成绩（2 项）')
  await page.getByText('已录入 2 条 100米成绩').waitFor()
  expect(await scoresOfToday(phone)).toEqual([14.25, 15])

  // The old drafts are still stored, so the refusal can't come from their absence: the app has to
  // remember that it took them over.
  await press(page, '核对旧成绩')
  await page.getByText('不能重复恢复').waitFor()
  expect(await oldDrafts()).toEqual(written)
})

test('match mode wants an opponent, opens the new match, and lists it on return', async () => {
  const phone = await openTraining(`${SCORES}?mode=match`, { team: '篮球队' })
  const { page } = phone
  const { date, pass } = nights(phone)
  const day = page.getByLabel('比赛日期')
  await press(page, '创建并进入比赛')
  await page.getByText('请填写对手').waitFor()
  // The form is open over a change of day with no date picked, so its date moves along to day 1. A
  // date filled in by hand then counts for the match.
  await pass(1)
  await page.getByLabel('对手').fill('二小')
  await expect.poll(() => day.inputValue()).toBe(date(1))
  await day.fill('2026-01-05')
  await press(page, '创建并进入比赛')
  await page.waitForURL(/matches\/detail\?id=.+&mode=match/)
  await page.goBack()
  await shownPage(page, SCORES).getByRole('button', { name: '篮球队 vs 二小 2026-01-05' }).waitFor()
})
