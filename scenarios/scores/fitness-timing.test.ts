/*
 * Measures running times under load, by lanes, by the phone's volume keys and by rank, and follows
 * each time to the right student on the computer. The lane test compares the gaps between recorded
 * times with the gaps between real touches. The 800 m test goes through three groups on one page,
 * so its checks skip the results of earlier groups with `slice`. The pages are slowed down, so
 * steps wait for what the page shows before they go on.
 */
import { expect, test } from 'vitest'
import { fingersOn, middleOf, type Point } from '../support/fingers.ts'
import {
  answer,
  end,
  FIFTH,
  PATIENT,
  results,
  rows,
  runners,
  SEVENTH,
  SLOWER,
  says,
  start,
  type,
} from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'

test('eight lanes come in 80 ms apart while the storage fails at the third', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap', throttle: SLOWER })
  const { page, computer } = phone
  await phone.open(FIFTH)
  await page.getByText('更多设置').tap()
  const lanes = [1, 2, 3, 4, 5, 6, 7, 8]
  for (const lane of lanes) await page.getByLabel(`第${lane}道学生`).selectOption(`stu-5030${lane}`)
  await start(page)
  await page.locator('#lane-capture.on').waitFor()
  // Waits until the last lane has moved up into view, as positions read earlier could be out of
  // date by the time they are touched.
  await expect.poll(async () => (await middleOf(page, '[data-lane="8"]')).y).toBeLessThan(560)

  // Lanes finish out of order, so a time given by arrival instead of by lane would reach the wrong
  // student.
  const order = [4, 5, 3, 6, 2, 7, 1, 8]
  const places: Point[] = []
  for (const lane of order) places.push(await middleOf(page, `[data-lane="${lane}"]`))
  await page.evaluate(() => {
    const { setItem } = Storage.prototype
    let taps = 0
    // Listens in the capture phase on the window, so the count has risen before handlers further
    // down see the touch. Every write then fails from the third touch until the fourth.
    addEventListener('pointerdown', () => taps++, true)
    Storage.prototype.setItem = function (key, text) {
      if (taps === 3) throw new DOMException('full', 'QuotaExceededError')
      setItem.call(this, key, text)
    }
  })
  const fingers = await fingersOn(page)
  const touches: Promise<number>[] = []
  for (const place of places) {
    // The promises are collected, not awaited, so a slow page can't stretch the 80 ms between
    // touches.
    touches.push(fingers.down(1, place))
    void fingers.up(1)
    await new Promise((next) => setTimeout(next, 80))
  }
  const touched = await Promise.all(touches)

  await expect.poll(() => results(computer).length, PATIENT).toBe(8)
  await end(page)
  const times = new Map(results(computer).map((line) => line.split(' ') as [string, string]))
  const seconds = order.map((lane) => Number(times.get(`stu-5030${lane}`)))
  for (const [at, time] of seconds.entries()) {
    // Touch times are in milliseconds and results in seconds, and each is taken relative to its
    // own first value. A touch 160 ms after the first must be recorded 0.16 s later, give or take
    // 25 ms.
    const gap = ((touched[at] ?? 0) - (touched[0] ?? 0)) / 1000
    expect(Math.abs(time - (seconds[0] ?? 0) - gap)).toBeLessThan(0.025)
  }
  expect(await rows(page).count()).toBe(0)
  expect(results(computer)).toHaveLength(8)

  // A ninth time is typed. What the review shows in its field is never passed over for the older value.
  await page.locator('#manualtoggle').tap()
  await type(page, '8.5')
  await page.locator('#lapbtn').tap()
  await answer(page, '稍后再选')
  await runners(page).nth(8).tap()
  await page.locator('#review-open').tap()
  // Adds a 1 behind 8.5. Submitting is held back until the change is confirmed, and the computer
  // then gets 8.51.
  await type(page, '1', '#review-keypad')
  await page.locator('#review-submit').tap()
  await says(page, '改过的成绩还没保存')
  await answer(page, '更正成绩')
  await expect.poll(() => results(computer).slice(8), PATIENT).toEqual(['stu-50309 8.51'])
})

