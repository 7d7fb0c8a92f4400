/*
 * Checks how typed text becomes a raw result, why it is refused, and how it is worded and put on
 * the board. Small made-up projects stand for the kinds that the code tells apart: a long run, a
 * sprint, a reach that goes below zero, a score given by hand and a deduction. The tables run the
 * same functions over several of them, since one text can mean different things in each.
 */
import { expect, test } from 'vitest'
import type { EntranceProject, EntranceStandard } from '../../../../entrance/standard.ts'
import { pupilsOf } from '../work/pupils.ts'
import { boardEntry } from './board.ts'
import { lapScore, scorePreview } from './preview.ts'
import { checkResult, keysFor, smartSeconds } from './results.ts'

/**
 * Builds a project with just the fields these tests need; the cast covers the rest. `more` is
 * spread last, so it can replace a default, as the deduction does with its `max_score` of 0.
 */
const project = (
  unit: string,
  thresholds: EntranceProject['thresholds'],
  more: Partial<EntranceProject> = {},
) =>
  ({
    name: '项目',
    unit,
    max_score: 10,
    direction: unit === '秒' ? 'lower_is_better' : 'higher_is_better',
    thresholds,
    ...more,
  }) as EntranceProject

const longRun = project('秒', [
  [220, 10],
  [285, 1],
])
const sprint = project('秒', [
  [7, 10],
  [9, 5],
])
const reach = project('厘米', [
  [20, 10],
  [-4, 1],
])
const byHand = project('分', [], { manual_only: true })
const deduction = project(
  '秒',
  [
    [20, 0],
    [25, -1],
  ],
  { max_score: 0, floor_score: -2 },
)

// Number keys reach the test as strings, because `Object.entries` gives back property names. The
// text 3.38 stands in two rows: 3 × 60 + 38 = 218 on the long run, plain 3.38 seconds on the
// sprint.
test.each([
  [
    longRun,
    { 4: 240, 218: 218, 3.38: 218, 3.5: 230, '3分38秒': 218, '3:38.46': 218.46 },
    ['3.60', '3.555', '3:60'],
  ],
  [sprint, { 8.05: 8.05, '1:05': 65, 3.38: 3.38 }, ['0', '-8', '']],
  [reach, { '-3': -3, '.5': 0.5 }, ['3:38', '-', '1e3']],
])('typed results are read in the unit of their project %#', (of, read, refused) => {
  for (const [text, value] of Object.entries(read))
    expect([text, smartSeconds(text, of)]).toEqual([text, value])
  // Compares the list of texts that were read by mistake with an empty one, so a failure names
  // them.
  expect(refused.filter((text) => smartSeconds(text, of) !== undefined)).toEqual([])
})

test.each([
  [
    sprint,
    '3.38',
    '成绩超出合理范围（项目 3.38 秒），请核对后再记入。如果是分秒，请写成 3:38 的形式（分:秒）',
  ],
  [byHand, '11', '手工分超出项目满分，请按官方成绩核对'],
  [reach, ' ', '请先输入成绩'],
])('what cannot be a result is refused with the reason %#', (of, text, fault) => {
  expect(checkResult(text, of)).toEqual({ fault })
})

// 24 lies past the 20 that costs nothing but within the 25 that costs one point, hence 扣 1 分.
test.each([
  [deduction, '24', '= 扣 1 分（扣分制，最多扣 2 分）'],
  [deduction, '19', '= 不扣分（扣分制，最多扣 2 分）'],
  [byHand, '11', '= 超出项目满分（最多 10 分）'],
  [project('次', []), '5', '标准未含此档'],
  [longRun, '3.60', '格式待确认'],
])('the preview says what a result is worth %#', (of, text, preview) => {
  expect(scorePreview(text, of, {} as EntranceStandard)).toBe(preview)
})

// With a full score of 10 the mark lies at 6: a lap of 9 s earns 5 and is low, one of 7 s earns 10
// and is not.
test('a lap below three fifths of the full score, and a deduction, are marked', () => {
  expect([lapScore(7, sprint), lapScore(9, sprint), lapScore(24, deduction)]).toEqual([
    { text: '10分', low: false },
    { text: '5分', low: true },
    { text: '扣1分', low: true },
  ])
})

test('namesakes carry their number on the board', () => {
  const numbered = (student_uid: string, student_number: string) => ({
    student_uid,
    student_number,
    name: '张敏',
  })
  const { all } = pupilsOf([numbered('s1', '26'), numbered('s2', '45')])
  const results = { phone: [], computer: [{ raw: 8 }] }
  expect(all.map((pupil) => boardEntry(pupil, results, sprint)?.name)).toEqual(['26号 张敏', '45号 张敏'])
})

// -2 falls short of 20 but reaches -4, so it earns that step's 1 point. The sprint gives the same
// number no entry at all.
test('a ladder that goes below zero has the key for it, and such a result counts on the board', () => {
  const [pupil] = pupilsOf([{ student_uid: 's1', name: '林一' }]).all
  const entryIn = (of: EntranceProject) =>
    pupil && boardEntry(pupil, { phone: [], computer: [{ raw: -2 }] }, of)
  expect([keysFor(reach).negative, entryIn(reach)?.score]).toEqual([true, 1])
  expect([keysFor(sprint).negative, entryIn(sprint)]).toEqual([false, undefined])
})
