import { expect, test } from 'vitest'
import type { AnalysisRecord } from './record.ts'
import { ANALYSIS_TOOLKIT as core } from './toolkit.ts'

const pupil = (members: AnalysisRecord): AnalysisRecord => ({
  pk: 'p',
  gender: 1,
  grade: 5,
  match: { name: '甲' },
  ...members,
})

test('a held value makes a total pending only where it carries weight', () => {
  const record = pupil({ items: { football_dribble_20m_s: { raw: 2, anomaly: 'phys' } } })
  expect([core.analysisTotalPending(record, 'city'), core.analysisTotalPending(record, 'national')]).toEqual([
    true,
    false,
  ])
  expect(core.expectedViewOf(8, 0)).toEqual({ items: [], genderPending: true })
})

test('a scope keeps the newest record of a student, without the totals of an unfinished file', () => {
  const records = [pupil({ total: { city: { score: 30, grade: '不及' } } })]
  const scope = core.analysisScopeRecords([
    { meta: { batch_id: 'new', mid_state: true }, records },
    { records },
  ])
  expect(scope.map(({ total }) => total)).toEqual([{}])
  expect(core.layerSchoolOf(records).counts.fail).toBe(1)
})

test('students are paired by number, then by name', () => {
  const scored = (student_uid: string, score: number) =>
    pupil({ student_uid, total: { city: { score, grade: '及' } } })
  const { pairs } = core.matchCohorts(
    [scored('x', 60), scored('G1', 60)],
    [scored('1', 60.5), scored('y', 70)],
  )
  expect(pairs.map(({ method }) => method)).toEqual(['uid', 'name'])
  expect(core.computeCohortDelta(pairs)).toMatchObject({ deltas: [0.5, 10], up: 1, flat: 1, graded: 2 })
})

test('distances are read from the tables and weighed by the scheme', () => {
  expect(core.gapTriple('run_50m_s', 12.65, null, 1, 1)).toMatchObject({
    pass: { line: 12.6, need: 0.1, met: false },
    good: { line: 11 },
  })
  expect(core.weakWeightedBoard([pupil({ items: { situps_1min: { score: 45 } } })]).rows[0]).toMatchObject({
    weighted: 3,
  })
})

test('the fast end of a timed item is its top', () => {
  const runners = Array.from({ length: 30 }, (_, at) =>
    pupil({ items: { run_1000m_ms: { raw: 200_000 + at * 1000 } } }),
  )
  expect(core.layerClassOf(runners, 'run_1000m_ms').classes[0]).toMatchObject({
    top27: { n: 8, cut: 207 },
    bottom27: { cut: 222 },
  })
  expect(
    core.layerSegmentOf(runners, { personRec: runners[0] ?? null }).person?.bands?.run_1000m_ms?.band,
  ).toBe('前25%')
})

test('a held value is listed until it is released; a failed release changes nothing', () => {
  const record = pupil({ items: { run_50m_s: { raw: 3.5, anomaly: 'phys' } }, _scoreMeta: {} })
  expect(() => core.releaseAnomaly([record], 'p', 'run_50m_s')).toThrow('FITNESS_SCORE_META_INVALID')
  expect(core.gapAlerts([record])).toMatchObject({
    students: [{ kind: 'none' }],
    anomaly: [{ kind: 'phys' }],
  })
  delete record._scoreMeta
  expect(core.releaseAnomaly([record], 'p', 'run_50m_s')).toMatchObject({ scored: true, score: 100 })
  expect(core.gapAlerts([record])).toMatchObject({ students: [{ label: '仅测 1/8 项' }], anomaly: [] })
  expect(core.makeupList([record]).counts.missingItems).toBe(7)
})

test('a goal is a ratio, kept by its scope', () => {
  const texts = new Map<string, string>()
  const storage = { getItem: (key: string) => texts.get(key) ?? null, setItem: texts.set.bind(texts) }
  expect([core.analysisGoalSet('0.85', storage, 'b').ok, core.analysisGoalSet(85, storage, 'b').ok]).toEqual([
    true,
    false,
  ])
  expect([core.analysisGoalGet(storage, 'b').target, core.analysisGoalGet(storage).target]).toEqual([
    0.85,
    null,
  ])
})
