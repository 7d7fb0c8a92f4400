import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Computer } from '../../stand-ins/computer/index.ts'
import { studentRow } from '../../stand-ins/computer/school/roster.ts'
import { fingersOn, middleOf } from '../support/fingers.ts'
import {
  answer,
  FIFTH,
  PATIENT,
  results,
  SEVENTH,
  SLOWER,
  says,
  submissions,
  type,
  walkAway,
} from '../support/fitness.ts'
import { openAfresh, openPairedPhone } from '../support/pairing.ts'

const JUMP = 'p=standing_long_jump_cm'

const card = (page: Page, uid: string) => page.locator(`#single-list [data-student-uid="${uid}"]`)
const pick = (page: Page, uid: string) => card(page, uid).locator('.m-score').tap()

/** By student number. */
function rename({ school }: Computer, names: Record<string, string>): void {
  // Numeric keys such as `70203` become strings in an object literal, so they match the student
  // number. Students who aren't listed keep their name.
  for (const student of school.students) student.name = names[student.student_number] ?? student.name
}

async function openList(page: Page): Promise<void> {
  // Tapped only while the list is hidden, so a test can call this whichever way the last entry
  // left the page.
  if (!(await page.locator('#single-list').isVisible())) await page.locator('#single-summary').tap()
}

/**
 * Types on the keypad and presses the save button without waiting for an outcome. The text is
 * added to what the field already holds, which the jump test uses by sending a lone ⌫ to shorten a
 * refused value.
 */
async function enter(page: Page, text: string): Promise<void> {
  await type(page, text)
  await page.locator('#lapbtn').tap()
}

// One tap picks the first student, then 45 counts of three digits and a save make 4 × 45 = 180
// more. No other student is picked, so each save has to move on to the next one by itself.
test('rope skipping for 45 out of reach takes 181 taps, and all of it arrives with scores', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap', throttle: SLOWER })
  const { page, computer } = phone
  await phone.open(`${FIFTH}&p=rope_skip_1min`)
  await card(page, 'stu-50345').waitFor()
  // The returned function brings the phone back into reach. Until it is called, entries can only
  // pile up on the phone.
  const walkBack = walkAway(phone)
  await pick(page, 'stu-50301')

  // The keys are looked for once: they never move.
  const places = new Map([['save', await middleOf(page, '#lapbtn')]])
  for (const key of '0123456789') places.set(key, await middleOf(page, `#fitness-keypad [data-key="${key}"]`))
  const fingers = await fingersOn(page)
  // Runs 101, 103, … 189. Each count differs from the others, so a result given to the wrong
  // student shows up in the comparison below.
  const counts = Array.from({ length: 45 }, (_, at) => 101 + at * 2)
  for (const count of counts) {
    for (const key of [...String(count), 'save']) {
      // The fallback point only satisfies the types: all ten digits and `save` were put in the map
      // above.
      await fingers.down(1, places.get(key) ?? { x: 0, y: 0 })
      await fingers.up(1)
    }
  }
  await says(page, '待同步 45 条')
  expect(computer.received()).toEqual([])

  walkBack()
  await page.locator('#sync-now').tap()
  await expect.poll(() => page.locator('#single-list').getByText('电脑已保存').count(), PATIENT).toBe(45)
  // Pairs position with student: the first is `stu-50301 101`, the last `stu-50345 189`.
  expect(results(computer)).toEqual(counts.map((count, at) => `stu-${50301 + at} ${count}`))
  await expect
    .poll(
      () =>
        page
          .locator('#single-list')
          .getByText(/次 · \d+分/)
          .count(),
      PATIENT,
    )
    .toBe(45)
})

