/*
 * Checks the published grading object on two small tables, one where less is better and one where
 * more is, and on the tables of the national standard. Judgements made from a table, a result and
 * a score then feed the gap wording, the class figures and the drawn HTML, so a change in judge
 * can show up in several tests.
 */
import { describe, expect, it } from 'vitest'
import { scoreByTable } from '../../../fitness/scoring/ladder-score.ts'
import { PE_LOOKUP } from '../../../fitness/tables/lookup-data.ts'
import { PE_LIVE_GRADE } from './live-grade.tsx'

const { FITNESS_LINES: lines, fitnessScore, judge, board, near, gapText, rawText } = PE_LIVE_GRADE
/**
 * Cells given as text still count; the row with an empty result and the bare word are dropped. The
 * smallest result has a higher score than the largest, which makes less better.
 */
const run = [[0, 100], [9.6, 100], [9.7, 95], ['9.8', '90'], [10.4, 80], [12, 60], ['', 5], 'note']
/**
 * Result 20 stands twice, and reaching it earns the better 62; 25 earns the same, since 40 is not
 * reached.
 */
const jumps = [
  [2, 10],
  [20, 60],
  [20, 62],
  [40, 80],
  [60, 100],
]

it.each([
  [run, 9.75, 90],
  [run, '9.0', 100],
  [run, 13, 0],
  [run, ' ', undefined],
  [
    [
      [9.6, 100],
      [9.7, 95],
    ],
    9,
    100,
  ],
  [jumps, 1, 0],
  [jumps, 25, 62],
  [jumps, 99, 100],
  [[[5, 50]], 6, 50],
  [[], 6, undefined],
])('scores by a table %#', (rows, raw, score) => {
  expect(fitnessScore(rows, raw)).toBe(score)
})

it('gives the score of the national standard for every one of its tables', () => {
  const grades = Object.values(PE_LOOKUP.tables).flatMap((sex) => Object.values(sex))
  const ladders = grades.flatMap((items) => Object.values(items))
  expect(ladders.length).toBeGreaterThan(100)
  for (const ladder of ladders) {
    // Just under, exactly on and far past each threshold. fitnessScore searches with the same
    // scoreByTable, so what is held here is that its reading of the rows changes no score.
    const results = ladder.flatMap(([threshold]) => [threshold - 0.5, threshold, threshold + 1000])
    const standard = results.map((raw) => scoreByTable(ladder, raw)?.score)
    expect(results.map((raw) => fitnessScore(ladder, raw))).toEqual(standard)
  }
})

describe('a judgement', () => {
  it('names the grade and what is missing to the next one', () => {
    // A score of 90 is already on the best line, so full marks come next. Both 0 and 9.6 earn 100;
    // 9.6 is the easier one, and passing 9.7 and 9.6 makes two steps.
    const excellent = judge({ rows: run, raw: 9.75, score: 90, lines })
    expect(excellent).toMatchObject({
      label: '优秀',
      full: false,
      next: { label: '满分', target: 9.6, steps: 2 },
    })
    expect(gapText(excellent?.next?.gap ?? 0, 's', true)).toBe('再快 0.15 秒')
    expect(judge({ rows: jumps, raw: 38, score: 62, lines })?.next).toEqual({
      label: '良好',
      tone: 'info',
      target: 40,
      gap: 2,
      steps: 1,
    })
    expect(judge({ rows: jumps, raw: 60, score: 100, lines })).toMatchObject({ full: true, next: undefined })
    // Without a result there is no distance to measure, so the grade stays but nothing is next.
    expect(judge({ rows: jumps, score: 62, lines })).toMatchObject({ label: '及格', next: undefined })
    expect(judge({ rows: jumps, raw: 38, score: '', lines })).toBeUndefined()
  })

  it('speaks of full marks where there are no grades', () => {
    // 62 is past 60 percent of 100, hence the tone. The next score, 80, is not the top one, so
    // steps is set to 2. Full marks need 60, which is 21 more than 39.
    const twoBelow = judge({ rows: jumps, raw: 39, score: 62, maxScore: 100 })
    expect(twoBelow).toMatchObject({ tone: 'info', next: { label: '80 分', steps: 2 }, toFull: { gap: 21 } })
    expect(judge({ rows: jumps, raw: 59, score: 80 })?.next).toMatchObject({
      label: '满分',
      steps: 1,
      gap: 1,
    })
    expect(judge({ score: 30, maxScore: 30 })).toMatchObject({ label: '满分', tone: 'good', full: true })
    expect(judge({ score: 17.7, maxScore: 30 })).toMatchObject({ label: '', tone: 'warn', next: undefined })
  })
})

