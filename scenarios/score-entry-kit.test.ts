/*
 * Drives the score entry kit page in a phone browser: the dialog that sorts dictated text into
 * results, the hook that hands that dialog text from elsewhere, and the student grid with its
 * sorting and search. A new phone is opened before each test and the shared page variable is
 * pointed at it, so no test builds on another. Control goes through roles, labels and visible
 * words, apart from one event and one global that are reached inside the page.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import type { ScoreTextUi } from '../src/pe/m/score-entry/text/ui.tsx'
import { openPhone } from './support/phone.ts'

let page: Page

beforeEach(async () => {
  const phone = await openPhone({ as: 'browser' })
  page = phone.page
  await phone.open('kit-score-entry.html')
})

test('dictated results are sorted, settled and entered; the rest stays until the teacher leaves', async () => {
  const smart = page.locator('#smart')
  const dialog = page.getByRole('dialog', { name: '智能录入' })
  const text = dialog.getByRole('textbox', { name: '姓名和成绩' })
  const status = dialog.getByRole('status')

  await smart.tap()
  // From side to side, though ordinary dialogs are narrow and their sheet may come later.
  expect(await dialog.evaluate((element) => element.clientWidth)).toBe(390)
  await text.fill('陈晨 199，王强 201，艾合买提 188，李明 一百八')
  await dialog.getByRole('button', { name: '整理成绩' }).tap()
  await expect.poll(() => status.textContent()).toBe('3 行待核对，可取消本次不录的行。')
  await dialog.getByLabel('第2行学生').selectOption({ label: '29 · 王强' })
  // Who does not sound like it stands in the list once the field has the focus.
  await dialog.getByLabel('第3行学生').focus()
  await dialog.getByLabel('第3行学生').selectOption({ label: '20 · 古丽努尔·艾合买提' })
  // Unticking leaves 3 of the 4 to confirm and keeps 李明 一百八 as the text that must survive closing.
  await dialog.getByRole('checkbox', { name: /李明/ }).uncheck()
  await dialog.getByRole('button', { name: '确认录入 3 人' }).tap()
  await expect.poll(() => status.textContent()).toBe('已处理所选成绩，其余原文仍在输入框。')
  expect(await page.locator('.m-stu.done b').allTextContents()).toEqual(
    expect.arrayContaining(['陈晨', '王强', '古丽努尔·艾合买提']),
  )

  await page.keyboard.press('Escape')
  await expect.poll(() => dialog.count()).toBe(0)
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('smart')
  await smart.tap()
  expect(await text.inputValue()).toBe('李明 一百八')
  // Escape kept the rest, but this event closes the dialog and drops its text. The count is read
  // without polling, so the dialog must be gone at once.
  await page.evaluate(() => void window.dispatchEvent(new Event('pe-account-exit')))
  expect(await dialog.count()).toBe(0)
  await smart.tap()
  expect(await text.inputValue()).toBe('')
})

test('text from elsewhere reaches the dialog of a button that can be pressed', async () => {
  // Gives whether the dialog took the text. A guard of false refuses it, and so does a dialog that
  // already holds text, as the last call shows.
  const review = (allowed: boolean) =>
    page.evaluate(async (guard) => {
      const kit = (globalThis as unknown as { PE_SCORE_TEXT_UI: ScoreTextUi }).PE_SCORE_TEXT_UI
      return await kit.available()[0]?.review('陈晨 199', () => guard)
    }, allowed)
  expect(await review(false)).toBe(false)
  expect(await review(true)).toBe(true)
  expect(await page.getByRole('textbox', { name: '姓名和成绩' }).inputValue()).toBe('陈晨 199')
  expect(await review(true)).toBe(false)
})

test('the student grid is sorted and searched', async () => {
  const names = () => page.locator('.m-stu b').allTextContents()
  const first = await names()
  expect(first.slice(-2)).toEqual(['李明', '田甜'])
  await page.getByLabel('学生排序').selectOption('按姓名')
  expect((await names())[0]).toBe('陈晨')
  await page.getByLabel('学生排序').selectOption('按学号')
  expect(await names()).toEqual(first)
  await page.getByLabel('查找学生').fill('wq')
  // The letters are the initials of both names, so two students who sound alike are found
  // together.
  await expect.poll(names).toEqual(['汪强', '王强'])
  await page.getByLabel('查找学生').fill('zz')
  await page.getByText('没有找到学生，请调整搜索内容').waitFor()
})
