/*
 * Small hand-made inputs are turned into the fitness, entrance and term-end reports, and the
 * resulting tables and headline figures are compared as text. The last group runs `generate` with
 * one obstacle at a time and checks the refusal code and the message. The analysis modules passed
 * in are the real ones, so a change in them can alter these results too.
 */
import { describe, expect, test, vi } from 'vitest'
import { PE_FITNESS_ANALYSIS as FA } from '../../analysis/statistics/fitness-analysis.ts'
import { analyze } from '../../final/scoring/analysis.ts'
import { EXPECTED } from '../../fitness/items.ts'
import type { ReportSnapshot } from '../snapshot.ts'
import { PE_DETAILED_DATA as data } from './pe-detailed-data.ts'
import { PE_DETAILED_REPORT, type ReportRequest } from './pe-detailed-report.ts'

/** A table's rows without the cells that name the person. */
const linesOf = (snapshot: ReportSnapshot | undefined, id: string) =>
  snapshot?.sections?.find((section) => section.id === id)?.rows?.map((row) => row.slice(3).join('|'))

const figuresOf = (snapshot: ReportSnapshot | undefined) => snapshot?.kpis?.map(({ value }) => value)

describe('fitness', () => {
  const reportOn = (record: object, meta = {}) =>
    data.fitness({ records: [record], FA, FitCore: { EXPECTED } }, meta)

  // Which items a record is expected to have depends on grade and sex: sit-ups are missed for 5/1
  // and 7/2, but not for 7/1.
  test.each([
    [5, 1, true],
    [7, 1, false],
    [7, 2, true],
  ])('in grade %i, sex %i is shown to lack sit-ups: %s', (grade, gender, lacks) => {
    const lines = linesOf(reportOn({ grade, gender }), 'fitness-detail')
    expect(lines?.includes('仰卧起坐|缺项|待折算|待评级|未录入原始成绩')).toBe(lacks)
  })

  test('a BMI is shown as it was rounded, and the height that it is made of waits for no score', () => {
    // The long `raw` must not reach the table; `value`, already rounded to 25.4, is shown instead.
    const bmi = { raw: 25.39362308670672, value: 25.4, score: 60, grade: '肥胖' }
    const items = { height_cm: { raw: 165 }, weight_kg: {}, bmi }
    expect(linesOf(reportOn({ items }), 'fitness-detail')).toEqual([
      '身高|165cm|—|—|—',
      '体重|缺项|待折算|待评级|未录入原始成绩',
      'BMI|25.4|60|肥胖|—',
    ])
  })

  test('a name appears only when asked for, an id never', () => {
    const record = { student_uid: 'uid-7', match: { name: '王雨桐', student_number: '50317' } }
    // The string 'true' is not enough: names need the boolean `true`, so a loosely typed option
    // cannot reveal them.
    expect(JSON.stringify(reportOn(record, { includeNames: 'true' }))).not.toContain('王雨桐')
    const named = JSON.stringify(reportOn(record, { includeNames: true }))
    expect(named).toContain('王雨桐')
    expect(named).not.toMatch(/uid-7|50317/)
  })
})

test('entrance: only a bound or official total is confirmed, and today’s standard names no older row', () => {
  const bound = {
    std_bound: true,
    std_pending: false,
    max_score: 40,
    raw: { rope: 160 },
    scores: { rope: 9 },
  }
  // In order: bound with a total, bound without one, pending, and unbound with an official total.
  // The first and last are confirmed, hence 2 confirmed and 2 pending, although the third has a
  // total of 38.
  const students = [
    { ...bound, std_source: 'current', total: 36 },
    { ...bound, std_source: 'snapshot', missing: ['run'], project_missing: ['run', 'optional_groups:1'] },
    { std_bound: false, std_pending: true, total: 38, raw: { rope: 150 } },
    { std_bound: false, std_pending: false, total: 35, official_score: 35, max_score: 40 },
  ]
  const standard = { projects: [{ project_id: 'rope', name: '跳绳' }] }
  const report = data.entrance({ batch: { students }, standard }, { sourceNote: '被截断' })
  expect(figuresOf(report)).toEqual(['4 条', '2 人次', '2 人次', '—'])
  expect(report?.warnings?.slice(1)).toEqual([
    expect.stringMatching(/^有 1 行标准未绑定/),
    '数据状态：被截断',
  ])
  expect(linesOf(report, 'entrance-people')).toEqual([
    '36|40|已有总评|current|—',
    '待补录|40|待补录|snapshot|run',
    '38|待核对|待核对|未知|标准未绑定，待核对',
    '35|40|官方录入总分|官方分|官方总分已录入；单项标准未绑定',
  ])
  // The same project is called 跳绳 in the row scored under the current standard and stays `rope`
  // under a snapshot. `optional_groups:1` gets no line, and the official row has no single items
  // to list.
  expect(linesOf(report, 'entrance-detail')).toEqual([
    '跳绳|160|9|—',
    'rope|160|9|—',
    'run|缺项|待折算|缺项或规则待核对',
    'rope|150|待核对|标准未绑定，待核对',
  ])
})

test('term-end: a score of 0 counts, a missing one does not, and raw results are never somebody else’s', () => {
  const students = [95, 0, 150, ''].map((score, place) => ({
    student_uid: `u${place}`,
    name: `生${place}`,
    raws: { 跑: `${8 + place}` },
    scores: { 跑: score },
  }))
  const analysis = analyze([{ name: '跑', maxScore: 100, weight: 100 }], students)
  const reportWith = (originalStudents: object[]) =>
    data.final({ analysis: { ...analysis, originalStudents } })
  // Of 95, 0, 150 and an empty score, only 95 and 0 are valid: 150 exceeds the maximum of 100. The
  // average is (95 + 0) / 2 = 47.5, and each rate is 1 of 2.
  expect(figuresOf(reportWith(students))).toEqual(['4 条', '2 人', '2 人', '47.5', '50%', '50%'])
  expect(linesOf(reportWith(students), 'final-detail')).toEqual([
    '跑|8|95|—',
    '跑|9|0|—',
    '跑|10|150|跑（超出范围）',
    '跑|11|待补录|跑',
  ])
  // With a list that is shorter or in another order, a place no longer points to the same student.
  // The raw result is then withheld, while the score of 95, which comes from the analysis, stays.
  for (const others of [students.slice(0, 3), [...students].reverse()]) {
    expect(linesOf(reportWith(others), 'final-detail')?.[0]).toBe('跑|未提供|95|—')
  }
})

const fail = () => {
  throw new Error('broken')
}

// The second row answers true once and undefined afterwards, so the scope is lost between two
// checks within one run.
test.each<[string, Partial<ReportRequest>]>([
  ['REPORT_SCOPE_CHANGED', { isCurrent: fail }],
  ['REPORT_SCOPE_CHANGED', { isCurrent: vi.fn().mockReturnValueOnce(true) }],
  ['REPORT_DATA_UNAVAILABLE', { getSnapshot: fail }],
  ['REPORT_EMPTY', { getSnapshot: () => data.final({ analysis: {} }) }],
  ['REPORT_DISPLAY_FAILED', { present: () => null }],
])('a report is refused with %s, and the teacher is told', (code, obstacle) => {
  const request = { getSnapshot: () => ({ sections: [{}] }), present: vi.fn(() => true), onMessage: vi.fn() }
  expect(PE_DETAILED_REPORT.generate({ ...request, ...obstacle })).toEqual({ ok: false, code })
  expect(request.onMessage).toHaveBeenCalledOnce()
  expect(request.present).not.toHaveBeenCalled()
})
