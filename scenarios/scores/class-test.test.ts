/*
 * Plays whole class tests at the pace of a real lesson and compares what the computer ends up
 * with. Keys are measured once and then tapped blindly through raw finger events, so a keypad that
 * moves or a student who is not ready shows up as a wrong score. Other tests fill the phone's
 * storage, send the app to the background in mid-entry, or follow an absent student from roll call
 * to the end of the lesson. Results travel in the background, hence the polling before exact
 * comparisons.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { type Fingers, fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { openPairedPhone } from '../support/pairing.ts'

const CLASS = 'class.html?c=五年级3班&cid=c503'
/**
 * Passed as the throttle of the phone, so the timing tests run on a slowed device.
 */
const SLOWER = 4

/** Who has which score on the computer, and how far it is. */
const scores = ({ received }: Pick<Computer, 'received'>) =>
  received()
    .filter(({ type }) => type === 'classscore')
    .flatMap(({ data, state }) =>
      ((data['scores'] ?? []) as { name: string; score: number }[]).map(({ name, score }) => [
        name,
        score,
        state,
      ]),
    )

const listed = (page: Page) => page.locator('.class-students > button')

async function tapAt(fingers: Fingers, where: Point): Promise<void> {
  await fingers.down(1, where)
  await fingers.up(1)
}

/** Where the keys and the save button stand; they never move while a teacher types. */
async function keysOf(page: Page): Promise<(key: string) => Point> {
  const places = new Map<string, Point>()
  for (const key of '0123456789') places.set(key, await middleOf(page, `#class-keypad [data-key="${key}"]`))
  places.set('save', await middleOf(page, '#sub'))
  // An unknown key ends up in the corner of the screen, and the missing digit then shows in the
  // compared scores.
  return (key) => places.get(key) ?? { x: 0, y: 0 }
}

test('rope skipping for 45 takes some 180 taps, and the next student is always ready in time', async () => {
  const phone = await openPairedPhone({ as: 'app', throttle: SLOWER })
  const { page, computer } = phone
  await phone.open(CLASS)
  await listed(page).nth(44).waitFor()
  const names = await listed(page).locator('b').allTextContents()
  expect(names).toHaveLength(45)
  await listed(page).first().tap()
  const at = await keysOf(page)
  const fingers = await fingersOn(page)

  // The first student has already been tapped. Then come 45 students with three digits and a save
  // each: 1 + 45 × 4 = 181.
  let taps = 1
  for (const turn of names.keys()) {
    // Scores run from 100 to 144, so each has three digits and belongs to one student alone. No
    // student is tapped in between, as saving must move on to the next.
    for (const key of [...String(100 + turn), 'save']) {
      taps++
      await tapAt(fingers, at(key))
    }
  }
  expect(taps).toBe(181)
  await expect.poll(() => scores(computer).length, { timeout: 30_000 }).toBe(45)
  const inOrder = scores(computer).map(([name, score]) => [name, score])
  expect(inOrder).toEqual(names.map((name, turn) => [name, 100 + turn]))
})

