/*
 * Checks the published statistics and evidence objects from outside, with small made-up records.
 * One basic pupil is valid in every respect, and each case changes just the members it is about,
 * so the outcome can be traced to that change. The cases cover risk flags, rates, the comparison
 * of two results, the exemption register, held values and the naming of sources.
 */
import { describe, expect, test } from 'vitest'
import type { AnalysisRecord, BatchPair, RegisterEntry } from '../../fitness/analysis/record.ts'
import type { ExemptScope } from './exempt.ts'
import { PE_FITNESS_ANALYSIS as engine } from './fitness-analysis.ts'
import { PE_FITNESS_EVIDENCE as evidence } from './fitness-evidence.ts'

/**
 * Nested exactly as totalSourceOf reads it, under the scheme single, which is also where the basic
 * pupil has its total.
 */
const scoredBy = (kind: string, ruleVersion = 'v1') => ({
  sources: { totals: { single: { score: { kind, ruleVersion } } } },
})

/**
 * The members are merged at the top level only: giving items or total replaces the whole object,
 * so the 50 m run is gone unless the case repeats it.
 */
const pupil = (members: AnalysisRecord = {}): AnalysisRecord => ({
  student_uid: 'u',
  match: { name: '甲' },
  class_text: '八1',
  grade: 8,
  gender: 1,
  items: { run_50m_s: { raw: 8, score: 80, grade: '良' } },
  total: { single: { score: 80, grade: '良' } },
  _scoreMeta: scoredBy('derived'),
  ...members,
})

describe('the statistics', () => {
  // The levels are compared in order. The first two rows mark the edge of watch, which 64 gets and
  // 64.5 does not; a score without a grade can be both pending and watch. A held 不及 yields pending
  // and not weak, and in the last row a good total under another scheme does not stand in for the
  // missing one.
  test.each<[AnalysisRecord, string[]]>([
    [{ total: { single: { score: 64, grade: '及' } } }, ['watch']],
    [{ total: { single: { score: 64.5, grade: '及' } } }, []],
    [{ total: { single: { score: 62 } } }, ['pending', 'watch']],
    [{ total: { single: { score: 50, grade: '不及' } } }, ['critical']],
    [{ items: { run_50m_s: { grade: '不及' }, bmi: { grade: '肥胖' } } }, ['weak', 'bmi']],
    [{ items: { run_50m_s: { grade: '不及', anomaly: 'phys' } } }, ['pending']],
    [{ grade: 4, total: { national: { score: 90, grade: '优' } } }, ['pending']],
  ])('%j is flagged %j', (members, levels) => {
    expect(engine.riskFlags(pupil(members)).flags.map(({ level }) => level)).toEqual(levels)
  })

  test('a total of 0 counts; a missing one is in no denominator and comes last', () => {
    const records = [
      pupil({ grade: 10, total: {} }),
      pupil({ grade: 10, total: { single: { score: 0, grade: '不及' } } }),
      pupil({ grade: 9 }),
    ]
    // The average is (80 + 0) / 2 = 40. One of two passed, hence 0.5, but with 良 and not 及, hence
    // a passRate of 0. Grade 10 shows its size of 2 although only one is graded, and 9 comes
    // before 10, as it would not in the order of texts.
    expect(engine.schoolReport(records)).toMatchObject({
      summary: { n: 2, pending: 1, avgScore: 40, okRate: 0.5, passRate: 0 },
      students: [{ score: 80 }, { score: 0 }, { pending: true }],
      grades: [
        { key: '9', n: 1 },
        { key: '10', n: 2, pending: 1 },
      ],
    })
  })
})

describe('two results of a student', () => {
  // Different batches and dates with the same rule key: on their own, these two allow a
  // comparison.
  const spring = { batch_id: 'spring', test_date: '2026-05-12', boundRuleKey: 'rules' }
  const autumn = { batch_id: 'autumn', test_date: '2026-10-12', boundRuleKey: 'rules' }

  // Every row alters the later result only. The first row is the one that stays comparable; its
  // faster raw time and its unit are no obstacle.
  test.each<[string, AnalysisRecord]>([
    ['测次先后明确', { items: { run_50m_s: { raw: 7.9, unit: '秒' } } }],
    ['稳定学生身份未能一致核对', { student_uid: 'v' }],
    ['姓名不一致', { name: '乙' }],
    ['年级或性别', { grade: 9 }],
    ['有一次缺测', { total: {} }],
    ['免测或异常', { flags: ['免测'] }],
    ['规则版本不同', { _scoreMeta: scoredBy('derived', 'v2') }],
    ['规则版本不同', { _scoreMeta: scoredBy('file') }],
    ['覆盖不同', { items: { pull_up: { raw: 3 } } }],
    ['量纲无法核对', { items: { run_50m_s: { raw: 8, unit: '厘米' } } }],
    ['测次先后未明确', { test_date: spring.test_date }],
  ])('%s: %j', (reason, later) => {
    // The earlier score is reported even when the comparison is refused.
    expect(evidence.comparisonBasis(pupil(), pupil(later), spring, autumn)).toMatchObject({
      comparable: reason === '测次先后明确',
      reason: expect.stringContaining(reason),
      before: 80,
    })
  })

  test('a revision within one batch is no new test', () => {
    // The dates differ, but both results are given the same batch, and that alone has to rule the
    // comparison out.
    const verdict = evidence.comparisonBasis(pupil(), pupil({ test_date: '2026-05-13' }), spring, spring)
    expect(verdict.reason).toContain('不冒充新增测试')
  })

  // The first window ends at 20, so a second one that starts at 21 is later and one that starts at
  // 20 is not. The order also needs the same device and bound rules; each remaining row takes one
  // of these away.
  test.each([
    [true, 21, 'phone', true],
    [false, 20, 'phone', true],
    [false, 21, 'another', true],
    [false, 21, 'phone', false],
  ])('on one day: comparable %s from %i on %s, bound %s', (comparable, start, sourceDeviceId, boundRules) => {
    const first = pupil({ _comparison_window: { start: 10, end: 20, sourceDeviceId: 'phone' } })
    const second = pupil({
      test_date: spring.test_date,
      _comparison_window: { start, end: 30, sourceDeviceId },
    })
    expect(evidence.comparisonBasis(first, second, spring, autumn, { boundRules }).comparable).toBe(
      comparable,
    )
  })
})

