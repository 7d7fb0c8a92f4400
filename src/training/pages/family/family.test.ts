/*
 * Tests the parent pages' reckoning and the rules for a parent's identity. Figures, calendar and
 * pet wall are checked as plain functions with written-out results. Asking for leave and linking a
 * parent run on a simulated phone, whose clock, replies and app state each test sets before the
 * call.
 */
import { expect, test } from 'vitest'
import { signedIn } from '../../../kit/env/test-env.ts'
import type { ChildGrowthReport } from '../../api/endpoints/child-report.ts'
import type { Router } from '../../runtime/router/router.ts'
import { trainingPhone } from '../../testing/test-training.ts'
import { adopt } from '../account/app-link/stored-identity.ts'
import { improvementShare, ownTeamFirst, recentTests, trendPicture } from './child/figures.ts'
import { petWallView } from './home/pet-wall.ts'
import { gridOf, monthAfter } from './leaves/calendar.ts'
import { askForLeave } from './leaves/session.ts'
import { linkParent } from './parent-scope.ts'

/**
 * Builds a report with only what recentTests reads; the zeros are fillers. A sprint is used
 * because lower is better there, and the scores are given oldest first.
 */
const sprinter = (scores: number[], topPercent: number | null): ChildGrowthReport => ({
  athlete: { name: '甲', event: 'sprint', petLevel: 1 },
  scoreStats: {
    points: scores.map((score, date) => ({ date, score })),
    count: scores.length,
    improvement: 0,
  },
  monthStats: { rate: 0, total: 0, on_time: 0, late: 0, absent: 0, leave: 0 },
  topPercent,
})

// The last score is the newest. 12.8 is the lowest and so the best, while 13.2 is not and gets no
// tag. The third case shows that a rank of 0 still counts and that four scores are cut to three.
test.each([
  [[13.2, 12.8], null, ['最佳', '平均']],
  [[12.8, 13.2], null, [undefined, '平均']],
  [[13, 13, 12.8, 13.2], 0, ['前 0%', '平均', '平均']],
])('the times %j with the rank %j are tagged %j', (scores, topPercent, tags) => {
  expect(recentTests(sprinter(scores, topPercent)).map(({ tag }) => tag)).toEqual(tags)
})

// The first case is 100 × -0.4 / 8 = -5. The others hit the two guards: a first score of zero, and
// a single test.
test.each([
  [8, 2, -5],
  [0, 2, 0],
  [8, 1, 0],
])('a loss of 0.4 from %d in %d tests is %d percent', (first, count, share) => {
  expect(improvementShare({ points: [], first, count, improvement: -0.4 })).toBe(share)
})

test('the trend has the best score at the top, and needs two', () => {
  // Decodes the picture and takes the path of the line. Excluding Z skips the filled area, whose
  // path comes first but is closed with a Z.
  const line = (scores: number[], higherBetter: boolean) =>
    /d="(M[^"Z]+)"/.exec(atob(trendPicture(scores, higherBetter)?.split(',')[1] ?? ''))?.[1]
  expect(line([13.2, 12.8], false)).toBe('M8.0,92.0 L292.0,8.0')
  // Equal scores have no spread, so both sit at the bottom instead of giving NaN.
  expect(line([4, 4], true)).toBe('M8.0,92.0 L292.0,92.0')
  expect(line([4], true)).toBeUndefined()
})

test.each([
  ['A', '红队 vs 蓝队', '30:10'],
  ['B', '蓝队 vs 红队', '10:30'],
] as const)('a match of side %s reads %s, %s', (mySide, teams, score) => {
  const match = { id: 'm', result: 'W', date: '', myPoints: 0, teamAName: '红队', teamBName: '蓝队' }
  expect(ownTeamFirst({ ...match, mySide, scoreA: 30, scoreB: 10 })).toEqual({ teams, score })
})

