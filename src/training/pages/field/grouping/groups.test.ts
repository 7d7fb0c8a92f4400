/*
 * Pins the sprint limit: 0.5 apart passes, 0.6 is flagged, and bests of 0 or null are left out.
 */
import { expect, test } from 'vitest'
import { spreadOf } from './groups.ts'

test.each([
  [[13.1, 13.7], 0.6, true],
  [[13.1, 13.6], 0.5, false],
  [[13.1, 0, null], 0, false],
])('sprinters with the bests %j lie %d apart', (bests, spread, flagged) => {
  const members = bests.map((pb) => ({ pb }))
  expect(spreadOf(members, 'sprint')).toEqual({ spread, flagged })
})
