/*
 * Works the page for final exam results by touch and reads back both ends: the list on the phone
 * and what the computer received. Both come as plain strings in their own order, ready to compare
 * with an expected array.
 */
import type { Page } from 'playwright-core'
import type { Computer } from '../../stand-ins/computer/index.ts'

export const FINAL = 'final.html?c=五年级3班&cid=c503'
export const ARRIVAL = { timeout: 60_000 }

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: true }).filter({ visible: true })

/**
 * Each tap is awaited before the next, so the digits arrive in order.
 */
export async function type(page: Page, keys: string): Promise<void> {
  for (const key of keys) await page.locator(`#final-keypad [data-key="${key}"]`).tap()
}

export async function enter(page: Page, keys: string): Promise<void> {
  await type(page, keys)
  await page.locator('#useraw').tap()
}

export async function chooseExam(page: Page, name: string): Promise<void> {
  await button(page, '考试与日期').tap()
  const exams = page.getByLabel('期末考试')
  // `hasText` finds the option by a part of its label, whereas `selectOption` needs a whole value
  // or label; hence the detour through the `value` attribute.
  await exams.selectOption(await exams.locator('option', { hasText: name }).getAttribute('value'))
}

/** The rows of the list of results: name, result and state of each. */
export const listed = (page: Page): Promise<string[]> =>
  page.locator('#pending-list .m-score').evaluateAll((rows) =>
    rows.map((row) =>
      [...row.children]
        .slice(0, 3)
        .map((cell) => cell.textContent?.trim())
        .join('|'),
    ),
  )

/** The results that the computer got, in its order. */
export const results = ({ received }: Pick<Computer, 'received'>): string[] =>
  received()
    .filter(({ type: kind }) => kind === 'final')
    .flatMap(({ data }) =>
      ((data['rows'] ?? []) as { name: string; raw: string }[]).map(
        ({ name, raw }) => `${data['itemName']} ${name} ${raw}`,
      ),
    )
