import type { Page } from 'playwright-core'
import type { FitnessSubmission } from '../../src/pe/m/pages/fitness/work/message.ts'
import type { Computer } from '../../stand-ins/computer/index.ts'
import type { Phone } from './phone.ts'

export const FIFTH = 'fitness.html?c=五年级3班&cid=c503'
export const SEVENTH = 'fitness.html?c=七年级2班&cid=c702'
export const SLOWER = 4
export const PATIENT = { timeout: 60_000 }

/** Each fitness result that the computer got, in its order, as `uid raw`. */
export function results(computer: Computer, state = 'committed'): string[] {
  return submissions(computer, state).flatMap(({ records = [] }) =>
    records.flatMap(({ student_uid, items }) =>
      Object.values(items).map(({ raw }) => `${student_uid} ${raw}`),
    ),
  )
}

export function submissions(computer: Computer, state = 'committed'): Partial<FitnessSubmission>[] {
  return computer
    .received()
    .filter((record) => record.type === 'fitness' && record.state === state)
    .map(({ data }) => data)
}

export async function type(page: Page, text: string, keypad = '#fitness-keypad'): Promise<void> {
  for (const key of text) await page.locator(`${keypad} [data-key="${key}"]`).tap()
}

/**
 * Taps the button with these words in the topmost sheet, as a person does: another tap that followed at once in the same
 * place would count as a second one on this answer.
 */
export async function answer(page: Page, words: string | RegExp): Promise<void> {
  await page.locator('.m-sheet').last().getByRole('button', { name: words }).tap()
  await page.waitForTimeout(400)
}

export const says = (page: Page, words: string | RegExp) => page.getByText(words).first().waitFor(PATIENT)

/** Of the stopwatch. */
export const start = (page: Page) => page.locator('.m-sw-tap-zone[data-side="left"]').tap()
/** The times that are still on the phone. */
export const rows = (page: Page) => page.locator('#laps > li:not(.m-muted)')
export const runners = (page: Page) => page.locator('#run-roster .m-stu')

export async function end(page: Page): Promise<void> {
  await page.locator('.m-sw-exit').tap()
  await answer(page, '结束并归零')
  await page.locator('.m-sw-stage.on').waitFor({ state: 'detached' })
}

/** The teacher walks out of the Wi-Fi; gives the way back. */
export function walkAway({ app }: Phone): () => void {
  const { network } = app
  app.network = { ...network, hosts: {} }
  return () => {
    app.network = network
  }
}
