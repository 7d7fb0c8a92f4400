import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { fieldsOf, listOf } from '../../src/kit/plain-data.ts'
import { localDate } from '../../src/kit/time/local-date.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { fifthGrade, type SchoolClass, seventhGrade } from '../../stand-ins/computer/school/roster.ts'
import { press } from '../support/account.ts'
import { type } from '../support/fitness.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'

const DAY_MS = 86_400_000

const [firstDay = '', secondDay = ''] = [2, 1].map((days) => localDate(Date, Date.now() - days * DAY_MS))

const lesson = (date: string, period: number, hour: string, { id, name }: SchoolClass) => ({
  id: `${date} ${period}`,
  weekday: new Date(`${date}T12:00`).getDay() || 7,
  period,
  startTime: `${hour}:00`,
  endTime: `${hour}:40`,
  classId: id,
  className: name,
  room: '操场',
  subject: '体育',
})

/** Each record that the computer has, with its students; a correction would stand there without one. */
function recordsOf({ received }: Computer, kind: string): string[] {
  return received()
    .filter((record) => record.type === kind)
    .map(({ data, state }) => {
      const rows = [...listOf(data['absent']), ...listOf(data['scores'])].map(fieldsOf)
      const students = rows.flatMap(({ name, score }) => [name, score ?? '缺勤'])
      return [data['date'], data['className'], ...students, state].join(' ')
    })
}

test('two school days on one phone: every record stands once, under its own lesson and day', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { computer, app } = phone
  computer.school.scheduleOverrides = []
  computer.school.schedule = [
    lesson(firstDay, 3, '10', seventhGrade),
    lesson(firstDay, 4, '11', fifthGrade),
    lesson(firstDay, 6, '14', seventhGrade),
    lesson(secondDay, 2, '09', seventhGrade),
  ]
  const itIs = (date: string, clock: string) =>
    phone.page.context().clock.setSystemTime(new Date(`${date}T${clock}`))
  const see = (text: string | RegExp) =>
    phone.page.getByText(text).filter({ visible: true }).first().waitFor()
  const tap = (name: string | RegExp) => {
    const { page } = phone
    const controls = page.getByRole('button', { name }).or(page.getByRole('link', { name }))
    return controls.filter({ visible: true }).first().tap()
  }
  /** Each lesson announces itself as it begins, whatever she is doing on the workbench. */
  const closeReminders = () =>
    phone.page.addLocatorHandler(phone.page.getByLabel('关闭提醒'), (close) => close.tap())
  const bar = () => phone.page.getByRole('navigation', { name: /主导航$/ })
  const goTo = (tab: string) => bar().getByRole('button', { name: tab }).tap()
  const enter = async (group: SchoolClass, period: number) => {
    await goTo('工作台')
    await tap(`进入${group.name}第${period}节课堂`)
    await see(new RegExp(`正在操作.*第${period}节`))
  }
  const callRoll = async (absent: string) => {
    await tap(/^点名签到/)
    await tap(`${absent}，当前到齐`)
  }
  /** The test has come to this student. */
  const record = async (student: string, score: string) => {
    await phone.page.getByRole('button', { name: new RegExp(`^当前学生.*${student}`) }).waitFor()
    await type(phone.page, score, '#class-keypad')
    await tap('保存并下一位')
  }
  const goHome = async () => {
    app.happen({ kind: 'back' })
    await bar().waitFor()
  }

  await itIs(firstDay, '10:05')
  await phone.page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await closeReminders()
  await openAfresh(phone, 'index.html')
  await enter(seventhGrade, 3)
  await callRoll('黄子豪')
  await tap('队列')
  await tap('先核对缺席')
  await tap('列表')
  await tap(/^提交点名/)
  await see('请核对补测：黄子豪（缺勤）')
  await tap('去随堂测试')
  await tap('李俊辉')
  await record('李俊辉', '98')
  await phone.endApp()
  await closeReminders()
  await phone.open('index.html')
  await goTo('课堂')
  await tap(/^随堂测试/)
  await record('张昊天', '88')
  await goHome()

  await itIs(firstDay, '11:05')
  await enter(fifthGrade, 4)
  await tap(/^队列签到/)
  await tap('先核对缺席')
  await tap('03 张子轩')
  await tap('改为缺勤')
  await tap('提交签到')
  await tap('列表')
  await see('请核对补测：张子轩（缺勤）')
  await see(/^本节(已在队列签到|点名已确认)/)
  app.happen({ kind: 'back' })
  await see('本节已点过名，不用再签到')
  await goHome()
  await enter(seventhGrade, 3)
  await tap(/^随堂测试/)
  await record('刘一诺', '77')
  await goHome()
  await phone.leave()

  await itIs(firstDay, '14:05')
  await phone.comeBack()
  await phone.page.getByText('正在操作').waitFor({ state: 'hidden' })
  await enter(seventhGrade, 6)
  // The button is forgotten.
  await callRoll('陈嘉铭')
  await goHome()
  await tap(/^随堂测试/)
  await tap('李俊辉')
  await record('李俊辉', '66')
  await goHome()
  await see(/正在操作.*第6节/)
  const leaveOpen = async (name: string): Promise<Page> => {
    const tab = await phone.newTab()
    await phone.open(`${name}.html?c=${fifthGrade.name}&cid=${fifthGrade.id}`, tab)
    await tab.getByText('已连接电脑').waitFor()
    return tab
  }
  const rollCall = await leaveOpen('rollcall')
  const lineUp = await leaveOpen('queue')
  const classTest = await leaveOpen('class')
  const points = await leaveOpen('points')
  await phone.leave()

  await itIs(secondDay, '09:05')
  await phone.comeBack()
  await press(rollCall, '提交点名')
  await press(lineUp, '先核对缺席')
  await press(lineUp, '提交签到')
  await press(classTest, '李梓涵')
  await type(classTest, '55', '#class-keypad')
  await press(classTest, '保存并下一位')
  await press(points, '给 李梓涵')
  await callRoll('赵鹏飞')
  await goHome()
  await enter(seventhGrade, 2)
  await callRoll('杨志远')
  await see(`${secondDay} 有一次点名没提交`)
  await tap('不要了')
  await see(`${firstDay} 有一节课的点名没提交`)
  // The second of two quick taps was meant for the first notice.
  await phone.page.waitForTimeout(1000)
  await tap('补交到那一天')
  await see(`${firstDay} 的点名`)
  await tap(/^提交点名/)
  await see('请核对补测：杨志远（缺勤）')

  const [fifth, seventh] = [fifthGrade.name, seventhGrade.name]
  await expect
    .poll(() => recordsOf(computer, 'rollcall'), { timeout: 20_000 })
    .toEqual([
      `${firstDay} ${seventh} 黄子豪 缺勤 committed`,
      `${firstDay} ${fifth} 张子轩 缺勤 committed`,
      `${secondDay} ${fifth} committed`,
      `${secondDay} ${fifth} committed`,
      `${firstDay} ${seventh} 陈嘉铭 缺勤 committed`,
      `${secondDay} ${seventh} 杨志远 缺勤 committed`,
    ])
  expect(recordsOf(computer, 'classscore')).toEqual([
    `${firstDay} ${seventh} 李俊辉 98 committed`,
    `${firstDay} ${seventh} 张昊天 88 committed`,
    `${firstDay} ${seventh} 刘一诺 77 committed`,
    `${firstDay} ${seventh} 李俊辉 66 committed`,
    `${secondDay} ${fifth} 李梓涵 55 committed`,
  ])
  expect(recordsOf(computer, 'points')).toEqual([`${secondDay} ${fifth} committed`])
})
