/*
 * Runs the real engines over a small batch to check item figures under four schemes, and ranks and
 * advice for single students. The last student has no run and a jump of 150 out of 100, which
 * gives one missing and one invalid score.
 */
import { expect, test } from 'vitest'
import type { FeedFinalBatch } from '../../feed/feed.ts'
import { ENGINES } from '../engines.ts'
import { analyzeFinalBatch } from './analysis.ts'
import { finalPerson } from './person.ts'

const batch: FeedFinalBatch = {
  id: 'b',
  items: [
    { name: '跑', maxScore: 50, weight: 40 },
    { name: '跳', maxScore: 100, weight: 60 },
  ],
  students: [
    { 跑: 50, 跳: 100 },
    { 跑: 40, 跳: 90 },
    { 跑: 40, 跳: 90 },
    { 跑: 30, 跳: 60 },
    { 跳: 150 },
  ].map((scores, place) => ({ student_uid: `u${place}`, name: `生${place}`, raws: {}, scores })),
}

test.each([
  [null, 32],
  [{ mode: 'sum', maxTotal: null, bands: null }, 40],
  [{ mode: 'percent', maxTotal: 50, bands: null }, 16],
  [{ mode: 'average', maxTotal: 50, bands: null }, 20],
] as const)(
  'under %j the run gives the total %i points, and no score is above its maximum',
  (scheme, contribution) => {
    // The run averages 40 of 50, or 80%. That gives 32 of its weight of 40, 40 points as a plain
    // sum, 16 as 40% of a total of 50, and 20 as one of two equal halves of 50.
    expect(analyzeFinalBatch({ ...batch, scheme }, ENGINES)).toMatchObject({
      pending: 1,
      items: [
        { n: 4, missing: 1, scoreRate: 80, contribution },
        { n: 4, missing: 0, invalid: 1, scoreRate: 85 },
      ],
      note: expect.stringContaining('有 1 处历史分数超出'),
    })
  },
)

test('equal totals share a rank, and advice names only valid low scores', () => {
  const analysis = analyzeFinalBatch(batch, ENGINES)
  // The totals are 100, 86, 86 and 60, so the rank after the tie is 4. The last lookup uses a name
  // and finds nobody, since students are found by id.
  expect(['u0', 'u1', 'u2', 'u3', 'u4', '生0'].map((uid) => finalPerson(analysis, uid))).toMatchObject([
    { rank: 1, advice: [] },
    { rank: 2, advice: [expect.stringContaining('最弱项目「跑」得分率 80%')] },
    { rank: 2 },
    { rank: 4, percentile: 25, advice: [expect.stringContaining('「跑」、「跳」并列最低')] },
    { rank: null, advice: [expect.stringContaining('待补录'), expect.stringContaining('待核对')] },
    null,
  ])
})
