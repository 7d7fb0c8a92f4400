/*
 * Drives the classroom tools as a teacher would, through visible buttons and texts, and checks the
 * outcome against the computer's received records or the question bank. The first test goes from a
 * lesson to groups, picks and a countdown, carrying the same absentees through. The second blocks
 * the question bank, lets it through, and then stays offline to the end. The third follows the
 * class overview to its phone links.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { PE_QUIZ_QUESTIONS } from '../../src/pe/quiz/question-bank.ts'
import { openPairedPhone } from '../support/pairing.ts'

const CLASS = '?c=五年级3班&cid=c503'
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true }).tap()

test('from a lesson: groups without those who are away, shown once by the computer; picks; the countdown', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  // Stored before the home page opens, because the page would read it on loading.
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await press(page, '稍后提醒')
  await page.locator('#home-schedule .m-now').getByRole('button', { name: '进入' }).tap()
  await page.locator('[data-panel="register"]').getByRole('button', { name: '课堂助手' }).tap()
  await page.getByRole('link', { name: '课堂积分' }).waitFor()

  await page.getByText('有人缺席或请假').tap()
  // Positions count from 0, so these are the second and the fifth box.
  for (const at of [1, 4]) await page.getByRole('checkbox').nth(at).tap()
  await press(page, '生成分组')
  const groups = (await page.locator('.tools-members').allTextContents()).map((line) => line.split('、'))
  // 45 pupils less 2 leave 43, split as 11 + 11 + 11 + 10. The set has 43 names only if nobody
  // sits in two groups.
  expect([groups.map(({ length }) => length), new Set(groups.flat()).size]).toEqual([[11, 11, 11, 10], 43])

  await press(page, '发送到电脑展示')
  // The second tap is deliberate: one record must be all the computer gets, now and after the
  // groups have been displayed.
  await press(page, '发送到电脑展示')
  await page.getByText('电脑已收到，等待打开课堂助手展示').waitFor()
  const sent = () => computer.received().filter(({ type }) => type === 'class_tools')
  expect(sent()).toMatchObject([
    { state: 'hub_received', data: { excludedUids: { length: 2 }, roster: { length: 45 } } },
  ])
  computer.control.openAssistant(true)
  await page.getByText('电脑课堂助手已实际显示').waitFor({ timeout: 30_000 })
  expect(sent()).toHaveLength(1)

  await press(page, '计时')
  // The countdown starts before the 43 draws and must still be running when they are over, as the
  // last line of the test checks.
  await press(page, '开始 / 继续')
  await press(page, '抽人')
  await page.getByText('已排除 2 人').tap()
  const picked = new Set<string | null>()
  for (let turn = 1; turn <= 43; turn++) {
    await page.getByRole('button', { name: '抽取一人' }).dispatchEvent('click')
    // Waiting for the text with this turn's number keeps the previous name from being read again
    // while the page is still updating.
    picked.add(
      await page
        .locator('.tools-one', { hasText: `已抽 ${turn} 人` })
        .locator('b')
        .textContent(),
    )
  }
  // Equal sets of 43 after 43 draws mean that everyone present was drawn once and neither absentee
  // was. One more draw must then report the end of the round.
  expect(picked).toEqual(new Set(groups.flat()))
  await press(page, '抽取一人')
  await page.getByText('本轮全部抽完').waitFor()
  await page.getByRole('button', { name: /^计时 00:[0-5]\d$/ }).waitFor()
})

test('the quiz says when its bank did not come, asks again, and then needs no network', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page } = phone
  phone.expectError(/Failed to load resource/)
  await page.route(/question-bank/, (route) => route.abort())
  await phone.open(`class-tools.html${CLASS}`)
  await press(page, '知识问答')
  await page.getByText('题库未能载入').waitFor()
  // The block is lifted without a reload, so the page itself has to request the bank again.
  await page.unroute(/question-bank/)
  await page.getByLabel('分类').selectOption('规则判定')
  await page.getByLabel('题量').selectOption('20')
  await press(page, '开始答题')
  await page.getByText('第 1 / 20 题').waitFor()
  // From here on questions, tasks and the draw must work from what is already loaded, and sending
  // must end in a message.
  await page.context().setOffline(true)

  const rules = Object.values(PE_QUIZ_QUESTIONS)
    .flat()
    .filter(({ kind }) => kind === 'rule')
  const asked = new Set<unknown>()
  for (let at = 1; at <= 20; at++) {
    await page.getByText(`第 ${at} / 20 题`).waitFor()
    const text = await page.locator('.tools-question h3').textContent()
    // The right option comes from the source bank, not from the page. A question that is not a
    // rule question gives -1 and puts false into the set, which the check after the loop would
    // catch.
    const { a = -1 } = rules.find(({ q }) => q === text) ?? {}
    asked.add(a >= 0 && text)
    const options = page.locator('.tools-question button')
    // The first five answers are wrong on purpose: with the right option at 3, (3 + 1) % 4 picks
    // 0. The other fifteen are right.
    await options.nth(at > 5 ? a : (a + 1) % 4).dispatchEvent('click')
    // A second click, now on the right option, must not mend a wrong answer. If it did, the score
    // would be 20 instead of 15.
    await options.nth(a).dispatchEvent('click')
    await page.getByRole('button', { name: '下一题' }).dispatchEvent('click')
  }
  await page.getByText('完成：答对 15 / 20 题').waitFor()
  expect([asked.size, asked.has(false)]).toEqual([20, false])

  await press(page, '运动小任务')
  await press(page, '热身')
  const tasks: unknown[] = []
  for (let turn = 0; turn < 11; turn++) {
    await press(page, '抽一个小任务')
    tasks.push(await page.locator('.tools-one b').textContent())
  }
  await page.getByText('本类小任务已轮完一遍').waitFor()
  // The first ten draws must all differ. The eleventh begins a new round and must not repeat the
  // task just shown.
  expect([new Set(tasks.slice(0, 10)).size, tasks[10] === tasks[9]]).toEqual([10, false])

  await press(page, '运动抽签')
  await page.getByLabel('运动项目，每行一项').fill('<i>跳绳</i>')
  await press(page, '抽取运动')
  await page.locator('.tools-one').getByText('<i>跳绳</i>').waitFor()
  await press(page, '发送到电脑展示')
  await page.getByText(/请重新核对电脑连接|再发送展示/).waitFor()
})

test('the overview, opened from the home page, shows the duties and masked numbers, and dials the full one', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html?tab=class&c=五年级3班&cid=c503')
  await page
    .getByRole('button', { name: /^班级管理/ })
    .filter({ visible: true })
    .first()
    .tap()
  await page.getByText('更多班级信息').tap()
  await page.getByText('体育委员').waitFor()
  const number = (await page.getByRole('link', { name: /^拨打/ }).first().getAttribute('href')) ?? ''
  expect(number).toMatch(/^tel:\d{11}$/)
  // The link starts with the four characters tel: so slice(4, 7) takes the first three digits. For
  // 12345678901 the page must show 123 **** 8901, while the link keeps all eleven digits.
  await page
    .getByText(`${number.slice(4, 7)} **** ${number.slice(-4)}`)
    .first()
    .waitFor()
})