test('a jump is recorded before its student, corrected before it is sent, and graded at once', async () => {
  const phone = await openPairedPhone({ as: 'app', throttle: SLOWER })
  const { page, computer } = phone
  // Done before the page is opened afresh, so the search below finds the new name by its initials,
  // `oypp`.
  rename(computer, { 70203: '欧阳翩翩' })
  await openAfresh(phone, `${SEVENTH}&${JUMP}`)
  await card(page, 'stu-70201').waitFor()
  await page.getByRole('button', { name: '先记成绩再选人' }).tap()
  // Two decimals are refused and the field keeps its text. The ⌫ then takes off the last 5, and
  // the same save button accepts 185.5.
  await enter(page, '185.55')
  await says(page, '请先输入有效的厘米成绩')
  expect(await page.locator('#manual').inputValue()).toBe('185.55')
  await enter(page, '⌫')
  await page.getByLabel('搜索学生').fill('oypp')
  await expect.poll(() => page.locator('#grid .m-stu').count()).toBe(1)
  await page.locator('#grid .m-stu').tap()
  await expect.poll(() => results(computer), PATIENT).toEqual(['stu-70203 185.5'])

  // 19 is stored without a student. In the review a 3 is added behind it, giving 193, and value
  // and student are then corrected in two separate steps.
  await enter(page, '19')
  await answer(page, '稍后再选')
  await page.locator('#review-open').tap()
  await type(page, '3', '#review-keypad')
  await answer(page, '更正成绩')
  await answer(page, '更正学生')
  await page.locator('#grid .m-stu').first().tap()
  await expect.poll(() => results(computer), PATIENT).toContain('stu-70201 193')

  await page.getByRole('button', { name: '逐个登记' }).tap()
  await pick(page, 'stu-70202')
  // Left unsaved on purpose. Picking another student now has to ask first, and the answer saves
  // 209 for 70202 before moving to 70205.
  await type(page, '209')
  await openList(page)
  await pick(page, 'stu-70205')
  await says(page, '当前学生还有未保存的成绩')
  await answer(page, '保存后换人')
  await says(page, /当前学生：.*70205/)
  const keys = await page.locator('#fitness-keypad').boundingBox()
  await enter(page, '150')
  // The four are 70203, 70201, 70202 and now 70205, which leaves 45 − 4 = 41.
  await says(page, '已测 4 / 45 人')
  await says(page, '差一点就升档')
  await says(page, '已录 4 人 · 待录 41 人')
  // Messages have come and gone since the box was measured. The keypad must not shift under a
  // typing finger, and the refusal below is held to the same box.
  expect(await page.locator('#fitness-keypad').boundingBox()).toEqual(keys)

  // From here a result stays at `hub_received` instead of being committed, which leaves time to
  // refuse it. It belongs to 70206, the student after 70205.
  computer.control.commitAfter(null)
  await enter(page, '160')
  await expect.poll(() => results(computer, 'hub_received'), PATIENT).toContain('stu-70206 160')
  await computer.control.refuse(computer.received().at(-1)?.qid ?? '', '成绩不合理')
  await says(page, '电脑未能保存：成绩不合理；手机原件已保留')
  expect(await page.locator('#fitness-keypad').boundingBox()).toEqual(keys)
})

test('pasted lines, a retest out of reach and in reach, and a namesake who is deleted', async () => {
  const phone = await openPairedPhone({ as: 'app', throttle: SLOWER })
  const { page, computer } = phone
  // 70204 and 70205 share a name, so the deletion below can only hit the right one by its student
  // id.
  rename(computer, { 70201: '钱一鸣', 70202: '孙二虎', 70203: '吕三思', 70204: '张伟', 70205: '张伟' })
  await openAfresh(phone, `${SEVENTH}&p=run_1000m_ms&b=fit-school`)
  await page.getByRole('button', { name: '逐个登记' }).tap()
  const walkBack = walkAway(phone)

  await page.locator('#smart-start').tap()
  // 3.58 and 4:05 are both read as minutes and seconds. 3.78 is marked doubtful, since 78 is no
  // count of seconds, and is unchecked so that two students remain.
  await page.locator('textarea').fill('钱一鸣 3.58\n孙二虎 4:05\n吕三思 3.78')
  await page.getByRole('button', { name: '整理成绩' }).tap()
  const doubtful = page.locator('.se-smart-line.warn')
  expect(await doubtful.textContent()).toContain('3.78')
  await doubtful.getByRole('checkbox').uncheck()
  await page.getByRole('button', { name: '确认录入 2 人' }).tap()
  // Both students travel in one submission, so one is waiting rather than two. The retest adds the
  // second.
  await says(page, '待同步 1 条')
  await page.getByRole('button', { name: '关闭' }).tap()
  expect(await card(page, 'stu-70203').textContent()).toContain('待登记')

  // The question differs with reach: away from the computer the phone can only warn of a possible
  // difference, while in reach it quotes the stored time.
  const retest = async (uid: string, time: string, question: string) => {
    await openList(page)
    await card(page, uid).getByRole('button', { name: '补测' }).tap()
    await enter(page, time)
    await says(page, question)
    await answer(page, '确认保存')
  }
  await retest('stu-70201', '3.50', '若电脑已有不同成绩，将留待核对。')
  await says(page, '待同步 2 条')
  walkBack()
  await page.locator('#sync-now').tap()
  // 4:05 is 245 s and 3.50 is 230 s, in milliseconds. The earlier 3.58 of 70201 has given way to
  // the retest.
  await expect.poll(() => results(computer), PATIENT).toEqual(['stu-70202 245000', 'stu-70201 230000'])

  await openList(page)
  await says(page, /4分5秒 · \d+分/)
  await retest('stu-70202', '4', `电脑原成绩 4'05"。`)
  // The third submission carries the old value along as `expected_raw`, so the new 240 000 is tied
  // to the 245 000 it replaces.
  await expect
    .poll(() => submissions(computer).at(2)?.records?.[0]?.items, PATIENT)
    .toEqual({
      run_1000m_ms: { raw: 240_000, mobile_needs_review: false, expected_raw: 245_000 },
    })

  await openList(page)
  await pick(page, 'stu-70204')
  // After 4.10 the page moves from 70204 to 70205, so 4.20 lands on the namesake without a pick.
  await enter(page, '4.10')
  await enter(page, '4.20')
  await openList(page)
  await card(page, 'stu-70205').getByText('电脑已保存').waitFor(PATIENT)
  await card(page, 'stu-70205').locator('.m-score').click({ button: 'right' })
  await answer(page, /删除这一条/)
  // Anchored at both ends, as a loose pattern would also match the menu entry 删除这一条.
  await answer(page, /^删除$/)
  await card(page, 'stu-70205').getByText('待登记').waitFor(PATIENT)
  expect(await card(page, 'stu-70204').textContent()).toContain('电脑已保存')
  await pick(page, 'stu-70205')
  await enter(page, '4.15')
  await expect.poll(() => results(computer).at(-1), PATIENT).toBe('stu-70205 255000')
})

