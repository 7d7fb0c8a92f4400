import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { type Fingers, fingersOn, middleOf, type Point } from '../support/fingers.ts'
import { FIFTH, PATIENT, start, submissions } from '../support/fitness.ts'
import { openPairedPhone } from '../support/pairing.ts'

/** As on an iPhone, whose browser lets the page go when something comes above what is on the screen. */
const letGo = (page: Page) => page.addStyleTag({ content: 'html { overflow-anchor: none }' })

async function tapAt(fingers: Fingers, where: Point): Promise<void> {
  await fingers.down(1, where)
  await fingers.up(1)
}

test('a record is refused in the middle of a heat: the lanes stay under the fingers', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  computer.control.commitAfter(null)
  await phone.open(FIFTH)
  await letGo(page)
  await page.getByText('更多设置').tap()
  for (const lane of [1, 2, 3, 4]) {
    await page.getByLabel(`第${lane}道学生`).selectOption(`stu-5030${lane}`)
  }
  await start(page)
  await page.locator('#lane-capture.on').waitFor()
  await page.waitForTimeout(300)
  const places: Point[] = []
  for (const lane of [1, 2, 3, 4]) places.push(await middleOf(page, `[data-lane="${lane}"]`))
  const fingers = await fingersOn(page)
  const waiting = () => submissions(computer, 'hub_received').length

  for (const place of places.slice(0, 2)) await tapAt(fingers, place)
  await expect.poll(waiting, PATIENT).toBe(2)
  await computer.control.refuse(computer.received()[0]?.qid ?? '')
  await page.locator('#m-queuebar').waitFor(PATIENT)
  for (const place of places.slice(2)) await tapAt(fingers, place)
  await expect.poll(waiting, PATIENT).toBe(3)
})

test('to-dos are ticked while others are booked: the list stays under the finger', async () => {
  const phone = await openPairedPhone({ as: 'app' })
  const { page, computer } = phone
  computer.control.commitAfter(null)
  await phone.open('todo.html#list')
  await letGo(page)
  const ticks = page.getByRole('region', { name: '电脑端待办' }).locator('.m-lanes button')
  await ticks.last().scrollIntoViewIfNeeded()
  const place = await ticks.last().boundingBox()
  const states = () => ticks.allTextContents()
  await ticks.first().tap()
  await expect.poll(states).toEqual(['待电脑确认', '标记完成', '标记完成'])
  await page.getByText('待老师处理 0 条 · 后台待传或待入账 1 条').waitFor()
  expect(await ticks.last().boundingBox()).toEqual(place)
  computer.control.commitAfter(0)
  await expect.poll(states, PATIENT).toEqual(['已完成', '标记完成', '标记完成'])
  expect(await ticks.last().boundingBox()).toEqual(place)
})