describe('the exemption register', () => {
  const record = pupil({ batch_id: 'b' })
  const listed = (exempt: RegisterEntry[], options: ExemptScope, records = [record]) => {
    const pair: BatchPair = { meta: { batch_id: 'b', school_year: '2026', term: 1 }, records, exempt }
    // The options are spread last, so a case can replace the chosen batch.
    return evidence.exemptForScope([pair], { batchIds: ['b'], ...options })
  }

  // 丁 names another batch inside this register and appears in no row, not even when that batch is
  // asked for. The text "7" finds the number 7, and a class without its grade lists nobody.
  test.each<[ExemptScope, string]>([
    [{}, '甲乙丙'],
    [{ batchIds: ['other'] }, ''],
    [{ grades: ['7'] }, '丙'],
    [{ scope: 'grade', grade: 8 }, '甲乙'],
    [{ scope: 'class', grade: 8, classText: '八2' }, '乙'],
    [{ scope: 'class', classText: '八2' }, ''],
  ])('%j lists "%s"', (options, names) => {
    const register = [
      { name: '甲', grade: 8, class_text: '八1' },
      { name: '乙', grade: '8', class_text: '八2' },
      { name: '丙', grade: 7 },
      { name: '丁', grade: 8, batch_id: 'other' },
    ]
    // Spreading the text splits it into single characters, which works because every name here has
    // just one.
    expect(listed(register, options).map(({ name }) => name)).toEqual([...names])
  })

  test('a person is tied to an entry by a unique id that nothing contradicts, never by name', () => {
    const person = { scope: 'person', record }
    // The entry has only an id and a note, so name and class are filled in from the person's
    // record.
    expect(listed([{ student_uid: 'u', note: '骨折' }], person)).toMatchObject([
      { name: '甲', classText: '八1', note: '骨折', batchLabel: '2026 · 上学期' },
    ])
    // Each of the three fails for its own reason: no id at all, a name that contradicts the id,
    // and a pk that the record does not have.
    const others = [{ name: '甲' }, { student_uid: 'u', name: '乙' }, { student_uid: 'u', pk: 'another' }]
    expect(listed(others, person)).toEqual([])
    // Two stored records share the id u, so the entry no longer points to one person.
    expect(listed([{ student_uid: 'u' }], person, [record, pupil()])).toEqual([])
  })
})

test('a held value takes a record out of that item’s sample, and out of a total only where it weighs', () => {
  // Only the items are replaced; the total of 80 and 良 stays in the record, so a pending result
  // comes from the held item and not from a missing total.
  const held = (key: string) =>
    pupil({ items: { [key]: { raw: 1, score: 100, grade: '优', anomaly: 'phys' } } })
  const [tall, fast] = [held('height_cm'), held('run_50m_s')]
  expect(evidence.groups([tall, fast], engine)).toMatchObject({
    valid: [tall],
    pending: [fast],
    anomaly: [tall, fast],
  })
  // Asked for the item itself, the held 优 and its 100 points must not show up either.
  expect(evidence.groups([fast], engine, null, 'run_50m_s')).toMatchObject({ excellent: [], mean: [] })
})

test('a result names its own batch and scorer, or says that they are unknown', () => {
  const metas = [{ batch_id: 'b', round: '期中', test_date: '2026-05-12' }]
  expect(evidence.source(pupil({ batch_id: 'b' }), { metas })).toMatchObject({
    label: '期中',
    dateSource: '原批保存日期',
    note: expect.stringMatching(/^本机规则计算/),
  })
  // An empty record has no batch id, so the data of batch b must not be borrowed for it.
  expect(evidence.source({}, { metas })).toMatchObject({
    label: '来源批次待核对',
    dateSource: '日期待核对',
    note: expect.stringMatching(/^得分来源待核对/),
  })
})
