/*
 * Pins down two rules of the figures: who is left out of the improvement chart, and which way
 * counts as better for a star. Rows and athletes are built by hand, and the order of the output is
 * checked too.
 */
import { expect, test } from 'vitest'
import { athleteOf } from '../../../store/athletes.ts'
import { improvementBars, improvementNote, progressStars } from './figures.ts'

test('the chart leaves out who stood still, and counts the items of unknown direction', () => {
  const row = { athleteId: 'a', event: '100m', count: 2, best: 14, first: 15, last: 14 }
  const rows = [
    { ...row, name: '慢', improvementPct: -2 },
    { ...row, name: '平', improvementPct: 0 },
    { ...row, name: '疑', improvementPct: 9, directionKnown: false },
    { ...row, name: '快', improvementPct: 6.7 },
  ]
  // Of -2, 0, 9 and 6.7, the zero and the 9 of unknown direction drop out, leaving 6.7 before -2.
  expect(improvementBars(rows).map(({ label }) => label)).toEqual(['快·100米', '慢·100米'])
  expect(improvementNote(rows)).toContain('另有 1 项')
})

test('a star has got better in the direction of the main event', () => {
  const athlete = (id: string, event: string, initialScore: number, pb: number) =>
    athleteOf({ id, name: id, event, initialScore, pb, status: 'active' })
  const team = [
    athlete('slower', 'sprint', 14, 15),
    athlete('further', 'jump', 4, 4.3),
    athlete('faster', 'sprint', 15, 14),
  ]
  // Sprint from 14 to 15 is a loss and drops out, while 15 to 14 gains 1. Plain subtraction of 4
  // from 4.3 gives 0.2999999999999998, so the exact 0.3 also requires a rounded gain.
  expect(progressStars(team).map(({ athlete, gain }) => [athlete.id, gain])).toEqual([
    ['faster', 1],
    ['further', 0.3],
  ])
})
