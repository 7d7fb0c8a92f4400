/*
 * Pins the gain's sign for both directions, its rounding to two decimals and null for a
 * non-result.
 */
import { expect, test } from 'vitest'
import { trainingGain } from './gain.ts'

test.each([
  [10.5, 10.2, false, 0.3],
  [10.2, 10.5, undefined, -0.3],
  [3.2, 3.5, true, 0.3],
  [0, 3.5, true, null],
  ['3.2', 3.5, true, null],
])('from %s to %s, higher better %s: %s', (first, last, higherBetter, gain) => {
  expect(trainingGain(first, last, higherBetter)).toBe(gain)
})
