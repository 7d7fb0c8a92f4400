/*
 * Checks the settings page at two levels: the pure helpers for the timetable and the pass lines,
 * and a whole session against a fake cloud. The helper tests hand over plain values and compare
 * the result or the error text. The session test presses save three times and reads back what the
 * cloud heard, so its steps depend on one another.
 */
import { expect, test } from 'vitest'
import { DEFAULT_SCHEDULE } from '../../../catalogue/attendance-schedule.ts'
import { createOverlays } from '../../../runtime/overlays/overlays.ts'
import { trainingPhone } from '../../../testing/test-training.ts'
import { thresholdsOf } from './lines.ts'
import { checkedSchedule, toggleDay } from './schedule.ts'
import { createSettingsSession } from './session.ts'

test('a day gets its earlier time back, and a new one the usual time of its half day', () => {
  // Switching a day off and on again must give back an equal schedule, so its earlier cutoff has
  // to survive the round trip.
  expect(toggleDay(toggleDay(DEFAULT_SCHEDULE, 'morning', 1), 'morning', 1)).toEqual(DEFAULT_SCHEDULE)
  // Day 3 lands between 2 and 4, so the days stay sorted, and it takes 15:30 because no earlier
  // time exists for it.
  expect(toggleDay(DEFAULT_SCHEDULE, 'afternoon', 3).afternoon).toMatchObject({
    days: [2, 3, 4],
    cutoffs: { 3: '15:30' },
  })
})

test('a training day without a time stops the save', () => {
  expect(() => checkedSchedule({ ...DEFAULT_SCHEDULE, afternoon: { days: [7], cutoffs: {} } })).toThrow(
    '下午周日',
  )
})

test('the button at the foot saves typed lines as well, and says when they are refused', async () => {
  const { phone, cloud, launch } = trainingPhone()
  cloud.routes['POST /settings'] = () => ({})
  const training = await launch()
  const overlays = createOverlays(training.env.clock)
  const settings = createSettingsSession({ ...training, overlays }, () => true)
  // Keeps the body's key of each settings request in the order heard, so the last assertion checks
  // order as well as number.
  const saved = () => cloud.heard.flatMap(({ name, body }) => (name === 'POST /settings' ? body['key'] : []))
  const type = (pass: string) => settings.lines.edit(() => ({ '100m': { excellent: '', pass } }))

  await phone.clock.until(settings.saveAll())
  type('快')
  await phone.clock.until(settings.saveAll())
  expect(overlays.shown.toast.value?.text).toContain('非负数')
  type('15')
  await phone.clock.until(settings.saveAll())
  expect(overlays.shown.toast.value?.text).toBe('已保存训练时间表和达标线')
  // Three presses send the schedule three times. The second press has 快 as a line, which is
  // refused without holding back the schedule, so thresholds go out once, after the third.
  expect(saved()).toEqual(['trainingSchedule', 'trainingSchedule', 'trainingSchedule', 'scoreThresholds'])
})

test('one line stands for both, none removes the item, and a bad one stops all', () => {
  // The spaces around 15 are dropped and a field of spaces counts as empty, so 200m has no line at
  // all and disappears from the result.
  const draft = { '100m': { excellent: '', pass: ' 15 ' }, '200m': { excellent: ' ', pass: '' } }
  expect(thresholdsOf(draft)).toEqual({ '100m': { excellent: 15, pass: 15 } })
  for (const pass of ['-1', '快'])
    expect(() => thresholdsOf({ ...draft, x: { excellent: '1', pass } })).toThrow('非负数')
})