test.each([
  [undefined, '2026-09-08'],
  ['2026-09-07', '2026-09-08'],
  ['2026-09-09', '2026-09-09'],
])('leave asked for on a form from yesterday, with %s picked, is for %s', async (pickedDay, day) => {
  // The training is opened on the evening of the 7th and the clock then moves twelve hours, to the
  // morning of the 8th. No picked day, or one that has passed meanwhile, becomes the 8th; a later
  // day is kept.
  const { phone, cloud, open } = trainingPhone({ now: '2026-09-07T20:00:00+08:00' })
  const training = open()
  cloud.routes['POST /parent/leaves'] = () => ({})
  training.identity.tokenStorage.setStorageSync('parentToken', 'own')
  await phone.clock.advance(12 * 3_600_000)
  await askForLeave(training, 'own', { athleteId: 'x', pickedDay, session: 'full', reason: '' })
  // Checks the day in the last request that the cloud received, not a value returned by the call.
  expect(cloud.heard.at(-1)?.body['date']).toBe(day)
})

const COACH = signedIn('a1', 's1')
const NOBODY: typeof COACH = { ...COACH, phase: 'signedOut', account: null }

// Each case gives the app's account when the parent's identity was adopted, the account when it is
// linked, and whether the parent's token survives. It is kept when the account is unchanged or the
// app gives no answer, and dropped when the account differs, nobody being an account of its own
// here.
test.each([
  ['the same coach', COACH, COACH, true],
  ['nobody, as before', NOBODY, NOBODY, true],
  ['nothing, as it hangs', COACH, undefined, true],
  ['another coach', COACH, signedIn('a2', 's1', 2), false],
  ['nobody any more', COACH, NOBODY, false],
  ['somebody at last', NOBODY, COACH, false],
])('a parent who came by a code, in an app that names %s', async (_, then, now, holds) => {
  const { phone, app, open } = trainingPhone()
  const training = open()
  const parent = { role: 'parent', sessionToken: 'own', schoolId: 's1', parent: { id: 'p1' } } as const
  // Has to be set before adopt, so that the account of that moment is the one later compared.
  app.snapshot = then
  await adopt(training, parent, () => true)
  await phone.clock.settle()
  if (now) app.snapshot = now
  else app.methods['status'] = () => undefined
  // Stands in for the router with just a page stack, hence the cast.
  const router = { pages: { peek: () => ({ stack: ['home', 'leaves'] }) } } as unknown as Router
  await phone.clock.until(linkParent({ ...training, router }))
  expect(training.identity.tokenStorage.getStorageSync('parentToken') === 'own').toBe(holds)
})

// Two months after December 2027 is February 2028. Its first day is a Tuesday, so two blanks stand
// for Sunday and Monday, and the leap year ends it on the 29th.
test('the calendar begins its weeks on Sunday and crosses the year', () => {
  const grid = gridOf(monthAfter({ year: 2027, month: 12 }, 2))
  expect([...grid.slice(0, 3), grid.at(-1)]).toEqual([undefined, undefined, '2028-02-01', '2028-02-29'])
})

// The second pet's name is not that of its kind, so it is left out of the list, while the summary
// still gives the snapshot's own count and levels. The fill is capped, 130 becoming 100.
test('a wall shows only pets under their own kind’s name', () => {
  const pets = [
    { kind: 12, name: '青岚龙', lv: 3 },
    { kind: 12, name: '王浩宇', lv: 9 },
  ]
  const snapshot = {
    pets,
    petCount: 2,
    avgLv: 6,
    maxLv: 9,
    tank: { pct: 130 },
    syncedAt: '2026-03-05T14:23:11Z',
  }
  expect(petWallView({ className: '一班', snapshot })).toEqual({
    title: '一班宠物墙',
    pets: [{ name: '青岚龙', emoji: '🐲', level: 3 }],
    summary: '2 只宠物 · 平均 Lv6 · 最高 Lv9（只读 · 不显示个人积分）',
    tank: '班级能量罐还未点亮，继续加油攒经验',
    filled: 100,
    synced: '03-05 14:23 更新',
  })
  // A snapshot with nothing in it gives no wall at all, rather than an empty one.
  expect(petWallView({ className: '二班', snapshot: {} })).toBeUndefined()
})
