/*
 * Checks the pure functions on a heat's finishes: each returns a new round, or nothing when the
 * change is not allowed.
 */
import { expect, test } from 'vitest'
import {
  lapSeconds,
  type Round,
  withMissedLap,
  withoutRunner,
  withRunner,
  withRunnersSwapped,
} from './round.ts'

/**
 * Two laps are taken and the last one is free. All cases share this round, so they also rely on no
 * function changing it in place.
 */
const round: Round = [
  { seconds: 7.9, key: 'a' },
  { seconds: 8.2, key: 'b' },
  { seconds: 9, key: '' },
]

test.each<[string, Round | undefined, string | undefined]>([
  ['a free lap gets its runner', withRunner(round, 2, 'c'), '7.9a 8.2b 9c'],
  ['a lap that is taken gets no other', withRunner(round, 1, 'c'), undefined],
  ['a runner gets no second lap', withRunner(round, 2, 'a'), undefined],
  ['a lap is given back', withoutRunner(round, 0), '7.9 8.2b 9'],
  ['runners change places, times do not', withRunnersSwapped(round, 1), '7.9a 8.2 9b'],
  ['the last runner has nobody behind him', withRunnersSwapped(round, 2), undefined],
  ['a missed lap goes after one that is as fast', withMissedLap(round, 8.2), '7.9a 8.2b 8.2 9'],
  ['a missed winner goes first', withMissedLap(round, 7), '7 7.9a 8.2b 9'],
])('%s', (_, next, expected) => {
  // For a refused change the whole chain yields undefined, which is what those cases expect.
  expect(next?.map(({ seconds, key }) => seconds + key).join(' ')).toBe(expected)
})

test('halves of a hundredth are rounded up', () => {
  // 834 ms make 83.4 hundredths and so 0.83; 835 ms make 83.5 and so 0.84.
  expect([834, 835, 60_000].map(lapSeconds)).toEqual([0.83, 0.84, 60])
})
