/*
 * Tests how results given as text are matched to students in an ordinary class on the phone's
 * browser. `openClass` replaces the school's students with a small class that is hard to tell
 * apart, then opens its page. Two tests use the text dialog, first by hand and then through the
 * page's global `PE_SCORE_TEXT_UI`. The last one checks the order and search of the grid behind
 * it.
 */
import { expect, test } from 'vitest'
import type { ScoreTextUi } from '../../src/pe/m/score-entry/text/ui.tsx'
import { studentRow } from '../../stand-ins/computer/school/roster.ts'
import { openPhone } from '../support/phone.ts'

declare const PE_SCORE_TEXT_UI: ScoreTextUi

const NAMES = '秦朗 王强 汪强 李明 李明 欧阳若曦 田甜 陈晨 古丽努尔·艾合买提'.split(' ')
/**
 * Positions in `NAMES`, counted from 0: the first 李明 and 田甜.
 */
const WITHOUT_NUMBER = [3, 6]

/** The in-class test of a class with namesakes and names that sound alike, numbered against the roster's order. */
async function openClass() {
  // Numbers fall as the roster goes on: 王强 at position 1 gets 29 and 古丽努尔·艾合买提 at position 8 gets
  // 22. Sorting by number therefore can't pass by simply keeping roster order. The students are
  // replaced before the page is opened.
  const phone = await openPhone({ as: 'browser' })
  const { page, computer } = phone
  const { school } = computer
  const [group] = school.classes
  if (!group) throw new Error('the school has no class')
  school.students = NAMES.map((name, at) => ({
    ...studentRow(group, at + 1, name, '男'),
    student_number: WITHOUT_NUMBER.includes(at) ? '' : String(30 - at),
  }))
  await phone.open(`class.html?c=${group.name}&cid=${group.id}`)
  await page.locator('.m-stu').first().waitFor()
  return { page, smart: page.getByRole('button', { name: '智能录入' }) }
}

test('dictated results are sorted, settled and entered; the rest stays until the teacher leaves', async () => {
  const { page, smart } = await openClass()
  const dialog = page.getByRole('dialog', { name: '智能录入' })
  const text = dialog.getByRole('textbox', { name: '姓名和成绩' })
  const status = dialog.getByRole('status')

  await smart.tap()
  // From side to side, though ordinary dialogs are narrow and their sheet may come later.
  expect(await dialog.evaluate((element) => element.clientWidth)).toBe(390)
  // Only 陈晨 is clear. 王强 sounds like 汪强, 艾合买提 is part of a longer name, and 李明 exists twice, so
  // three lines need checking.
  await text.fill('陈晨 199，王强 201，艾合买提 188，李明 一百八')
  await dialog.getByRole('button', { name: '整理成绩' }).tap()
  await expect.poll(() => status.textContent()).toBe('3 行待核对，可取消本次不录的行。')
  await dialog.getByLabel('第2行学生').selectOption({ label: '29 · 王强' })
  // Who does not sound like it stands in the list once the field has the focus.
  await dialog.getByLabel('第3行学生').focus()
  await dialog.getByLabel('第3行学生').selectOption({ label: '22 · 古丽努尔·艾合买提' })
  // An unchecked line isn't entered, and its text stays in the field, even after the dialog is
  // closed and opened again.
  await dialog.getByRole('checkbox', { name: /李明/ }).uncheck()
  await dialog.getByRole('button', { name: '确认录入 3 人' }).tap()
  await expect.poll(() => status.textContent()).toBe('已处理所选成绩，其余原文仍在输入框。')

  await page.keyboard.press('Escape')
  await expect.poll(() => dialog.count()).toBe(0)
  expect(await smart.evaluate((button) => button === document.activeElement)).toBe(true)
  // The finished students appear by number: 22, 23, 29.
  expect(await page.locator('.m-stu.done b').allTextContents()).toEqual(['古丽努尔·艾合买提', '陈晨', '王强'])
  await smart.tap()
  expect(await text.inputValue()).toBe('李明 一百八')
  // Leaving the account closes the dialog and also clears the text that closing alone had kept.
  await page.evaluate(() => void window.dispatchEvent(new Event('pe-account-exit')))
  expect(await dialog.count()).toBe(0)
  await smart.tap()
  expect(await text.inputValue()).toBe('')
})

test('text from elsewhere reaches the dialog of a button that was offered for it', async () => {
  const { page, smart } = await openClass()
  // The callback opens the dialog and hands back the last element of the body, where the text is
  // to be put.
  await smart.evaluate((button: HTMLElement) =>
    PE_SCORE_TEXT_UI.bind(button, '跳绳', () => {
      button.click()
      return document.body.lastElementChild ?? undefined
    }),
  )
  // The second argument is asked whether the text may still be delivered. With `false` nothing is
  // accepted, with `true` the field is filled, and a further call is turned down while that text
  // stands there.
  const review = (allowed: boolean) =>
    page.evaluate((guard) => PE_SCORE_TEXT_UI.available()[0]?.review('陈晨 199', () => guard), allowed)
  expect(await review(false)).toBe(false)
  expect(await review(true)).toBe(true)
  expect(await page.getByRole('textbox', { name: '姓名和成绩' }).inputValue()).toBe('陈晨 199')
  expect(await review(true)).toBe(false)
})

test('the student grid is sorted and searched', async () => {
  const { page } = await openClass()
  const names = () => page.locator('.m-stu b').allTextContents()
  const first = await names()
  // Students without a number come last.
  expect(first.slice(-2)).toEqual(['李明', '田甜'])
  await page.getByLabel('学生排序').selectOption('按姓名')
  expect((await names())[0]).toBe('陈晨')
  await page.getByLabel('学生排序').selectOption('按学号')
  expect(await names()).toEqual(first)
  await page.getByLabel('查找学生').fill('wq')
  // Both names have the initials w and q. 汪强 has number 28 and so comes before 王强 with 29.
  await expect.poll(names).toEqual(['汪强', '王强'])
  await page.getByLabel('查找学生').fill('zz')
  await page.getByText('没有找到学生，请调整搜索内容').waitFor()
})
