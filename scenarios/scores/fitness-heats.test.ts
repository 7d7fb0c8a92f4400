/*
 * Times 50 m heats on the phone's stopwatch and checks which times reach the computer and for
 * whom. A heat leaves rows without students; tapping a runner binds one, and submitting sends what
 * is bound. With lanes set beforehand the students are known at the start, so those times arrive
 * without a submit tap. The heats in a test share one page, so the rows or results of one are
 * still there for the next.
 */
import { expect, test } from 'vitest'
import {
  answer,
  end,
  FIFTH,
  PATIENT,
  results,
  rows,
  runners,
  says,
  start,
  submissions,
  type,
} from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'

test('an official batch takes every time but the one whose clock was paused', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  await phone.open(`${FIFTH}&p=run_50m_s&b=fit-school`)
  const lap = () => page.locator('#sw-lap').tap()
  const give = (at: number) => runners(page).nth(at).tap()
  // Each heat ends with one lap of its own, so passing `lap` as `during` yields two times. The
  // pause keeps the first action clear of the start.
  const heat = async (during: () => Promise<unknown>) => {
    await start(page)
    await page.locator('.m-sw-stage.on').waitFor()
    await page.waitForTimeout(300)
    await during()
    await lap()
    await end(page)
  }

  // Leaving the page during the run doesn't cost the time, but it arrives marked for review, as
  // the `true` for 50301 below shows.
  await heat(async () => {
    await phone.leave()
    await phone.comeBack()
  })
  await give(0)
  await heat(lap)
  await give(1)
  await give(2)
  // Stopped and started again within one heat. This time goes to 50304, the one student absent
  // from the submission.
  await heat(async () => {
    await page.locator('.m-sw-tap-zone[data-side="right"]').tap()
    await start(page)
  })
  await give(3)
  await page.locator('#manualtoggle').tap()
  // A typed time joins the measured ones and is bound to 50305 like any other row.
  await type(page, '8.5')
  await page.locator('#lapbtn').tap()
  await answer(page, '稍后再选')
  await give(4)
  await page.locator('.m-back').tap()
  await says(page, '还有输入尚未登记为成绩')
  await answer(page, '取消')
  await page.getByRole('button', { name: '提交 4 人到电脑' }).tap()
  await expect.poll(() => results(computer).length, PATIENT).toBe(4)
  expect(
    submissions(computer).flatMap(({ records = [] }) =>
      records.map(({ student_uid, items }) => [student_uid, items['run_50m_s']?.mobile_needs_review]),
    ),
  ).toEqual([
    ['stu-50301', true],
    ['stu-50302', false],
    ['stu-50303', false],
    ['stu-50305', false],
  ])
  // A second submit tries the one row left. It is refused with a reason and stays in the list.
  await page.locator('#sub').tap()
  await says(page, '正式体测存在暂停后继续的成绩')
  expect(await rows(page).count()).toBe(1)
  await page.getByRole('button', { name: '逐个登记' }).tap()
  await says(page, '成绩清单')
})

test('lanes serve the whole class heat after heat, and one runner needs none', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  await phone.open(FIFTH)
  await page.getByText('更多设置').tap()
  // Position gives the lane and the number gives the student: `heatOf(11, 12, 13)` puts 50311 in
  // lane 1.
  const heatOf = async (...numbers: number[]) => {
    for (const [at, number] of numbers.entries()) {
      await page.getByLabel(`第${at + 1}道学生`).selectOption(`stu-503${number}`)
    }
    await start(page)
    await page.locator('#lane-capture.on').waitFor()
    await page.waitForTimeout(300)
    for (const at of numbers.keys()) await page.locator(`[data-lane="${at + 1}"]`).tap()
    await end(page)
  }
  // Cuts the last two digits out of the id: `stu-50311 …` becomes `11`.
  const finishers = () => results(computer).map((line) => line.slice(7, 9))

  await heatOf(11, 12, 13)
  await expect.poll(finishers, PATIENT).toEqual(['11', '12', '13'])
  // No lane is set and no lap tapped, yet ending the run leaves one time. Index 13 is student
  // 50314, who is bound by hand and submitted.
  await start(page)
  await page.waitForTimeout(500)
  await end(page)
  await runners(page).nth(13).tap()
  await page.locator('#sub').tap()
  await expect.poll(finishers, PATIENT).toEqual(['11', '12', '13', '14'])
  await heatOf(15, 16, 17)
  await expect.poll(finishers, PATIENT).toEqual(['11', '12', '13', '14', '15', '16', '17'])
})
