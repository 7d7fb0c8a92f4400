/*
 * Exercises the analysis functions through the one object that bundles them, so a member dropped
 * from the bundle fails here too. Records are built in memory from a single sample student and
 * handed straight to the functions. Much of it turns on one rule: a value marked 'phys' is held,
 * and a total resting on it is pending until the value is released. The release test is a sequence
 * on one record, so its steps must keep their order.
 */
import { expect, test } from 'vitest'
import type { AnalysisRecord } from './record.ts'
import { ANALYSIS_TOOLKIT as core } from './toolkit.ts'

/**
 * The given members come last and replace a default whole. Records without their own match share
 * the name 甲, which the pairing and exemption tests rely on.
 */
const pupil = (members: AnalysisRecord): AnalysisRecord => ({
  pk: 'p',
  gender: 1,
  grade: 5,
  match: { name: '甲' },
  ...members,
})

test('a held value makes a total pending only where it carries weight', () => {
  const record = pupil({ items: { football_dribble_20m_s: { raw: 2, anomaly: 'phys' } } })
  // For grade 5 the dribble has a weight in the city scheme and none in the national one, so the
  // same held value blocks only the city total.
  expect([core.analysisTotalPending(record, 'city'), core.analysisTotalPending(record, 'national')]).toEqual([
    true,
    false,
  ])
  expect(core.expectedViewOf(8, 0)).toEqual({ items: [], genderPending: true })
})

test('a scope keeps the newest record of a student, without the totals of an unfinished file', () => {
  const records = [pupil({ total: { city: { score: 30, grade: '不及' } } })]
  // Both batches hold the same record. The single result without totals shows that the copy from
  // the first, unfinished batch won.
  const scope = core.analysisScopeRecords([
    { meta: { batch_id: 'new', mid_state: true }, records },
    { records },
  ])
  expect(scope.map(({ total }) => total)).toEqual([{}])
  // The totals must be stripped from a copy: had the scope emptied the source record, this 不及
  // would no longer count as a fail.
  expect(core.layerSchoolOf(records).counts.fail).toBe(1)
})

test('students are paired by number, then by name', () => {
  const scored = (student_uid: string, score: number) =>
    pupil({ student_uid, total: { city: { score, grade: '及' } } })
  // G1 and 1 pass for the same number and pair first, with a delta of 0.5. All names are equal, so
  // the two left over, x and y, pair by name with a delta of 10.
  const { pairs } = core.matchCohorts(
    [scored('x', 60), scored('G1', 60)],
    [scored('1', 60.5), scored('y', 70)],
  )
  expect(pairs.map(({ method }) => method)).toEqual(['uid', 'name'])
  // A gain of 0.5 is counted as flat, not as up.
  expect(core.computeCohortDelta(pairs)).toMatchObject({ deltas: [0.5, 10], up: 1, flat: 1, graded: 2 })
})

test('distances are read from the tables and weighed by the scheme', () => {
  // 12.65 s misses the 12.6 line by 0.05, and the need is given as 0.1.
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
  // The times run from 200 to 229 s, stored in milliseconds but cut in seconds. Of 30 runners 27
  // percent is 8.1, so eight form each end: 200 to 207 at the top, 222 to 229 at the bottom.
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
  // The invalid provenance made the release throw, so the value is still held, and a held value
  // does not count as a measured item.
  expect(core.gapAlerts([record])).toMatchObject({
    students: [{ kind: 'none' }],
    anomaly: [{ kind: 'phys' }],
  })
  delete record._scoreMeta
  expect(core.releaseAnomaly([record], 'p', 'run_50m_s')).toMatchObject({ scored: true, score: 100 })
  // Once released, the run is one of eight expected items, which leaves seven to make up.
  expect(core.gapAlerts([record])).toMatchObject({ students: [{ label: '仅测 1/8 项' }], anomaly: [] })
  expect(core.makeupList([record]).counts.missingItems).toBe(7)
})

test('a goal is a ratio, kept by its scope', () => {
  const texts = new Map<string, string>()
  // Map's set needs its map as this, hence the bind.
  const storage = { getItem: (key: string) => texts.get(key) ?? null, setItem: texts.set.bind(texts) }
  expect([core.analysisGoalSet('0.85', storage, 'b').ok, core.analysisGoalSet(85, storage, 'b').ok]).toEqual([
    true,
    false,
  ])
  // The refused 85 has not overwritten 0.85, and the goal of scope b does not show up without a
  // scope.
  expect([core.analysisGoalGet(storage, 'b').target, core.analysisGoalGet(storage).target]).toEqual([
    0.85,
    null,
  ])
})

/**
 * The fill depends on which items have a result, so the same raw 1 serves for all.
 */
const measured = (grade: number, gender: number, keys: string[]) =>
  pupil({ grade, gender, items: Object.fromEntries(keys.map((key) => [key, { raw: 1 }])) })

const COMMON = ['bmi', 'vital_capacity_ml', 'run_50m_s']

// The second case has two items that one of two students did; that is not enough, so bmi alone
// counts, 1 of 5. The fourth-grade boy has 3 of 6.
test.each([
  ['three of five items', [measured(2, 1, COMMON)], 0.6],
  ['an item that only half have', [measured(2, 1, COMMON), measured(2, 1, ['bmi'])], 0.2],
  ['a fourth-grade boy without sit-ups', [measured(4, 1, COMMON)], 0.5],
  [
    'older boys without the girls’ items',
    [measured(8, 1, [...COMMON, 'sit_and_reach_cm', 'standing_long_jump_cm', 'pull_up', 'run_1000m_ms'])],
    1,
  ],
])('how far a test has come: %s', (_, records, expectedFill) => {
  expect(core.detectMidState(records)).toMatchObject({ expectedFill, isMid: expectedFill < 1 })
})

