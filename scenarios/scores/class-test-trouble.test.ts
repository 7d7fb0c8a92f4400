/*
 * Puts the class test page through trouble: a cut network, unsteady fingers, a reload, a refusal
 * by the computer, a malformed time and a detour over other pages. Stopwatch tests start a heat
 * with raw finger events at measured points, then bind the times by tapping students in finish
 * order. What counts in the end is mostly what the computer received, read in its own order. Since
 * sending runs in the background, these readings are polled and not taken once.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { type Fingers, fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'
import { lookAgainUntil } from '../support/receipts.ts'

const CLASS = 'class.html?c=五年级3班&cid=c503'
const LEFT = '[data-side="left"]'
const RIGHT = '[data-side="right"]'
const ARRIVAL = { timeout: 20_000 }

/** What the computer got of the class's tests, in its order. */
const records = ({ received }: Pick<Computer, 'received'>) =>
  received()
    .filter(({ type }) => type === 'classscore')
    .map(({ qid, data }) => {
      // A void carries no scores, so it is shown by name as 'void' and its score stays undefined.
      // Only the first score is read, which suits records that hold one student each.
      const [first] = (data['scores'] ?? []) as { name: string; score: number }[]
      return { qid, name: first?.name ?? 'void', score: first?.score }
    })

/**
 * The finger must be lifted before the next tap, because each tap uses the same finger number.
 */
async function tapAt(fingers: Fingers, where: Point): Promise<void> {
  await fingers.down(1, where)
  await fingers.up(1)
}

/** Starts the stopwatch and takes laps, all at one place of the glass. */
async function runHeat(page: Page, fingers: Fingers, laps: number): Promise<Point> {
  // Scrolling comes before measuring, as the point is used for each tap here and handed back to
  // the caller for later gestures.
  await page.locator(LEFT).scrollIntoViewIfNeeded()
  const stage = await middleOf(page, LEFT)
  await tapAt(fingers, stage)
  await page.locator('#sw-lap').waitFor()
  // A tap right after the start belongs to the start.
  await page.waitForTimeout(250)
  // With 0 laps the stopwatch is merely started. With 2 the stage gets three taps in all, the
  // first of which was the start.
  for (let lap = 0; lap < laps; lap++) await tapAt(fingers, stage)
  return stage
}

/**
 * The name is anchored at the start and closed by the full-width comma, so a longer name that
 * merely begins alike does not match.
 */
const runner = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}，`) })
/**
 * One key is tapped per character, so a text may hold only characters that the keypad has a key
 * for.
 */
const type = async (page: Page, keys: string) => {
  for (const key of keys) await page.locator(`#class-keypad [data-key="${key}"]`).tap()
}

test('with the network cut at the first drawing, a void and a heat wait in the outbox and arrive by themselves', async () => {
  const phone = await openPairedPhone({ as: 'browser' })
  const { page, computer } = phone
  // Cutting the network makes the browser report these errors, so they are announced beforehand.
  phone.expectError(/ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED/)
  await phone.open(CLASS)
  await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
  await type(page, '126')
  await page.locator('#sub').tap()
  await page.getByRole('button', { name: '查看手机登记历史' }).tap()
  // The computer must hold the first result before the network goes. The void further down is then
  // about a record that has really arrived.
  await lookAgainUntil(phone, () => page.getByText('电脑已保存').isVisible(), true)

  await phone.open(CLASS)
  // The page has to be drawn before the cut, since it could not be loaded afterwards.
  await page.locator('#manual').waitFor()
  await page.context().setOffline(true)
  await page.getByRole('button', { name: '查看手机登记历史' }).tap()
  await page.getByRole('button', { name: '作废这条' }).tap()
  await page.getByRole('button', { name: '作废', exact: true }).tap()
  await page.getByText('已提交作废，待电脑确认').waitFor()
  await page.getByRole('button', { name: '关闭', exact: true }).tap()
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  await runHeat(page, await fingersOn(page), 2)
  await page.locator(RIGHT).tap()
  await page.locator(RIGHT).tap()
  await page.getByRole('dialog').getByRole('button', { name: /结束/ }).tap()
  // The students move up once the timing has ended. Tapping waits until the first runner stands
  // within the top 300 pixels; a missing box fails the comparison and is polled again.
  await expect.poll(async () => (await runner(page, '王浩宇').boundingBox())?.y, ARRIVAL).toBeLessThan(300)
  for (const name of ['孙浩然', '李梓涵']) await runner(page, name).tap()
  await page.getByRole('button', { name: '保存本组 2 人' }).tap()
  // Runs inside the page, so it may use nothing from the test around it. Each waiting record has a
  // storage key of its own: one void and two students make 3.
  const waiting = () => Object.keys(localStorage).filter((key) => key.startsWith('pe-m-queue-item:')).length
  await expect.poll(() => page.evaluate(waiting), ARRIVAL).toBe(3)

  await page.context().setOffline(false)
  // Nothing is tapped or reloaded after the network returns, so the outbox has to empty itself.
  await expect.poll(() => page.evaluate(waiting), { timeout: 60_000 }).toBe(0)
  // The early result comes first, then the void, then the heat in the order of binding, which is
  // the order in which they were made.
  expect(records(computer).map(({ name }) => name)).toEqual(['王浩宇', 'void', '孙浩然', '李梓涵'])
})

