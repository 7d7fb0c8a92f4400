/*
 * Follows work that was left unfinished in yesterday's lesson into the next day, on a phone paired
 * with a computer. Each test plans one lesson, sets the page's clock inside it, leaves a heat or a
 * typed value unsaved, then moves the clock on a day and reopens class pages. The first test also
 * visits another class and the stopwatch in between, and reads from the computer under which date
 * the results were booked. The clock has to be set before a page is opened, since the lesson is
 * recognised by date and time.
 */
import { expect, test } from 'vitest'
import { fieldsOf, listOf } from '../../src/kit/plain-data.ts'
import { localDate } from '../../src/kit/time/local-date.ts'
import { createContext, withLesson } from '../../src/pe/m/shell/lessons/resolution.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { fifthGrade, type SchoolClass, seventhGrade } from '../../stand-ins/computer/school/roster.ts'
import { defaultOwner } from '../../stand-ins/owners.ts'
import { middleOf } from '../support/fingers.ts'
import { type } from '../support/fitness.ts'
import { enlargeText } from '../support/look.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'

const DAY_MS = 86_400_000
/**
 * Worked out once from the real clock when the module loads, so planning, page clock and expected
 * texts share the same two dates.
 */
const [yesterday = '', today = ''] = [1, 0].map((days) => localDate(Date, Date.now() - days * DAY_MS))

const pageOf = ({ id, name }: SchoolClass) => `class.html?c=${name}&cid=${id}`

/** Plans yesterday's only lesson; gives the address of its test. */
function planLesson({ school }: Computer): string {
  const { id: classId, name: className } = fifthGrade
  // getDay counts Sunday as 0 while the schedule wants 7, hence the fallback; Monday stays 1. Noon
  // without a zone is read as local time, well away from either midnight.
  const weekday = new Date(`${yesterday}T12:00`).getDay() || 7
  const lesson = { id: 'l3', weekday, period: 3, startTime: '10:00', endTime: '10:40', classId, className }
  // Overrides are emptied too, so nothing but this lesson stands in the timetable.
  school.scheduleOverrides = []
  school.schedule = [{ ...lesson, room: '', subject: '体育' }]
  const context = createContext({ owner: defaultOwner }, yesterday, lesson, classId, `pe-${classId}`)
  return withLesson(pageOf(fifthGrade), context)
}

test('a heat that was neither saved nor ended holds up no other class, and is booked the next day for its own', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  const { name: className } = fifthGrade
  // 10:05 lies within the planned lesson, which runs from 10:00 to 10:40.
  const itIs = (date: string) => page.context().clock.setSystemTime(new Date(`${date}T10:05`))
  const press = (name: string | RegExp) => page.getByRole('button', { name }).tap()
  const stage = (side: 'left' | 'right') => page.locator(`[data-side="${side}"]`)

  await itIs(yesterday)
  await openAfresh(phone, planLesson(computer))
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  await stage('left').tap()
  // A tap right after the start belongs to the start.
  await page.waitForTimeout(250)
  for (const lap of [1, 2]) {
    await stage('left').tap()
    await page.getByText(`计次 ${lap} `).waitFor()
  }
  // Both laps get their runner but nothing is saved. This is the state the rest of the test
  // carries from page to page.
  await stage('right').tap()
  for (const name of ['孙浩然', '李梓涵']) await press(new RegExp(`^${name}，`))

  // Another class must be able to choose its own project while the first heat is still open.
  await phone.open(pageOf(seventhGrade))
  await page.getByLabel('随堂测试项目').selectOption('立定跳远')
  await page.getByText('切换成功').waitFor()
  await phone.open('team.html?mode=local')
  await press('成绩速记')
  await press(/^改用秒表计时/)
  await page.getByRole('link', { name: '返回原计时处理' }).tap()
  await page.getByRole('button', { name: '保存本组 2 人' }).waitFor()

  await itIs(today)
  await phone.open(pageOf(seventhGrade))
  await page.getByRole('link', { name: '返回原计时处理' }).tap()
  await page.getByText(`${yesterday} · 第3节`).waitFor()
  // Yesterday's heat can be ended here but not continued, so the half that starts and takes laps
  // is missing.
  expect(await stage('left').count()).toBe(0)
  await press('结束计时')
  await page.getByText('秒表还没结束').waitFor({ state: 'detached' })

  await phone.open(pageOf(fifthGrade))
  await page.getByText(`「${yesterday} · 第3节 · ${className} · 50米跑」还有未提交的成绩`).waitFor()
  await press('去处理')
  await page.getByRole('button', { name: '保存本组 2 人' }).waitFor()
  // The message below has to come from the phone alone, since the network is cut before saving.
  // Sending follows once it is back.
  await page.context().setOffline(true)
  await press('保存本组 2 人')
  await page.getByText('这节课的计时已处理完').waitFor()
  await page.context().setOffline(false)
  const booked = () =>
    computer.received().flatMap(({ type, data, state }) => {
      // Anything that is not a class score yields an empty list and drops out of the comparison.
      const scores = type === 'classscore' ? listOf(data['scores']).map(fieldsOf) : []
      return scores.map(({ name }) => `${data['date']} ${name} ${state}`)
    })
  // The page's clock says today, yet both results must carry the date of the lesson in which they
  // were timed.
  await expect
    .poll(booked, { timeout: 30_000 })
    .toEqual([`${yesterday} 孙浩然 committed`, `${yesterday} 李梓涵 committed`])
})

test('a typed value that was forgotten stands in one line on a small phone, and a second quick tap leaves no page', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  const press = (name: string | RegExp) => page.getByRole('button', { name }).tap()
  await enlargeText(page)
  await page.context().clock.setSystemTime(new Date(`${yesterday}T10:05`))
  await openAfresh(phone, planLesson(computer))
  await press(/李梓涵/)
  // Typed but not saved, so the value is still open when the next day begins.
  await type(page, '99', '#class-keypad')

  await page.context().clock.setSystemTime(new Date(`${today}T10:05`))
  await phone.open(pageOf(fifthGrade))
  await press('去处理')
  // Height divided by line height gives the number of lines: 48 pixels at a line height of 24
  // would be 2. Enlarged text on the small phone makes a break likely.
  const lines = await page
    .getByText('李梓涵 99 次')
    .evaluate((name) => name.clientHeight / Number.parseFloat(getComputedStyle(name).lineHeight))
  expect(lines).toBeCloseTo(1)
  const { x, y } = await middleOf(page, '.class-typed .ghost')
  // The second tap does not wait for the first, so it lands on whatever has come to stand at that
  // point. Half a second later the address must still be the class page.
  await Promise.all([page.touchscreen.tap(x, y), page.touchscreen.tap(x, y)])
  await page.getByText('这节课的输入已处理完').waitFor()
  await page.waitForTimeout(500)
  expect(page.url()).toContain('class.html')
})
