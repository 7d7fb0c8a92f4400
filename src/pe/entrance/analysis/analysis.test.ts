/*
 * Pins the figures of the entrance exam analysis: next steps on a score ladder, bands of totals,
 * the six-step display scale, project statistics and the comparison of two batches. Built-in
 * projects serve where the real ladders matter, and small made-up ones where a single property
 * does. Many expectations name just the fields that a case is about.
 */
import { expect, test } from 'vitest'
import { aProject, builtInProject } from '../testing/standards.ts'
import { band6OfPct, totalBands } from './bands.ts'
import { batchCompare } from './compare.ts'
import { itemGap } from './item-gap.ts'
import { analyzeItems } from './item-stats.ts'

// A time of 3:55 is 235 seconds, so the bound at 230 is 5 away. The last two rows have no place on
// a ladder and expect null.
test.each([
  ['tz_m_1000m', '3:55', { text: '再快 5秒 → 9分', need: 5, threshold: 230, nextScore: 9 }],
  ['tz_m_long_jump', 2.42, { text: '再多 0.08米 → 10分', direction: 'higher_is_better' }],
  ['nt_endurance_m_1000', 300, { text: '再快 5秒 → -1.5分' }],
  ['tz_m_1000m', 205, { text: '已满分', nextScore: null, need: 0 }],
  ['tz_m_1000m', '缺考', null],
  ['qz_health', 3, null],
])('the next step in %s from %s', (id, raw, gap) => {
  // `gap &&` passes null through, so those rows demand exactly null, while the others compare the
  // listed fields.
  expect(itemGap(builtInProject(id), raw)).toEqual(gap && expect.objectContaining(gap))
})

test('rates of totals leave the missing ones out', () => {
  // Of 30, a 27 is exactly 90 % and an 18 exactly 60 %, so both bounds are inclusive. `dai` is 2:
  // the 12 and the missing total.
  expect(totalBands([27, null, 18, 12], 30)).toEqual({
    n: 3,
    you: 1,
    liang: 0,
    jige: 1,
    weak: 1,
    missing: 1,
    dai: 2,
    avg: 19,
    max: 27,
    min: 12,
    youRate: 33.3,
    youLiangRate: 33.3,
    passRate: 66.7,
  })
  expect(totalBands([null])).toMatchObject({ n: 0, avg: null, max: null, passRate: null })
})

// The pairs 45 and 44.9 fix the edge below which the footnote is dropped.
test.each([
  [90, 'you', ''],
  [80, 'liang', ''],
  [72, 'to_liang', '距良好差8分'],
  [60, 'jige', ''],
  [45, 'to_jige', '距及格线差15分；此段官方口径为不及格'],
  [44.9, 'bujige', ''],
  [null, 'unknown', ''],
])('%s percent is %s', (percent, key, foot) => {
  expect(band6OfPct(percent)).toMatchObject({ key, foot })
})

test('a project’s figures are about those who have a score in it', () => {
  // Two of the four projects yield no figures: `byHand` is scored by hand, and the one score in
  // `forGirls` belongs to a boy.
  const projects = [
    aProject('run', { unit: '秒' }),
    aProject('deduction', { max_score: 0 }),
    aProject('byHand', { manual_only: true }),
    aProject('forGirls', { gender: '女' }),
  ]
  const students = [
    { gender: '男', scores: { run: 10, deduction: 0, byHand: 9, forGirls: 5 }, raw: { run: '3:40' } },
    { gender: '男', scores: { run: 6, deduction: -1 }, raw: { run: 251 } },
    { gender: '女', scores: { run: null, deduction: 0 }, raw: { run: 999 } },
  ]
  // 3:40 counts as 220 seconds, which with 251 averages 235.5. The 999 is ignored because that
  // girl has no score in the run.
  expect(analyzeItems({ projects }, students)).toMatchObject([
    { n: 2, avgScore: 8, scoreRate: 80, fullRate: 50, lowN: 1, avgRaw: 235.5, maleAvg: 8, femaleAvg: null },
    { n: 3, max: 0, avgScore: -0.3, scoreRate: null, fullRate: 66.7, lowN: 1, avgRaw: null },
  ])
})

test('two batches are compared student by student, however the class is spelt', () => {
  const batch = (className: string, totals: Record<string, number | null>) =>
    Object.entries(totals).map(([name, total]) => ({ name, className, total }))
  const result = batchCompare(
    batch('初三1班', { 缺: null, 降: 20, 平: 20, 微降: 20, 升: 20, 转走: 20 }),
    batch('九年级(1)班', { 升: 26, 微降: 19.75, 平: 20.04, 降: 17, 缺: 20, 转来: 20 }),
  )
  // The deltas 6, 0, -0.2 and -3 average 0.7. 缺 is matched but has no delta, and the two who moved
  // have no partner.
  expect(result).toMatchObject({ matched: 5, up: 1, down: 2, flat: 1, avgDelta: 0.7, top: [{ name: '升' }] })
  expect(result.rows.map((row) => row.delta)).toEqual([6, 0, -0.2, -3, null])
  expect(result.bottom.map((row) => row.name)).toEqual(['微降', '降'])
})
