/*
 * Follows the home page's panels against a paired computer whose school data and answers the tests
 * control. One test goes from today's lessons to roll call and then cancels the lesson; the other
 * sends notes while the computer is silent and watches their state until they are saved. Both
 * begin with openHome.
 */
import { expect, test } from 'vitest'
import type { MHub } from '../../src/pe/m/hub/mhub-api.ts'
import { openPairedPhone } from '../support/pairing.ts'
import type { Phone } from '../support/phone.ts'

declare const MHUB: MHub

async function openHome(tab: string): Promise<Phone> {
  const phone = await openPairedPhone({ as: 'app' })
  // Marks the introduction as done, so the home page opens instead. It has to be set before that
  // page loads.
  await phone.page.evaluate(() => localStorage.setItem('pe-m-onboarded', '1'))
  await phone.open(`index.html?tab=${tab}`)
  return phone
}

test('today, the lesson that is on opens roll call, which refuses it once the computer has moved it', async () => {
  const phone = await openHome('workbench')
  const { page, computer } = phone
  const prompt = page.getByRole('dialog', { name: '本节课提醒' })
  // The reminder has to go first, as it lies over the list of lessons.
  await prompt.getByRole('button', { name: '稍后提醒' }).tap()
  const lessons = page.locator('#home-schedule')
  await lessons.getByText('调入').waitFor()
  await lessons.getByText('停课', { exact: true }).waitFor()

  await lessons.locator('.m-now').getByRole('button', { name: '进入' }).tap()
  await page.getByText('正在操作：').waitFor()
  await page.locator('[data-panel="register"]').getByRole('button', { name: '点名签到' }).tap()
  await page.waitForURL(/\/rollcall\.html/)
  const query = new URL(page.url()).searchParams
  // The lesson travels in the address as JSON. Its scheduleId finds the computer's own entry,
  // against which the class parameters are checked.
  const lesson = JSON.parse(query.get('lesson') ?? '{}')
  const entry = computer.school.schedule.find(({ id }) => id === lesson.scheduleId)
  expect(Object.fromEntries(query)).toMatchObject({
    c: entry?.className,
    cid: entry?.classId,
    pcid: `pe-${entry?.classId}`,
  })

  const cancelled = {
    type: 'cancel' as const,
    date: lesson.date,
    lesson_id: lesson.scheduleId,
    created_at: '',
  }
  // Only the computer's data change here; the address still holds the old lesson, so the reloaded
  // page has to ask again.
  computer.school.scheduleOverrides.push(cancelled)
  await page.reload()
  await page.getByText('本节课已调走、停课或改动，请回今日课重新核对').first().waitFor()
})

test('records wait while the computer is away, leave on request, and count as saved by its receipt alone', async () => {
  const phone = await openHome('me')
  const { page, computer } = phone
  await page.getByText('电脑名单更新于').waitFor()
  // Received and saved are separate steps: with null a record stays received until commitAfter(0)
  // below.
  computer.control.commitAfter(null)
  computer.control.goSilent(true)
  await page.evaluate(async () => {
    const note = { version: 1, kind: 'summary', classId: '', date: '2026-09-07', text: '跑道湿滑' }
    for (const cls of ['五年级3班', '七年级2班'])
      await MHUB.submit('class_note', { ...note, className: cls }, { cls })
  })
  const waiting = (count: number) => page.locator('.my-stats').getByText(`${count}待传记录`).waitFor()
  await waiting(2)
  const send = page.getByRole('button', { name: '立即补传' })
  await send.tap()
  await page.getByText('本次未能连上电脑').waitFor()

  computer.control.goSilent(false)
  await send.tap()
  await waiting(0)
  // Two notes and no more: the attempt that failed must not have led to a double.
  expect(computer.received()).toHaveLength(2)
  await page.locator('.m-tabs [data-tab="records"]').tap()
  const records = page.locator('#records-list')
  // Waiting for the second match means that both records have reached this state.
  await records.getByText('电脑已收到，等待保存').nth(1).waitFor()
  computer.control.commitAfter(0)
  await records.getByText('已存到电脑').nth(1).waitFor()
})
