/*
 * Checks which clicks `clicked` reports after a finger has lifted, with a hand-set clock.
 */
import { expect, test } from 'vitest'
import { createTapReader } from './tap-instant.ts'

test.each([
  ['one that follows a touch is none of its own', { detail: 1, timeStamp: 5000 }, 5010, undefined],
  ['not even on a page that hears of it late', { detail: 1, timeStamp: 5000 }, 6500, undefined],
  ['a key presses', { detail: 0, timeStamp: 5200 }, 5210, 5200],
  ['a screen reader presses long after', { detail: 1, timeStamp: 9000 }, 9010, 9000],
])('of the clicks, %s', (_, click, heardAt, pressedAt) => {
  let now = 5005
  const taps = createTapReader({ monotonic: () => now, now: () => now })
  // Notes the lift at 5005, the clock's reading. A click stamped 5000 follows it even when heard
  // at 6500; 9000 is 3995 ms later.
  taps.lifted({ timeStamp: 5000 })
  now = heardAt
  expect(taps.clicked(click)?.m).toBe(pressedAt)
})
