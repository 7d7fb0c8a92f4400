/*
 * Holds the UTC+8 day reckoning to the millisecond on both sides of midnight and noon, then checks
 * one day's bounds and the forms that are refused.
 */
import { expect, test } from 'vitest'
import { cloudDay, dayBoundsOf, halfDayAt } from './cloud-days.ts'

// Eight hours on, 15:59:59.999Z is 23:59:59.999 of the same date; one millisecond later the date
// turns.
test.each([
  ['2026-09-16T15:59:59.999Z', '2026-09-16', 'afternoon'],
  ['2026-09-16T16:00:00.000Z', '2026-09-17', 'morning'],
  ['2026-09-17T03:59:59.999Z', '2026-09-17', 'morning'],
  ['2026-09-17T04:00:00.000Z', '2026-09-17', 'afternoon'],
])('%s is %s, %s', (instant, day, half) => {
  expect([cloudDay(Date.parse(instant)), halfDayAt(Date.parse(instant))]).toEqual([day, half])
})

test('a day begins at 16:00 UTC of the day before, and must be written in full', () => {
  expect(dayBoundsOf('2026-09-17')).toEqual({
    start: Date.parse('2026-09-16T16:00:00Z'),
    end: Date.parse('2026-09-17T16:00:00Z'),
  })
  expect(['2026-9-17', ' 2026-09-17', undefined].map(dayBoundsOf)).toEqual([null, null, null])
})
