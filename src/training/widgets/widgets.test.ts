/*
 * Checks the chart geometry at its edge values and the choice of field tools, as plain functions
 * with nothing rendered.
 */
import { expect, test } from 'vitest'
import { barLengths, ring, stacks, trend } from './charts/geometry.ts'
import { fieldToolsFor } from './field-tools.ts'

test('charts stay within their room for negative, equal, empty and excessive values', () => {
  // The largest magnitude, 10, sets the full length, so 5 gives 50 and -10 gives 100. Zero still
  // gets 2, and a percent of 130 is held to 100.
  expect(barLengths([{ value: 5 }, { value: -10 }, { value: 0 }, { value: 1, percent: 130 }])).toEqual([
    50, 100, 2, 100,
  ])
  expect(trend([3, 3]).map(({ height }) => height)).toEqual([70, 70])
  // Above 100 the ring counts as full, with no offset; below 0 it equals a ring at 0, whose offset
  // is the whole dash.
  expect([ring(130, 11).offset, ring(-5, 11).offset]).toEqual(['0.00', ring(0, 11).dash])
  const empty = stacks(Array.from({ length: 25 }, () => [0, 0]))
  expect(empty[0]).toMatchObject({ height: 3, parts: [] })
  expect(empty.filter(({ labelled }) => labelled)).toHaveLength(9)
})

test.each([
  ['basketball', 'bb_free_throw', 'count', ['shotchart', 'counter']],
  ['football', 'fb_dribble_shoot', 'time', ['stopwatch']],
  ['three_jump', 'rope', 'count', ['counter', 'interval']],
  ['track', 'long_jump', 'dist', []],
])('tools for %s, %s', (sport, event, inputType, tools) => {
  expect(fieldToolsFor({ sport, event, inputType }).map(({ id }) => id)).toEqual(tools)
})