test('a new student, a changed task, a locked batch and a class without a grade lose nothing', async () => {
  const phone = await openPairedPhone({ as: 'app', size: 'cheap' })
  const { page, computer } = phone
  // Leaves a result that has no student yet, the kind of draft which each change below must not
  // lose.
  const leaveRow = async (text: string) => {
    await page.getByRole('button', { name: '先记成绩再选人' }).tap()
    await enter(page, text)
    await answer(page, '稍后再选')
  }

  const task = `fitness.html?task=task-fitness&${JUMP}`
  await phone.open(task)
  await says(page, '第 2/2 项 · 立定跳远 · 本项适用 40/40 人')
  await expect.poll(() => page.locator('#single-list > *').count()).toBe(40)
  await pick(page, 'stu-70201')
  await enter(page, '200')
  await expect
    .poll(() => submissions(computer), PATIENT)
    .toMatchObject([
      { batch_id: 'fit-school', batch_mode: 'existing', task_id: 'task-fitness', task_revision: 1 },
    ])
  await leaveRow('177')
  // Comes after the draft 177 was made under the old task, so the reopened page finds a draft that
  // no longer fits.
  computer.control.changeTasks()
  await openAfresh(phone, task)
  await says(page, '电脑任务版本或规则已变化')
  await page.locator('#archive-legacy').tap()
  await answer(page, '保留旧草稿并重新录入')
  await says(page, '旧草稿已在手机保留')
  const aside = await page.evaluate(() =>
    Object.entries(localStorage).filter(([key]) => key.includes(':unit-review:')),
  )
  // Exactly one draft was set aside, and it still holds the raw value.
  expect(aside.map(([, text]) => JSON.parse(text).laps[0].raw)).toEqual([177])

  const own = `${SEVENTH}&${JUMP}&b=fit-school`
  await phone.open(own)
  await leaveRow('188')
  // The roster changes while 188 is unsent. Opening the same address again must carry the draft
  // into the present list.
  computer.control.changeRoster('c702')
  await openAfresh(phone, own)
  await says(page, '未提交的成绩已转入当前名单')
  expect(await page.locator('#laps').textContent()).toContain('188')

  await phone.open(`${SEVENTH}&${JUMP}&b=fit-trial`)
  await says(page, '上次的测试已不可用')
  await page.locator('#batch').tap()
  await page.getByRole('button', { name: /全校体测/ }).tap()
  await says(page, '1 条成绩还没选学生')

  // Grade 0 stands for a class whose grade isn't recorded. The page asks for one, and choosing 8
  // brings up the 初二 items.
  const club = { id: 'c000', name: '兴趣班', grade: 0 }
  computer.school.classes.push(club)
  computer.school.students.push(studentRow(club, 1, '林一', '男'))
  await openAfresh(phone, 'fitness.html?c=兴趣班&cid=c000')
  await says(page, '的年级尚未记录')
  await page.locator('#grade-picker').selectOption('8')
  await page.locator('#grade-confirm').tap()
  await says(page, '自选 · 初二项目')
})
