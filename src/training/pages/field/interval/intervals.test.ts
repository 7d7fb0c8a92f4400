/*
 * Checks where intervalView changes phase, and which typed work times presetOf refuses.
 */
import { expect, test } from 'vitest'
import { intervalView, presetOf } from './intervals.ts'

// Two rounds of 30 s with 15 s of rest end at 2 × 45 − 15 = 75 s, as the last rest is left out.
test.each([
  [2, 15, 29.9, { phase: 'work', round: 1, remainingMs: 100 }],
  [2, 15, 30, { phase: 'rest', round: 1, remainingMs: 15_000 }],
  [2, 15, 75, { phase: 'done', round: 2, remainingMs: 0 }],
  [1, 15, 30, { phase: 'done', round: 1, remainingMs: 0 }],
  [3, 0, 30, { phase: 'work', round: 2, remainingMs: 30_000 }],
])('%d rounds of 30 s with %d s of rest, after %d s', (rounds, rest, seconds, view) => {
  expect(intervalView({ durationMs: 30_000, rounds, restMs: rest * 1000 }, seconds * 1000)).toEqual(view)
})

test.each(['1.5', '0', '', '3601'])('work of "%s" seconds is no preset', (work) => {
  expect(presetOf({ work, rounds: '8', rest: '15' })).toBeNull()
})
