/*
 * Checks the points, level and percentages of `coachFigures`, and the start and end instants of
 * `exportRange`, on fixed inputs.
 */
import { expect, test } from 'vitest'
import { athleteOf } from '../../../store/athletes.ts'
import { coachFigures } from './figures.ts'
import { exportRange } from './sheet-exports.ts'

test('only a best that beats the first score counts as improved', () => {
  // Less is better in a sprint, so 13, 13 and 13.9 beat 14. That is 3 of 8, or 37.5, rounded to
  // 38; the missing bests and the 0 do not count.
  const sprinters = [13, 13, 13.9, 14, 15, null, null, 0].map((pb) =>
    athleteOf({ id: 'x', name: '甲', event: 'sprint', initialScore: 14, status: 'active', pb }),
  )
  expect(coachFigures(sprinters)).toMatchObject({ level: 2, energy: 67, improvementRate: 38, classes: 1 })
  expect(coachFigures([])).toMatchObject({ level: 1, energy: 0, activeRate: 0 })
})

test.each([
  ['month', '2025-12-01', '2026-01-01'],
  ['year', '2024-01-01', '2025-01-01'],
] as const)('a whole %s of the schools’ calendar', (mode, ...days) => {
  const [start, end] = days.map((day) => Date.parse(`${day}T00:00+08:00`))
  expect(exportRange({ mode, month: '2025-12', year: '2024' })).toEqual({ start, end })
})
