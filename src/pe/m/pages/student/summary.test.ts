/*
 * Runs summaryOf on five summaries and compares the tile values and the right-hand texts of the
 * rows. In the third, 3 on time and 1 late out of 5 give 4/5; in the fourth, the last points entry
 * comes first.
 */
import { expect, test } from 'vitest'
import { summaryOf } from './summary.ts'

const fitness = { scheme: 'city', grade: '不及', score: 0 }

test.each([
  [undefined, ['—', '—', '—'], []],
  [{}, ['—', '0', '—'], []],
  [{ att: { ok: 3, late: 1, absent: 1 }, points: -2 }, ['4/5', '-2', '—'], ['请假 0 · 缺勤 1']],
  [{ recentPoints: [{ delta: -1 }, { delta: 2 }], fitness }, ['—', '0', '不及'], ['+2', '-1', '不及 · 0 分']],
  [{ fitness: { ...fitness, pendingReason: 'phys' } }, ['—', '0', '待核对'], ['待核对（体测项目异常）']],
])('the summary %j', (summary, values, results) => {
  const { tiles, sections } = summaryOf({ ok: true, studentSummary: { s: summary } }, 's')
  expect(tiles.map(({ value }) => value)).toEqual(values)
  expect(sections.flatMap(({ rows }) => rows.map(({ right }) => right))).toEqual(results)
})
