/*
 * Covers what exam pages still accept from earlier versions: the key of an open timing, and a
 * stored round with its sent marks.
 */
import { expect, test } from 'vitest'
import type { OpenTiming } from '../../timing/stopwatch/record.ts'
import { readStoredRound } from './stored-round.ts'
import { type Timed, timingKey } from './timing-key.ts'

/**
 * The second row appends 2 to this, so its `cid` reads `c12` and the page no longer matches.
 */
const HERE = 'https://localhost/pe/m/entrance.html?c=A&cid=c1'

test.each([
  ['started here', { origin: HERE }, 'entrance-run:run'],
  ['started for another class', { origin: `${HERE}2` }, 'entrance-run:["c1","A","","run"]'],
  ['that names what it is for', { origin: HERE, businessContext: 'x' }, 'entrance-run:["c1","A","","run"]'],
])('the key beside a timing of an earlier version %s', (_, timing, key) => {
  const roster = { className: 'A', classId: 'c1', key: 'A', students: [], unassigned: 0 }
  const timed: Timed = { domain: 'entrance', roster, task: undefined, pid: 'run' }
  expect(timingKey(timed, { key: 'entrance-run:run', ...timing } as OpenTiming, new URL(HERE))).toBe(key)
})

test('a stored round comes back without the laps that were sent, and not at all when its lists disagree', () => {
  // `__sent` marks index 0 alone, so 8.1 goes and 8.5 stays with `b`; two laps against one key
  // give none.
  const stored = { pid: 'run', laps: [8.1, 8.5], keys: ['a', 'b'] }
  expect(readStoredRound({ ...stored, __sent: [true] }).laps).toEqual([{ seconds: 8.5, key: 'b' }])
  expect(readStoredRound({ ...stored, keys: ['a'] }).laps).toEqual([])
})
