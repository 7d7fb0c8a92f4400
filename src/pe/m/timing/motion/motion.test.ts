/*
 * Checks the calculations behind the scenes without drawing anything: poses, hand angles, stage
 * counts, group positions and zone colours. Inputs out of range sit beside ordinary ones, because
 * the functions are expected to answer them without throwing.
 */
import { expect, test } from 'vitest'
import { drillPose } from './drill-pose.ts'
import { groupPlaces } from './scenes/groups.ts'
import { zoneColour } from './scenes/shot-zones.ts'
import { handTurns, shownAtFirst, stagesOf } from './shown.ts'

/**
 * Compares to two decimals, the default of `closeTo`, since sines and roots are rarely exact.
 */
const near = (values: number[]) => values.map((value) => expect.closeTo(value))

test.each([
  ['side-step', 0.25, [-0.16, 0, 0.085], [0.64, 0, 0.085]],
  ['side-step', 0.375, [0.08, 0, 0.15], [0.64, 0, 0.085]],
  ['side-step', 7, [-0.16, 0, 0.085], [0.16, 0, 0.085]],
  ['march', 0.25, [-0.16, -0.13, 0.305], [0.16, 0, 0.085]],
  ['unknown', 0.75, [-0.16, 0, 0.085], [0.16, -0.13, 0.305]],
  ['march', Number.NaN, [-0.16, 0, 0.085], [0.16, 0, 0.085]],
])('%s at %d places the feet, with whole bones and the knee forward', (action, phase, left, right) => {
  const { joints, bones } = drillPose(action, phase)
  expect([joints['left-foot'], joints['right-foot']]).toEqual([near(left), near(right)])
  const lengths = Object.entries(bones)
    .filter(([name]) => /thigh|shin/.test(name))
    .map(([, [from, to]]) => Math.hypot(from[0] - to[0], from[1] - to[1], from[2] - to[2]))
  expect(lengths).toEqual(near([0.46, 0.46, 0.46, 0.46]))
  // The figure faces −Y, so a knee that points forward has a negative y.
  expect(joints['left-knee']?.[1]).toBeLessThan(-0.1)
})

// A full turn is 60 seconds and whole turns drop out: 75 s gives 0.25. The running hand adds the
// 500 ms since its update, 14.5 s + 0.5 s; the calm one shows 15 whole seconds. With progress, the
// turns are 1 − 0.4.
test.each([
  ['stands while paused', { elapsedMs: 75_000 }, false, 0.25],
  ['goes on between two updates', { elapsedMs: 14_500, running: true }, false, 0.25],
  ['jumps by seconds under reduced motion', { elapsedMs: 15_900, running: true }, true, 0.25],
  ['stands at the start of the arc', { elapsedMs: 15_000, progress: 0.4 }, false, 0.6],
])('the hand %s', (_what, handed, calm, turns) => {
  expect(handTurns({ ...shownAtFirst({}), since: 1000, ...handed }, 1500, calm)).toBeCloseTo(turns, 5)
})

// The index is capped at the total and the total at 60; a fraction counts as 0 in either.
test.each([
  [5, 3, { index: 3, total: 3 }],
  [2, 61, { index: 2, total: 60 }],
  [1.5, 4, { index: 0, total: 4 }],
  [1, 2.5, { index: 0, total: 0 }],
])('stage %d of %d', (index, total, stages) => {
  expect(stagesOf(index, total)).toEqual(stages)
})

test('groups stand around the middle; too large, too many or none cannot be drawn', () => {
  expect(groupPlaces([2, 1, 1])).toEqual([
    { x: -1.05, y: 0.625, members: near([-1.31, -0.79]) },
    { x: 1.05, y: 0.625, members: [1.05] },
    { x: -1.05, y: -0.625, members: [-1.05] },
  ])
  expect(groupPlaces(Array(30).fill(6))).toHaveLength(30)
  for (const counts of [[], [7], [2, 0], [1.5], Array(31).fill(6)])
    expect(groupPlaces(counts)).toBeUndefined()
})

test.each([
  [10, 20, '#4a851d'],
  [7, 20, '#d97706'],
  [6, 20, '#dc4545'],
  [21, 20, '#cbd5e1'],
  [0, 0, '#cbd5e1'],
])('a zone with %d of %d shots made', (made, att, colour) => {
  expect(zoneColour({ zone: 1, att, made })).toBe(colour)
})