test('a heat of eight is bound in finish order and saved at once; what the full phone refuses follows later', async () => {
  const phone = await openPairedPhone({ as: 'app', throttle: SLOWER })
  const { page, computer } = phone
  await phone.open(CLASS)
  await page.getByLabel('随堂测试项目').selectOption('50米跑')
  const stage = await middleOf(page, '[data-side="left"]')
  const fingers = await fingersOn(page)
  await tapAt(fingers, stage)
  // Keeps the first lap clear of the start, which would otherwise swallow it.
  await page.waitForTimeout(400)
  for (let lap = 0; lap < 8; lap++) {
    await tapAt(fingers, stage)
    await page.waitForTimeout(60)
  }
  await page.getByText('计次 8').waitFor()
  const runners = ['孙浩然', '王浩宇', '李梓涵', '周天佑', '张子轩', '刘宇轩', '吴嘉豪', '陈俊杰']
  for (const name of runners) await page.getByRole('button', { name: new RegExp(`^${name}，`) }).tap()

  await page.evaluate(() => {
    // Storage lets two queue items through and throws from the third on, while other keys are
    // written as usual. The counter also rises on refused attempts, so a retry on this page cannot
    // succeed.
    const { setItem } = Storage.prototype
    let records = 0
    Storage.prototype.setItem = function (key, text) {
      if (key.startsWith('pe-m-queue-item:') && ++records > 2)
        throw new DOMException('full', 'QuotaExceededError')
      setItem.call(this, key, text)
    }
  })
  await page.getByRole('button', { name: '保存本组 8 人' }).tap()
  await page.getByText('成绩已保留，请重试保存').waitFor()
  await expect.poll(() => scores(computer).length).toBe(2)

  // Loading the page anew brings back the browser's own setItem, and the six kept results can
  // follow the two that were sent.
  await phone.open(CLASS)
  await expect.poll(() => scores(computer).length, { timeout: 20_000 }).toBe(8)
  // Leaves time for a result sent twice to arrive before names and order are compared exactly.
  await page.waitForTimeout(1000)
  const saved = scores(computer)
  expect(saved.map(([name]) => name)).toEqual(runners)
  const times = saved.map(([, score]) => Number(score))
  // Laps were bound in finish order, so the times must already be ascending. The copy is sorted
  // because sort changes its array in place.
  expect(times).toEqual([...times].sort((one, other) => one - other))
})

test('a look at another app while typing and while sending loses nothing and sends nothing twice', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  await phone.open(CLASS)
  await listed(page).first().tap()
  const key = (digit: string) => page.locator(`#class-keypad [data-key="${digit}"]`).tap()
  await key('1')
  await key('2')
  // The app goes to the background between 12 and 6, and the score must still become 126.
  await phone.leave()
  await phone.comeBack()
  await key('6')
  // The reply takes 500 ms and the app stays away for 800, so the reply falls into the absence.
  computer.control.delayReplies(500)
  await page.locator('#sub').tap()
  await phone.leave()
  await page.waitForTimeout(800)
  await phone.comeBack()
  // This digit belongs to the next student. The late reply must neither wipe it nor join it to the
  // 126 before.
  await key('9')
  expect(await page.locator('#manual').inputValue()).toBe('9')
  await expect.poll(() => scores(computer)).toEqual([['王浩宇', 126, 'committed']])

  await phone.open(CLASS)
  // The half-typed 9 must come back with the student it was meant for.
  await page.getByText('李梓涵（50302）').waitFor()
  expect(await page.locator('#manual').inputValue()).toBe('9')
})

test('after the roll call of a lesson, those who were absent are asked after at its end', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page } = phone
  await page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open('index.html')
  await page.getByRole('dialog', { name: '本节课提醒' }).getByRole('button', { name: '稍后提醒' }).tap()
  await page.locator('#home-schedule .m-now').getByRole('button', { name: '进入' }).tap()
  await page.getByText('正在操作：').waitFor()
  await page.locator('[data-panel="register"]').getByRole('button', { name: '点名签到' }).tap()
  // In the roll call a tap marks a student as absent. The name is kept to find the same student
  // again later.
  const absent = page.locator('.m-stu').nth(1)
  const name = (await absent.locator('b').textContent()) ?? ''
  await absent.tap()
  await page.locator('#sub').tap()
  await page.getByText('本节点名已确认').waitFor()
  await page.getByRole('button', { name: '去随堂测试' }).tap()

  await page.getByText('课尾核对').tap()
  const left = (title: string) => page.getByRole('region', { name: title })
  await left('核对是否补测')
    .getByRole('button', { name: `${name} · 缺勤` })
    .tap()
  for (const key of '98') await page.locator(`#class-keypad [data-key="${key}"]`).tap()
  // 98 is typed but not saved, so the student now stands among the open inputs.
  await page.getByText('课尾核对').tap()
  await left('还有输入未保存')
    .getByRole('button', { name: `${name} · 缺勤` })
    .waitFor()
  await page.locator('#sub').tap()
  // One of 45 has a score after saving, which leaves 44, and the question about the absent student
  // is gone.
  await left('待录').getByText('44 人').waitFor()
  expect(await left('核对是否补测').count()).toBe(0)
})