test('800 m by the volume keys, then a group by its list, then a walk by rank', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap', throttle: SLOWER })
  const { page, computer, app } = phone
  const girls = computer.school.students.filter(
    ({ classId, gender }) => classId === 'c702' && gender === '女',
  )
  const uids = (...places: number[]) => places.map((at) => girls[at]?.student_uid)
  const finishers = () => results(computer).map((line) => line.split(' ')[0])
  // The girls stand behind the boys among the 45 runners. With 20 girls, for example, `girl(0)`
  // would be runner 25.
  const girl = (at: number) => runners(page).nth(45 - girls.length + at)
  const press = () => app.push({ event: 'volumeKey', key: 'down' })
  // The first key press starts the clock and each later one records a lap. Waiting for the row
  // after every press keeps two from running together. The rows are counted from 1, so the list
  // must be empty at the start.
  async function run(laps: number): Promise<void> {
    await page.locator('#vk-side-tip').waitFor(PATIENT)
    press()
    await page.locator('.m-sw-stage.on').waitFor()
    // A key this soon after the start would belong to the start.
    await page.waitForTimeout(300)
    for (let lap = 1; lap <= laps; lap++) {
      press()
      await expect.poll(() => rows(page).count(), PATIENT).toBe(lap)
    }
  }

  await phone.open(`${SEVENTH}&p=run_800m_ms`)
  await run(6)
  await runners(page).first().tap()
  await says(page, '计次 6 · 已绑 0')
  for (const at of [0, 1, 2, 3, 4, 5]) await girl(at).tap()
  // Whatever lies under the lap button, it is never a student.
  const { x, y } = await middleOf(page, '#sw-lap')
  // Elements come topmost first, so this finds whichever of strip or student a finger would meet
  // first beneath the button.
  const beneath = await page.evaluate(
    (at) =>
      document.elementsFromPoint(at.x, at.y).find((one) => one.matches('.run-strip, .m-stu'))?.className,
    { x, y },
  )
  expect(beneath).toBe('run-strip')
  await rows(page).nth(1).getByRole('button').first().tap()
  // Swaps the second and third finishers, hence 0, 2, 1 in the expected order.
  await answer(page, '和第 3 名互换学生')
  await page.getByRole('button', { name: '提交 6 人到电脑' }).tap()
  await expect.poll(finishers, PATIENT).toEqual(uids(0, 2, 1, 3, 4, 5))

  // Opening another item while the clock runs must lead back to the running one. Ending it leaves
  // no rows, since all six were submitted.
  await phone.open(FIFTH)
  await says(page, '另一个项目仍在计时')
  await page.locator('#return-to-timer').tap()
  await end(page)
  expect(await rows(page).count()).toBe(0)

  await page.getByText('更多设置').tap()
  await page.locator('#group-select').selectOption('1')
  await page.locator('#group-select').blur()
  await run(8)
  await end(page)
  // The group that has run comes into view, though the boys stand before it.
  await expect
    .poll(async () => Math.abs(((await girl(8).boundingBox())?.y ?? 0) - 320), PATIENT)
    .toBeLessThan(200)
  await page.locator('#group-assign').tap()
  await answer(page, '按名单顺序配对')
  await expect.poll(() => finishers().slice(6), PATIENT).toEqual(uids(8, 9, 10, 11, 12, 13, 14, 15))

  await page.locator('#group-next').tap()
  await run(3)
  await end(page)
  // Times are handed out in order of rank: the first to girl 17, the second skipped, the third to
  // girl 16. This grid counts the girls alone.
  await page.locator('#rankbtn').tap()
  await page.locator('#grid .m-stu').nth(17).tap()
  await page.locator('#rankskip').tap()
  // Forced past Playwright's checks, because this student already has a result and the refusal
  // itself is wanted.
  await page.locator('#grid .m-stu').nth(17).tap({ force: true })
  await says(page, '该学生本项目已有成绩')
  await page.locator('#grid .m-stu').nth(16).tap()
  await expect.poll(() => finishers().slice(14), PATIENT).toEqual(uids(17, 16))
  await says(page, '1 条成绩还没选学生')
})