it('counts the class, and finds who is nearly there', () => {
  const entries = [
    [39, 62],
    [30, 62],
    [41, 80],
    [1, 0],
    ['', ''],
  ].map(([raw, score], at) => {
    return { key: `${at}`, name: `${at}`, raw, score, judge: judge({ rows: jumps, raw, score, lines }) }
  })
  expect(board(entries, { lines, total: 45 })).toMatchObject({
    tested: 4,
    total: 45,
    counts: [{ count: 0 }, { count: 1 }, { count: 2 }, { count: 1 }],
    goodRate: 0.25,
    passRate: 0.75,
    avgScore: 51,
    best: 80,
    avgRaw: 27.75,
  })
  // Sorted by the share of the target still lacking: 1/40, 10/40 and 19/60. Student 3 has two
  // results to pass, 2 and 20, and student 4 has no judgement.
  expect(near(entries).map(({ key }) => key)).toEqual(['0', '1', '2'])
  expect(near(entries, 1)).toHaveLength(1)
  expect(board([{ key: 'a', name: 'a' }])).toEqual({ tested: 0, total: undefined, counts: [] })
})

it.each([
  [0.4, 'm', '再远 40 厘米'],
  [1.256, 'm', '再远 1.26 米'],
  [2.3, 'count', '再多 3 个'],
  [3, '次', '再多 3 个'],
  [150, 'ml', '再多 150 毫升'],
  [2, '级', '再多 2 级'],
  // Whoever still lacks something is never told that it is nothing.
  [30, 'ms', '再多 0.1 秒'],
  [0.001, 's', '再多 0.01 秒'],
  [0.001, 'm', '再远 1 厘米'],
  [0.2, 'ml', '再多 1 毫升'],
])('%s %s more reads %s', (gap, unit, text) => {
  expect(gapText(gap, unit, false)).toBe(text)
})

// Rounding has to carry over: 119.97 seconds read as two full minutes, not as one minute and 60
// seconds.
it.each([
  [93.5, 'minsec', '1′33.5″'],
  [63, 'minsec', '1′03″'],
  [45.5, 'minsec', '45.5 秒'],
  [119_970, 'ms', '2′00″'],
  [7_456, 'ms', '7.46 秒'],
  [12, 'count', '12 个'],
  [1.8, '', '1.8'],
  [undefined, 's', ''],
])('the result %s in %s reads %s', (raw, unit, text) => {
  expect(rawText(raw, unit)).toBe(text)
})

it('draws names as text', () => {
  const judgement = judge({ rows: jumps, raw: 38, score: 62, lines })
  const html = PE_LIVE_GRADE.judgeHtml(judgement, { name: '<b>"小明"</b>', unit: 'count', maxScore: 100 })
  expect(html).toContain('&lt;b&gt;&quot;小明&quot;&lt;/b&gt;')
  expect(html).toContain('再多 2 个 就是「良好」')
  expect(html).toContain('</span> 分 / 100 · 38 个')
  expect(PE_LIVE_GRADE.boardHtml(undefined)).toContain('本班：还没有成绩，录入后这里会实时统计')
})
