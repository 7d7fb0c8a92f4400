import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { ESTIMATED_NOTICE } from '../../src/pe/entrance/standard.ts'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { openPhone } from '../support/phone.ts'

declare const MHUB: MHub

const CLASS = 'quick.html?c=五年级3班&cid=c503'
const PATIENT = { timeout: 40_000 }

const tap = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).first().tap()
const tip = (page: Page, text: string) => page.locator('#qc-tip', { hasText: text }).waitFor()
const booked = ({ received }: Computer) => received().map(({ type, state }) => `${type} ${state}`)

async function check(page: Page, sentence: string): Promise<void> {
  await page.locator('#qc-in').fill(sentence)
  await tap(page, '核对')
}

async function execute(page: Page, sentence: string): Promise<void> {
  await check(page, sentence)
  await tap(page, '确认执行')
}

test('a leave and points for the whole class are booked and taken back; a changed class gets nothing', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  const before = computer.points().personal.length
  const deltas = () =>
    computer
      .points()
      .personal.slice(before)
      .map(({ delta }) => delta)
  await phone.open(CLASS)

  await execute(page, '王浩宇请假两天')
  await expect.poll(() => booked(computer), PATIENT).toEqual(['rollcall committed'])
  expect(computer.received()[0]?.data).toMatchObject({ mode: 'individual', leave: [{ name: '王浩宇' }] })
  await tap(page, '撤销')
  await page.getByText('撤销已送电脑').waitFor()
  await expect.poll(() => booked(computer), PATIENT).toEqual(['rollcall committed', 'leave_close committed'])
  expect(computer.leaves().find(({ name }) => name === '王浩宇')?.closed_at).toBeTruthy()

  await execute(page, '给五三班加2分')
  await expect.poll(deltas, PATIENT).toEqual(Array(45).fill(2))
  await tip(page, '已提交')
  await tap(page, '撤销')
  await expect.poll(deltas, PATIENT).toEqual([...Array(45).fill(2), ...Array(45).fill(-2)])

  await check(page, '给五三班加2分')
  computer.school.students.splice(3, 1)
  await tap(page, '确认执行')
  await tip(page, '班级名单已变化')
  expect(booked(computer)).toHaveLength(4)
  await tap(page, '核对')
  await page.getByText('（44 人）').waitFor()
})

test('without a computer a mark is kept and taken back, points are refused, and names are only text', async () => {
  const phone = await openPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  const markup = '<img onerror=f()>'
  await phone.open('quick.html')
  await page.locator('#qc-in').waitFor()
  await page.evaluate(
    (names) => {
      MHUB.saveLocalRoster(names.map((name, at) => ({ uid: `own-${at}`, name, className: '五年级3班' })))
    },
    ['王浩宇', markup],
  )
  await page.reload()

  await execute(page, '王浩宇迟到')
  await page.locator('.m-queuebar:visible').waitFor()
  await tap(page, '撤销')
  await page.getByText('本机已撤销').waitFor()
  expect(await page.locator('.m-queuebar:visible').count()).toBe(0)

  await execute(page, '王浩宇加2分')
  await tip(page, '需要连接电脑后提交')
  expect(await page.locator('#qc-log li').count()).toBe(1)

  await check(page, '<b>谁</b>迟到')
  await tap(page, '指定学生')
  await page.getByPlaceholder('搜名字过滤').fill('img')
  await page.locator('#qc-pending .m-chip:visible').tap()
  await page.getByText(`学生：${markup}（五年级3班）`).waitFor()
  expect(await page.locator('#qc-pending b').allTextContents()).toEqual(['<b>谁</b>'])
  expect(await page.locator('main img').count()).toBe(0)
})

test('namesakes are parked until the teacher chooses; another teacher sees neither list', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer, app } = phone
  const [, second] = computer.school.students.filter(({ name }) => name === '李欣怡')
  await phone.open(CLASS)

  await check(page, '李欣怡迟到')
  await page.getByText('李欣怡迟到 · 同名 2 人').waitFor()
  await tap(page, '指定学生')
  await tap(page, `李欣怡·五年级3班·学号 ${second?.student_number}`)
  expect(booked(computer)).toEqual([])
  await tap(page, '确认执行')
  await page.locator('#qc-pendingcard').waitFor({ state: 'hidden' })
  expect(computer.received().map(({ data }) => data['late'])).toMatchObject([
    [{ student_uid: second?.student_uid }],
  ])

  await check(page, '张三见习')
  await check(page, '王浩宇迟到')
  app.set('otherTeacher')
  await Promise.all([page.waitForEvent('load'), tap(page, '确认执行')])
  await page.locator('#qc-in').waitFor()
  expect(await page.locator('#qc-pending li, #qc-log li').count()).toBe(0)
  expect(booked(computer)).toHaveLength(1)
})