test('six laps, a swipe from the stopwatch to the students, six students: six laps and no more', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  const fingers = await fingersOn(page)
  // Four laps come from clean taps, and the two drifting ones below make six.
  const { x, y } = await runHeat(page, fingers, 4)
  // The finger drifts 12 pixels sideways and 22 up, about 25 in all. That must still count as a
  // lap, on the stage as well as on the lap button.
  for (const where of [{ x, y }, await middleOf(page, '#sw-lap')]) {
    await fingers.down(1, where)
    await fingers.move(1, { x: where.x + 12, y: where.y - 22 })
    await fingers.up(1)
  }
  await page.getByText('计次 6 ').waitFor()
  // The drifting taps must not have scrolled the page either.
  expect(await middleOf(page, LEFT)).toEqual({ x, y })

  // Seven steps of 50 pixels carry the finger 350 up, from y + 100 to y - 250. The page has to
  // follow the whole way, and the gesture must not add a seventh lap.
  await fingers.down(1, { x, y: y + 100 })
  for (let step = 1; step <= 7; step++) await fingers.move(1, { x, y: y + 100 - 50 * step })
  await fingers.up(1)
  expect((await middleOf(page, LEFT)).y).toBeLessThanOrEqual(y - 350)
  const runners = ['孙浩然', '王浩宇', '李梓涵', '周天佑', '张子轩', '刘宇轩']
  for (const name of runners) await runner(page, name).tap()
  // The floating stopwatch must fill exactly the place kept for it, so that it covers none of the
  // students.
  expect(await page.locator('#sw-fab').boundingBox()).toEqual(
    await page.locator('[data-sw-dock]').boundingBox(),
  )
  // Six laps, six bound and none unused shows that neither the swipe nor the taps on students took
  // a time.
  expect(await page.locator('.rr-counts').textContent()).toBe('计次 6 · 已绑 6 · 未用 0')
  await page.getByRole('button', { name: '保存本组 6 人' }).tap()
  await expect.poll(() => records(computer).map(({ name }) => name), ARRIVAL).toEqual(runners)
})

test('a time that was stopped for nobody stays in sight, also after a reload, until it has its runner', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  const fingers = await fingersOn(page)
  await runHeat(page, fingers, 0)
  // The dialog must appear while the finger is still down, and lifting the finger afterwards must
  // not close it.
  await fingers.down(1, await middleOf(page, RIGHT))
  await page.getByRole('dialog').waitFor()
  await fingers.up(1)
  await page.getByRole('dialog').getByRole('button', { name: /结束/ }).tap()
  const waiting = page.getByText(/^已计时 [\d.]+ 秒$/)
  // The text has the form 已计时 7.5 秒, so the second part between the spaces is the bare number,
  // here 7.5.
  const time = (await waiting.textContent())?.split(' ')[1]
  await expect.poll(async () => (await waiting.boundingBox())?.y).toBeGreaterThan(52)
  await page.reload()
  // After the reload the same line is found again. Tapping it and then a student must put the very
  // same time into the field.
  await waiting.tap()
  await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
  expect(await page.locator('#manual').inputValue()).toBe(time)
})

