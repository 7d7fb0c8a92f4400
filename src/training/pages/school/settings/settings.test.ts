import { expect, test } from 'vitest'
import { DEFAULT_SCHEDULE } from '../../../catalogue/attendance-schedule.ts'
import { thresholdsOf } from './lines.ts'
import { checkedSchedule, toggleDay } from './schedule.ts'

test('a day gets its earlier time back, and a new one the usual time of its half day', () => {
  expect(toggleDay(toggleDay(DEFAULT_SCHEDULE, 'morning', 1), 'morning', 1)).toEqual(DEFAULT_SCHEDULE)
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

test('one line stands for both, none removes the item, and a bad one stops all', () => {
  const draft = { '100m': { excellent: '', pass: ' 15 ' }, '200m': { excellent: ' ', pass: '' } }
  expect(thresholdsOf(draft)).toEqual({ '100m': { excellent: 15, pass: 15 } })
  for (const pass of ['-1', '快'])
    expect(() => thresholdsOf({ ...draft, x: { excellent: '1', pass } })).toThrow('非负数')
})
