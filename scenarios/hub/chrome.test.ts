/*
 * Tries the long-press sheet, the undo bar and the queue bar on the real fitness and roll-call
 * pages. The first two tests compare what a student's entry shows before and after a gesture. The
 * last one builds up two troubled records in turn, one refused by the computer and one kept back
 * by a lost network, and reads how the bar sums them up.
 */
import { expect, test } from 'vitest'
import { fingersOn, middleOf } from '../support/fingers.ts'
import { answer, FIFTH, PATIENT, says, type } from '../support/fitness.ts'
import { openPhone } from '../support/phone.ts'

const ROPE = `${FIFTH}&p=rope_skip_1min`
const STUDENT = '[data-student-uid="stu-50302"] .m-score'

test('a long press opens the choices, and lifting the finger chooses nothing', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open(ROPE)
  const sheet = page.getByRole('dialog')
  // A tap on the score selects the student, so this name on the page betrays a press that was also
  // taken for a tap.
  const isChosen = async () => (await page.getByText('当前学生：李梓涵').count()) > 0
  const fingers = await fingersOn(page)

  await page.locator(STUDENT).scrollIntoViewIfNeeded()
  await fingers.down(1, await middleOf(page, `${STUDENT} b`))
  await sheet.waitFor()
  await fingers.up(1)
  // Time for a click that the lifted finger might still cause; the sheet must stay open and the
  // student unselected.
  await page.waitForTimeout(300)
  expect([await sheet.count(), await isChosen()]).toEqual([1, false])
  await answer(page, /^删除这一条/)
  await says(page, '不用删除')

  await page.locator(STUDENT).click({ button: 'right' })
  await answer(page, '取消')
  await sheet.waitFor({ state: 'detached' })
  expect(await isChosen()).toBe(false)
  await page.locator(STUDENT).tap()
  await expect.poll(isChosen).toBe(true)
})

test('the snack bar takes a reset of the roll call back', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page } = phone
  await phone.open('rollcall.html?c=五年级3班&cid=c503')
  const student = page.locator('.m-stu').first()
  const present = await student.textContent()
  await student.tap()
  // Waits for the change before the text is kept, or the present state could be saved as the
  // absent one.
  await expect.poll(() => student.textContent()).not.toBe(present)
  const absent = await student.textContent()
  await page.getByRole('button', { name: '重置全员到齐' }).tap()
  await expect.poll(() => student.textContent()).toBe(present)
  await page.getByRole('button', { name: '撤销' }).tap()
  // Undo must restore this student's mark exactly as it stood before the reset.
  await expect.poll(() => student.textContent()).toBe(absent)
})

test('the queue bar tells of a refused and an overdue record, and keeps the focus while it has no news', async () => {
  const phone = await openPhone({ as: 'browser' })
  const { page, computer } = phone
  phone.expectError(/ERR_INTERNET_DISCONNECTED/)
  const bar = page.locator('#m-queuebar')
  const known = bar.getByRole('button', { name: '知道了' })
  const enter = async (text: string) => {
    await type(page, text)
    await page.locator('#lapbtn').tap()
  }
  // The computer receives records but does not settle them by itself, so the first one is still
  // open when the test refuses it.
  computer.control.commitAfter(null)
  await phone.open(ROPE)
  await page.locator(STUDENT).tap()
  await enter('160')
  await expect.poll(() => computer.received(), PATIENT).toHaveLength(1)
  await computer.control.refuse(computer.received()[0]?.qid ?? '', '学生不在名单')
  await bar.getByText('有 1 条记录电脑没收下：学生不在名单').waitFor(PATIENT)
  // Offline from here, so the second score stays on the phone and can grow old.
  await page.context().setOffline(true)
  await enter('170')
  await says(page, '待同步 1 条')

  await known.focus()
  await page.evaluate(() => dispatchEvent(new CustomEvent('pe-m-hub', { detail: {} })))
  expect(await known.evaluate((button) => button === document.activeElement)).toBe(true)
  // 25 hours ahead, just past the one day after which the bar calls a record overdue. It is set
  // before the key press, which makes the bar write its text anew.
  await page.clock.setFixedTime(Date.now() + 25 * 3_600_000)
  // Enter reaches the button only because it kept the focus. It dismisses the refusal, and the
  // unsent score is the one record left to report.
  await page.keyboard.press('Enter')
  await expect
    .poll(() => bar.textContent())
    .toBe('有 1 条记录存在手机里，需要你处理一下（1 条超过 1 天还没送到电脑）去处理')
  expect(await bar.getByRole('link').getAttribute('href')).toBe(`connection.html?t=${computer.token}`)
})
