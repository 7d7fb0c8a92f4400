/*
 * Checks the swipe rules with plain numbers, without a page: when a movement counts, where it
 * leads and how far the panel gives way.
 */
import { expect, test } from 'vitest'
import { isFarEnough, kindOf, neighbourOf, shiftOf, sideOf } from './rules.ts'

test('a swipe must be level and go far enough', () => {
  const far = (dx: number, dy: number, width = 390) => isFarEnough({ dx, dy }, width)
  // At 390 pixels the threshold is 62.4, so 62 fails and 63 passes; 80 by 50 fails because 80 is
  // not more than 1.6 × 50. The narrow view's 51.2 is raised to 54, the wide one's 160 lowered to
  // 100.
  expect([far(62, 0), far(-63, 0), far(80, 50), far(54, 0, 320), far(99, 0, 1000)]).toEqual([
    false,
    true,
    false,
    true,
    false,
  ])
  expect([kindOf({ dx: 11, dy: 3 }), kindOf({ dx: 15, dy: 10 }), kindOf({ dx: -16, dy: 10 })]).toEqual([
    undefined,
    'scroll',
    'swipe',
  ])
})

test('it leads to the neighbour, and nowhere at the ends of the bar', () => {
  expect(neighbourOf('register', 50)).toBe('home')
  expect(neighbourOf('register', -50)).toBe('training')
  expect([neighbourOf('home', 50), neighbourOf('me', -50), neighbourOf('tools', 50)]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
  expect([shiftOf(-100, true), shiftOf(400, true), shiftOf(100, false)]).toEqual([-26, 48, 8])
  expect([sideOf('home', 'me'), sideOf('me', 'home'), sideOf('me', 'tools'), sideOf('tools', 'me')]).toEqual([
    1, -1, 1, -1,
  ])
})