test('with the network cut a name is known by its sound and kept; a refused record is not countered', async () => {
  const phone = await openPairedPhone({ as: 'browser', size: 'cheap' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  computer.control.commitAfter(null)
  await phone.open(CLASS)
  await page.waitForFunction('PE_PINYIN.isReady()')
  await page.context().setOffline(true)

  await page.locator('#qc-in').fill('王皓雨帮助同学加2分')
  await page.locator('#qc-in').dispatchEvent('keydown', { key: 'Enter', isComposing: true })
  expect(await page.locator('#qc-card').textContent()).toBe('')
  await page.keyboard.press('Enter')
  await page.getByText('学生：王浩宇（五年级3班）').waitFor()
  await tap(page, '确认执行')
  await tip(page, '（可撤销）')
  await execute(page, '给五三班加2分')
  await tip(page, '整班积分没有提交')

  await page.context().setOffline(false)
  await expect.poll(() => booked(computer), PATIENT).toHaveLength(1)
  await computer.control.refuse(computer.received()[0]?.qid ?? '', '学生不在名单')
  await tap(page, '撤销')
  await page.getByRole('dialog').getByText('原记录未能写入电脑业务账：学生不在名单').waitFor()
  expect(booked(computer)).toEqual(['points failed'])
})

test('scores go on to the smart entry of the in-class test, and each preset does its work', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  await page.route(/\/(timer|fitness)\.html/, (route) =>
    route.fulfill({ contentType: 'text/html', body: '' }),
  )
  const leadsTo = async (name: string, query: Record<string, string>) => {
    await page.waitForURL(({ pathname }) => pathname.endsWith(`/${name}.html`))
    expect(Object.fromEntries(new URL(page.url()).searchParams)).toEqual({ ...query, t: computer.token })
    await phone.open('quick.html')
  }
  await phone.open('quick.html')

  for (const [label, sentence] of [
    ['记请假', '张三请假一天'],
    ['记缺勤', '张三今天没来'],
    ['加2分', '张三加2分'],
    ['记进步', '张三跳远进步了'],
  ] as const) {
    await tap(page, label)
    await page.getByText(`${sentence} · 名册无此人`).waitFor()
  }
  for (const [label, mode] of Object.entries({
    秒表: 'stopwatch',
    倒计时: 'countdown',
    间歇训练: 'interval',
  })) {
    await tap(page, label)
    await leadsTo('timer', { mode })
  }
  await tap(page, '五十米计时')
  await tap(page, '五年级3班')
  await leadsTo('fitness', { p: 'run_50m_s', c: '五年级3班', cid: 'c503' })
  await tap(page, '跳绳计时')
  await leadsTo('fitness', { p: 'rope_skip_1min', c: '五年级3班', cid: 'c503' })

  await check(page, '12号126次，3号98次')
  await tap(page, '随堂测试')
  await tap(page, '智能录入')
  expect(await page.getByRole('dialog').locator('textarea').inputValue()).toBe('12号126次，3号98次')
})

test('the board is the computer’s of today, and the lookup says where a score is an estimate', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open(CLASS)
  await execute(page, '王浩宇加99分')
  await expect.poll(() => booked(computer), PATIENT).toEqual(['points committed'])
  await page.reload()
  await page.locator('.quick-board li:first-child', { hasText: '王浩宇' }).waitFor()
  expect(await page.locator('.quick-figures dd').allTextContents()).toEqual(['1', '45'])

  const result = () => page.locator('.quick-result').textContent()
  await tap(page, '男生1000米跑')
  await page.getByLabel('成绩').fill('3:40')
  expect(await result()).toContain('10 分 · 男生1000米跑满分 30 · 档位参考：10分=220秒')
  await page.getByLabel('成绩').fill('3.40')
  expect(await result()).toContain('成绩超出该项目合理范围')
  await page.getByLabel('性别').selectOption('女')
  await tap(page, '女生800米跑')
  await page.getByLabel('成绩').fill('3:50')
  expect(await result()).toContain(`分 · 女生800米跑${ESTIMATED_NOTICE}满分`)
})
