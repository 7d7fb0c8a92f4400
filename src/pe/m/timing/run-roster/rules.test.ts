/*
 * Checks the rules that need neither a page nor a panel: which time a tap concerns, how typed
 * digits find a student, the order of students and the score of a time.
 */
import { describe, expect, test } from 'vitest'
import { matchNumber, nextOpen, planTap, scoreTimingTable, sortStudents } from './rules.ts'

const laps = (...keys: string[]) => keys.map((key) => ({ key }))

test('a tap takes the next free time, and gives back the one that the student has', () => {
  expect(planTap([], 'a')).toEqual({ kind: 'empty', index: -1 })
  expect(planTap(laps('a', '', ''), 'b')).toEqual({ kind: 'assign', index: 1 })
  expect(planTap(laps('a', 'b'), 'c')).toEqual({ kind: 'full', index: -1 })
  expect(planTap(laps('a', 'b'), 'b')).toEqual({ kind: 'unassign', index: 1 })
  // An empty key never counts as a student's own time, so this tap is not taken for giving back
  // the free lap at 0.
  expect(planTap(laps('', 'b'), '')).toEqual({ kind: 'assign', index: 0 })
  expect(nextOpen([{ key: 'a' }, undefined])).toBe(1)
})

// Numbers are compared by as many last digits as were typed, and shorter ones are padded with
// zeros: `5` becomes `05`, while `315` is cut to `15`.
test.each([
  ['05', ['5', '15'], { no: '5' }],
  ['15', ['315', '16'], { no: '315' }],
  ['07', ['107', '207'], { many: 2 }],
  ['07', ['7', '17'], { no: '7' }],
  ['08', ['7', '17'], null],
  ['', ['7'], null],
])('%s among the numbers %j', (digits, numbers, found) => {
  expect(
    matchNumber(
      numbers.map((no) => ({ no })),
      digits,
    ),
  ).toEqual(found)
})

test('students stand by their numbers, and those without one at the end as they came', () => {
  const students = ['10', '', '9', 'A2', '012', '', '12'].map((number, at) => ({ number, at }))
  // Students without a number show their place in the input instead, here 1 and 5, which proves
  // that they keep their order. `012` and `12` are equal as numbers, so their text decides.
  expect(sortStudents(students).map(({ number, at }) => number || at)).toEqual([
    '9',
    '10',
    '012',
    '12',
    'A2',
    1,
    5,
  ])
})

describe('the score of a time', () => {
  const run = [
    [8.0, 100],
    [8.1, 95],
    [8.2, 90],
    [9.0, 60],
    [10.0, 10],
  ] as const

  // Between two rows the slower one counts: 8.05 earns the 95 of 8.1. Faster than the table earns
  // its best score, slower than the table earns 0.
  test.each([
    [7.5, 100],
    [8.0, 100],
    [8.05, 95],
    [9.5, 10],
    [10.0, 10],
    [10.5, 0],
    [Number.NaN, null],
  ])('%d s earns %s', (time, score) => {
    expect(scoreTimingTable(run, time)).toBe(score)
  })

  test('needs a table in which faster is better', () => {
    expect(scoreTimingTable([[8, 100]], 8)).toBeNull()
    expect(
      scoreTimingTable(
        [
          [100, 60],
          [180, 100],
        ],
        150,
      ),
    ).toBeNull()
    // The best score is taken from the whole table, so 7 s earns the 100 of the middle row and not
    // the 90 of the fastest.
    expect(
      scoreTimingTable(
        [
          [8, 90],
          [9, 100],
          [10, 10],
        ],
        7,
      ),
    ).toBe(100)
  })
})
