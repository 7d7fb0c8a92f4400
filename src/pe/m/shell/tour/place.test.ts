/*
 * Checks the tour's geometry on a view of 360 by 640, with numbers alone.
 */
import { expect, test } from 'vitest'
import { holeAround, placeCard, scrollNeeded } from './place.ts'

const view = { width: 360, height: 640 }
const card = { width: 336, height: 180 }

// The lowest top for the card is 640 − 86 − 180 = 374. The first hole ends at 168, plus a gap of
// 10 gives 178; the second starts at 392, so above it is 392 − 10 − 180 = 202.
test.each([
  ['below it', { top: 100, height: 60 }, 178],
  ['above it where the tab bar would be covered', { top: 400, height: 60 }, 202],
  ['over its lower end where there is no room at all', { top: 60, height: 480 }, 374],
])('the card stands %s', (_, { top, height }, expected) => {
  const hole = holeAround({ left: 16, top, width: 328, height }, view)
  expect(hole && placeCard(hole, card, view)).toEqual({ left: 12, top: expected })
})

// A target that fits is centred: 540 − (640 − 100) / 2 = 270. A taller one gets its top 12 below
// the edge: 300 − 12 = 288.
test.each([
  ['in sight', { top: 8, height: 500 }, 0],
  ['behind the tab bar', { top: 540, height: 100 }, 270],
  ['taller than the screen', { top: 300, height: 900 }, 288],
])('a target %s', (_, { top, height }, distance) => {
  expect(scrollNeeded({ left: 0, width: 100, top, height }, view)).toBe(distance)
})

test('a target that was scrolled away leaves no hole', () => {
  expect(holeAround({ left: 16, top: -200, width: 328, height: 100 }, view)).toBeUndefined()
})
