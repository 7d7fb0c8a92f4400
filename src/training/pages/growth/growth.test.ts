/*
 * Checks the figures behind the growth pages: the ranking of gains, the ring percentages and the
 * season's status line.
 */
import { expect, test } from 'vitest'
import type { Athlete } from '../../store/state.ts'
import { ringShares } from './overview/attendance-figures.ts'
import { seasonView } from './overview/season.ts'
import { gainText, rankingOf } from './report/figures.ts'

test('gains follow the event’s direction, and need two real scores', () => {
  // The sprint gains 0.5 / 12.5 = 4%, the first jump 0.2 / 4 = 5%, and the larger comes first. The
  // worse jump and the entries with a zero or null score are left out.
  const athletes = [
    ['sprint', 12.5, 12],
    ['jump', 4, 4.2],
    ['jump', 4, 3.9],
    ['sprint', 12.5, 0],
    ['sprint', 12.5, null],
    ['jump', 0, 4],
  ].map(([event, initialScore, pb]) => ({ event, initialScore, pb }) as Athlete)
  expect(rankingOf(athletes).map(({ gain }) => gainText(gain))).toEqual(['+5.00%', '+4.00%'])
})

// Progress is 3 of 10 athletes, hence 30, not 3 of the 4 comparable. With no totals given, the
// first ring has no figure.
test.each([
  [{ total: 10, active: 9, comparable: 4, improved: 3 }, [undefined, 30, 90]],
  [{ total: 10, active: 9, comparable: 0, improved: 0 }, [undefined, undefined, 90]],
  [{ total: 0, active: 0, comparable: 0, improved: 0 }, [undefined, undefined, undefined]],
])('the roster %j fills the rings to %j', (roster, percents) => {
  expect(ringShares({ roster }).map(({ percent }) => percent)).toEqual(percents)
})

// The match has ended, yet the status must show the outbox's error.
test('nothing is called in step while the outbox cannot be read', () => {
  const match = { id: 'm', date: '2026-03-05', status: 'ended', displayScoreA: 3 } as const
  expect(seasonView([match], { count: 0, error: '无法读取' })).toMatchObject({
    status: '无法读取',
    rows: [{ line: '比赛 · 2026-03-05 · 已结束' }],
  })
})
