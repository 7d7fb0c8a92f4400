/*
 * Checks that the clock cuts off what is below a hundredth, while a lap is rounded.
 */
import { expect, test } from 'vitest'
import { clockText, lapText } from './clock-text.ts'

test.each([
  [0, '00:00.00'],
  [59_999, '00:59.99'],
  [60_000, '01:00.00'],
  [65_432.9, '01:05.43'],
  [6_000_000, '100:00.00'],
])('%d ms show as %s', (ms, text) => {
  expect(clockText(ms)).toBe(text)
})

test('a lap shows the hundredths that result lists round it to', () => {
  // 134.6 becomes 135 ms, then 13.5 and so 14 hundredths; `clockText` alone would show 13.
  expect(lapText(134.6)).toBe('00:00.14')
})