test.each(['phone', 'small'] as const)(
  'a refusal arrives between two students: the same finger positions type the same digits (%s)',
  async (size) => {
    const phone = await openPairedPhone({ as: 'app', size })
    const { page, computer } = phone
    // The computer commits nothing by itself here, which leaves the first result open for the
    // refusal given by hand.
    computer.control.commitAfter(null)
    await phone.open(CLASS)
    await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
    const fingers = await fingersOn(page)
    // Tapped in this order the three points type 98 and save it.
    const places = async () => [
      await middleOf(page, '#class-keypad [data-key="9"]'),
      await middleOf(page, '#class-keypad [data-key="8"]'),
      await middleOf(page, '#sub'),
    ]
    const first = await places()
    for (const place of first) await tapAt(fingers, place)
    await expect.poll(() => records(computer), ARRIVAL).toHaveLength(1)
    // The refusal needs the identifier of the record, so the test first waits until it has been
    // received.
    await computer.control.refuse(records(computer)[0]?.qid ?? '', '请核对')
    await page.getByText('需处理 1 人').waitFor({ timeout: 30_000 })
    // The notice of the refusal must not push the keypad or the save button away, not even by a
    // pixel.
    expect(await places()).toEqual(first)
    // The old points are used again without measuring. A second 98 proves that the keys under them
    // are still the same and that the next student was ready.
    for (const place of first) await tapAt(fingers, place)
    await expect.poll(() => records(computer).map(({ score }) => score), ARRIVAL).toEqual([98, 98])
  },
  90_000,
)

test('a time that is none says why under its student’s name, and the back key asks before it leaves', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page } = phone
  await phone.open(CLASS)
  await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
  await page.getByLabel('随堂测试项目').selectOption('800米跑')
  await page.getByText('点学生开始登记').tap()
  await page.getByRole('button', { name: '选择学生 王浩宇' }).tap()
  // 75 is no count of seconds within a minute, so the page must explain this and not turn it into
  // 4:15.
  await type(page, '3:75')
  await page.getByText('秒数须小于 60').waitFor()
  expect((await page.locator('.class-named').boundingBox())?.y).toBeGreaterThan(52)
  // Passed as text because the global is not declared for TypeScript here. The unsaved 3:75 is
  // what makes going back ask first.
  await page.evaluate('PE_M_NAV.back()')
  await page.getByText('还有输入尚未登记为成绩').waitFor()
})

test('from a lesson through the timer to the test, to a receipt and back: one test, each student once', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await page.getByRole('dialog', { name: '本节课提醒' }).getByRole('button', { name: '稍后提醒' }).tap()
  await page.locator('#home-schedule .m-now').getByRole('button', { name: '进入' }).tap()
  const entry = (name: string) => page.locator('[data-panel="register"]').getByRole('button', { name })
  await entry('通用计时器').tap()
  await runHeat(page, await fingersOn(page), 2)
  await page.locator(RIGHT).tap()
  await page.getByRole('button', { name: '50米', exact: true }).tap()
  await page.getByRole('button', { name: '按冲线顺序点学生（2 人）' }).tap()

  await page.getByText('已带入 2 次计时').waitFor()
  // The two times were brought along from the timer, while the stopwatch of the test page itself
  // has not been started.
  expect(await page.locator(LEFT).textContent()).toBe('开始')
  // Students are taken by position, since this test counts records and does not compare names.
  for (const at of [0, 1]) await page.locator('.rr-student > .m-stu').nth(at).tap()
  await page.getByRole('button', { name: '保存本组 2 人' }).tap()
  await expect.poll(() => records(computer), ARRIVAL).toHaveLength(2)
  const counted = () => page.locator('button.m-who').getByText('已录 2 人').waitFor()
  await page.getByText('课尾核对').tap()
  await page.getByRole('button', { name: '查看回执' }).first().tap()
  await page.getByRole('link', { name: '回到本班登记' }).tap()
  await counted()

  await phone.open('index.html?tab=register')
  await entry('随堂测试').tap()
  await counted()
  // Coming back through the register tab must lead into the same lesson, which the address still
  // names.
  expect(new URL(page.url()).searchParams.has('lesson')).toBe(true)
  // Neither the receipt nor the second way in may send a result again.
  expect(records(computer)).toHaveLength(2)
})