test('classes are counted under exactly the asked scheme, and an unfinished file’s totals are pending', () => {
  const graded = (class_no: number, grade: string) =>
    pupil({ class_no, total: { city: { score: 70, grade } } })
  const records = [graded(10, '不及'), graded(2, '优'), graded(2, '及'), pupil({ class_no: 2 })]
  // Class 2 comes before class 10, so the order is by number, not by text. The record without a
  // total is pending and stays out of the rates: 1 of 2 and 2 of 2.
  expect(core.computeClassStats(records, 'city')).toMatchObject([
    { class_text: '5年级2班', n: 2, pending: 1, youliang_rate: 0.5, pass_rate: 1 },
    { class_text: '5年级10班', pass_rate: 0 },
  ])
  // The classes stay listed, but city totals do not stand in for national ones, and a rate over
  // nobody is null, not 0.
  const nothing = [{ n: 0, pass_rate: null }, { n: 0 }]
  expect(core.computeClassStats(records, 'national')).toMatchObject(nothing)
  expect(core.computeClassStats(records, 'city', { midState: true })).toMatchObject(nothing)
})

test('against the standard, what is held, untested or exempt is never a failure', () => {
  const held = pupil({ grade: 1, items: { run_50m_s: { raw: 30, score: 0, anomaly: 'phys' } } })
  const view = core.layerStandardOf(held)
  expect(view).toMatchObject({ missing: 4, anomaly: 1 })
  // The stored score of 0 is hidden because the value is held; the raw result stays visible.
  expect(view?.rows.find(({ key }) => key === 'run_50m_s')).toMatchObject({
    raw: 30,
    score: null,
    gaps: null,
  })
  expect(core.layerStandardOf(held, { exemptList: [{ name: '甲' }] })).toMatchObject({
    status: 'exempt',
    missing: 0,
    anomaly: 0,
  })

  const runners = [55, 50, 49, 74.9, 75].map((score) =>
    pupil({ grade: 1, items: { run_50m_s: { raw: score < 60 ? 13 : 11, score } } }),
  )
  // The limits are inclusive on the near side: 55 is within 5 of 60, 49 is beyond 10, and 50 is in
  // neither group. Likewise 75 is near the 80 line and 74.9 is not. The mean gap is 13 s less the
  // 12.6 s pass line.
  expect(core.layerStandardAgg([held, pupil({ grade: 1 }), ...runners]).items[0]).toMatchObject({
    key: 'run_50m_s',
    tested: 5,
    missing: 1,
    anomaly: 1,
    failN: 3,
    failWithin5: 1,
    failBeyond10: 1,
    nearGood: 1,
    avgGapRaw: { value: 0.4, unit: '秒' },
  })
})

test('trend and progress leave pending totals out, and warn of different scorers', () => {
  const scored = (name: string, score: number, grade: string) =>
    pupil({ student_uid: name, match: { name }, total: { city: { score, grade } } })
  const before = [scored('张', 70, '及'), scored('安', 50, '不及'), scored('李', 60, '及')]
  const after = [
    { ...scored('张', 80, '良'), flags: ['score:builtin'] },
    scored('安', 60, '及'),
    pupil({ ...scored('李', 99, '优'), items: { run_50m_s: { raw: 1, anomaly: 'phys' } } }),
  ]
  // 李 is matched, but the held run makes the new total pending, so there is no row for it. One
  // side carries the built-in scoring flag and the other does not, which makes them not
  // comparable.
  expect(core.progressBoard(before, after)).toMatchObject({
    rows: [
      { name: '安', delta: 10 },
      { name: '张', delta: 10 },
    ],
    matched: 3,
    comparable: false,
  })
  expect(core.schoolTrend([{ records: before }, { records: after }])).toMatchObject({
    batches: [
      { n: 3, valid: 3, yl: 0, ok: 2 / 3 },
      { n: 3, valid: 2, yl: 0.5, ok: 1 },
    ],
    crossVersionNote: expect.stringContaining('判分来源不同'),
  })
  // A single batch has nothing to be compared with, so it gets no note.
  expect(core.schoolTrend([{ records: after }]).crossVersionNote).toBe('')
})

// The rope limit starts at exactly 290, and a cleared value is not listed again.
test.each<[AnalysisRecord['items'], string | undefined]>([
  [{ rope_skip_1min: { raw: 289 } }, undefined],
  [{ rope_skip_1min: { raw: 290 } }, 'excess'],
  [{ rope_skip_1min: { raw: 290, anomaly: 'cleared' } }, undefined],
  [{ shuttle_run_50x8_ms: { raw: 55_000 } }, 'fast'],
  [{ shuttle_run_50x8_ms: { raw: 45_000 } }, 'range'],
  [{ vital_capacity_ml: { raw: 6500, anomaly: 'phys' } }, 'legacy-lung'],
  [{ bmi: { value: 39 } }, 'bmi'],
])('%j deserves a look as %s', (items = {}, kind) => {
  expect(core.gapAlerts([pupil({ items })]).anomaly[0]?.kind).toBe(kind)
})
