import type { Page } from 'playwright-core'

export const SLOW = { timeout: 60_000 }

export const cell = (page: Page, at: number) => page.locator('.m-stu').nth(at)
export const box = (page: Page) => page.getByLabel('原始成绩')
export const events = (page: Page) => page.getByLabel('选择训练项目')
export const listed = (page: Page) => page.locator('#pending .team-value').allTextContents()
export const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).first().tap()

/** Chooses the member at this place among those who are not injured, types the result and adds it. */
export async function enter(page: Page, at: number, text: string): Promise<void> {
  await page.locator('.team-member').tap()
  await page.locator('.m-stu:not(.off)').nth(at).tap()
  await box(page).fill(text)
  await press(page, '加入待提交')
}
