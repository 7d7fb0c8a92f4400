/*
 * Runs the batch code against real built-in standards, mostly the Taizhou one: merging of phone
 * records, projection, analysis under a record's own standard, group figures and the choice of
 * batches. Two fixtures are shared: a boy's raw results, and the same results bound to their
 * standard with a saved total. The cases build variants by spreading these, so a later field wins
 * over an earlier one. Cases that edit a standard work on a clone, since the shared one also
 * serves the tests after them.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../../kit/plain-data.ts'
import type { EntranceRecord } from '../record.ts'
import { standardFingerprint, standardSnapshotKey } from '../scoring/identity.ts'
import { bindStandardSnapshot, resolveStandardSnapshot, type Snapshots } from '../scoring/snapshots.ts'
import type { EntranceStandard } from '../standard.ts'
import { builtIn, TAIZHOU, TAIZHOU_RESULTS } from '../testing/standards.ts'
import { analyzeBatch, analyzeOfficialScores } from './batch-analysis.ts'
import { distinctBatchKeys, scopeByBatchKeys } from './batch-keys.ts'
import { normalizeRecords } from './merge.ts'
import { projectRecord } from './projection.ts'

const standard = builtIn(TAIZHOU)
const boy = { gender: '男', raw: TAIZHOU_RESULTS }
/**
 * Both identity fields are computed from the standard, so they match it exactly. The 35 is what
 * these results score under it. After the table is edited, a 35 can therefore come only from a
 * snapshot or from the saved total.
 */
const bound = {
  ...boy,
  total: 35,
  standard_fingerprint: standardFingerprint(standard),
  standard_snapshot_key: standardSnapshotKey(standard),
}

describe('merging phone records', () => {
  const sent = (more: EntranceRecord = {}): EntranceRecord => ({
    source: '手机登记',
    cohort_year: 2026,
    ...more,
  })
  // A record of a single project, the form in which the phone sends results; several with the same
  // student make one test.
  const ofOne = (project_id: string, raw: number, more: EntranceRecord) =>
    sent({ student_uid: 'u1', project_id, selected_project_id: project_id, raw, rawText: `${raw}`, ...more })

  test('the later result and the earliest date stand, and nothing stored is touched', () => {
    const imported = { source: '导入', student_uid: 'u1' }
    // Frozen input makes a write to a stored record throw instead of passing unnoticed. The
    // deleted 300 is the last run result, so it would win if deletion were ignored.
    const records = deepFreeze([
      ofOne('run', 221, { record_id: 'r1', test_date: '2026-04-10', scores: { run: 7 } }),
      ofOne('run', 230, { record_id: 'phone-agg:1', test_date: '2026-04-08', scores: { run: '' } }),
      ofOne('__proto__', 2.4, { record_id: 'phone-agg:2', official_score: 30 }),
      ofOne('run', 300, { deleted: true }),
      null,
      imported,
    ])
    // The run is 230 because it came after 221, though its blank score does not wipe out the 7.
    // The first aggregate id replaces r1 and the second changes nothing. JSON.parse makes
    // `__proto__` an own member, whereas a literal would set the prototype.
    expect(normalizeRecords(records)).toEqual([
      imported,
      sent({
        student_uid: 'u1',
        record_id: 'phone-agg:1',
        raw: JSON.parse('{"run":230,"__proto__":2.4}'),
        scores: { run: 7 },
        official_score: 30,
        selected_project_id: 'run',
        selected_project_ids: ['run', '__proto__'],
        test_date: '2026-04-08',
      }),
    ])
  })

  test('a score stays computed or typed, whichever record it came with', () => {
    const scoresOf = (...records: EntranceRecord[]) => analyzeBatch(standard, records).students[0]?.scores
    const computed = ofOne('tz_rope', 95, { scores: { tz_rope: 1 }, std_scores_machine: { tz_rope: true } })
    const corrected = ofOne('tz_rope', 185, {})
    // The volleyball record comes first and has no flags, so the merged test must take up the flag
    // of the computed 1. Without it the 1 would count as typed and hide the 10 that 185 jumps
    // earn.
    expect(scoresOf(ofOne('tz_volleyball', 40, {}), computed, corrected)).toMatchObject({ tz_rope: 10 })
    expect(scoresOf(computed, ofOne('tz_rope', 95, { scores: { tz_rope: 7 } }))).toMatchObject({ tz_rope: 7 })
  })

  // A count of 1 means that the two records were merged. A missing batch equals the phone's own
  // label, and a uid outweighs a changed name. The number 1 and the text "1" are different
  // students. A name without a class identifies nobody, so even two equal records stay apart.
  test.each<[EntranceRecord, EntranceRecord, number]>([
    [{ student_uid: 'u1' }, { batch: '手机登记', name: '改名' }, 1],
    [{ student_uid: 1 }, { student_uid: '1' }, 2],
    [{ student_uid: 'u1' }, { cohort_year: '2026' }, 2],
    [{ student_uid: 'u1' }, { region_code: TAIZHOU }, 2],
    [{ student_uid: 'u1' }, { batch: '一模' }, 2],
    [{ student_uid: 'u1' }, { standard_fingerprint: 'fp2:other' }, 2],
    [{ student_uid: 'u1' }, { standard_snapshot_key: 'other' }, 2],
    [{ name: '张三', className: '1班' }, { className: ' 1班' }, 1],
    [{ name: '张三', className: '1班' }, { studentId: '07' }, 2],
    [{ name: '张三' }, {}, 2],
  ])('%j, and the same with %j, make %i', (first, change, count) => {
    expect(normalizeRecords([sent(first), sent({ ...first, ...change })])).toHaveLength(count)
  })
})

describe('projecting a record', () => {
  const corrected = { ...boy, scores: { tz_m_1000m: 5, tz_m_pullup: 7, tz_rope: '' } }

  test('computes again what was computed and keeps what was typed', () => {
    const std_scores_machine = { tz_m_1000m: true, tz_m_pullup: false }
    // The flagged 5 is dropped and computed again as 9, while the 7 is typed and stays. The blank
    // rope score is no typed score, so rope appears among the computed ones.
    const projection = projectRecord(standard, { ...corrected, std_scores_machine })
    expect(projection).toMatchObject({ total: 34, scores: { tz_m_1000m: 9, tz_m_pullup: 7 } })
    expect(Object.keys(projection?.machine ?? {})).toEqual([
      'tz_m_1000m',
      'tz_m_long_jump',
      'tz_rope',
      'tz_volleyball',
    ])
  })

  test('takes no score of phone attempts for typed, and guesses nothing under a broken standard', () => {
    // With phone attempts and no flags, every stored score counts as computed. The 7 gives way
    // too, which lifts the total from 34 to 35.
    expect(projectRecord(standard, { ...corrected, std_projected: true, phone_attempts: [] })?.total).toBe(35)
    // JSON.parse returns any, which lets the malformed standard past the type checker.
    expect(projectRecord(JSON.parse('{"projects":[null]}'), boy)).toBeNull()
  })
})

describe('a record and its standard', () => {
  const under = (current: EntranceStandard, snapshots: Snapshots, records: EntranceRecord[] = [bound]) =>
    analyzeBatch(current, records, (record) => resolveStandardSnapshot(record, snapshots)).students

  function makeRopeHarder(edited: EntranceStandard | undefined): void {
    const rope = edited?.projects.find((project) => project.project_id === 'tz_rope')
    // Replaces only the first number of the first rung, which costs these results one point.
    Object.assign(rope?.thresholds[0] ?? [], [190])
  }

  test('keeps its total after a rung changed, and loses it with its snapshot', () => {
    const current = structuredClone(standard)
    const snapshots: Snapshots = {}
    const key = bindStandardSnapshot(snapshots, current, Date)
    expect(under(current, snapshots)).toMatchObject([
      { total: 35, std_source: 'current', std_pending: false },
    ])

    makeRopeHarder(current)
    expect(analyzeBatch(current, [boy]).summary.max).toBe(34)
    // The unbound boy is judged by the edited table and gets 34, while the bound record keeps 35
    // through its snapshot.
    expect(under(current, snapshots)).toMatchObject([{ total: 35, std_source: 'snapshot', std_bound: true }])

    // An edited snapshot no longer fits the fingerprint in the record, so it counts for as little
    // as a missing one.
    makeRopeHarder(snapshots[key])
    const lost = [{ total: null, std_pending: true, std_bound: false }]
    expect(under(current, snapshots)).toMatchObject(lost)
    expect(under(current, {})).toMatchObject(lost)
  })

  test.each<[string, EntranceRecord, object]>([
    ['never bound', { ...boy, total: '18' }, { total: 18, std_pending: true, max_score: 40 }],
    [
      'only official',
      { official_score: 27 },
      { total: 27, total_source: 'official_input', std_pending: false },
    ],
    ['lost but official', { ...bound, official_score: 27 }, { total: 27, std_pending: true }],
    [
      'projected',
      { ...bound, std_projected: true, scores: { tz_rope: '10' } },
      { total: 35, scores: { tz_rope: 10 }, std_pending: false, std_source: 'snapshot' },
    ],
    [
      'projected for reference',
      { ...bound, std_projected: true, total_source: 'reference_calculated' },
      { total: null },
    ],
  ])('without one it is shown as saved: %s', (_, record, expected) => {
    // The standard passed in equals the one that the records are bound to, yet with no snapshots
    // it only lends its full total of 40.
    expect(under(standard, {}, [record])).toMatchObject([expected])
  })

  test('a batch fingerprints a standard once, also when the resolver asks', () => {
    let fingerprints = 0
    const watched = {
      ...standard,
      get standard_id() {
        fingerprints++
        return standard.standard_id
      },
    }
    const students = under(watched, { [bound.standard_snapshot_key]: watched }, [bound, bound, bound])
    expect([students.map((student) => student.total), fingerprints]).toEqual([[35, 35, 35], 1])
  })

  test('an unverified standard scores no batch of its own accord', () => {
    // The batch is empty, so the refusal cannot depend on its records. Official scores need no
    // table and pass, even in full-width digits.
    expect(() => analyzeBatch(builtIn('330100'), [])).toThrow('standard-not-verified')
    expect(analyzeOfficialScores(builtIn('330100'), [{ official_score: '２８' }]).summary.average).toBe(28)
  })
})

test('sums up classes, grades and each student’s way, with pending totals in no figure', () => {
  // The names `constructor` and `__proto__` would collide with inherited members if groups were
  // looked up carelessly.
  const { summary, classes, grades, individuals } = analyzeOfficialScores(builtIn('610100'), [
    { name: '甲', className: 'constructor', grade: '初三', official_score: 54, test_date: '2026-05-01' },
    { name: '甲', className: 'constructor', grade: 9, official_score: 48, test_date: '2026-03-01' },
    { student_uid: '__proto__', grade: 8 },
  ])
  expect(summary).toEqual({
    count: 3,
    valid: 2,
    pending: 1,
    average: 51,
    max: 54,
    min: 48,
    gradeCounts: { A: 1, B: 1 },
  })
  expect(classes).toMatchObject([
    { label: 'constructor', valid: 2 },
    { label: '未填写', pending: 1, average: null, min: null },
  ])
  expect(grades.map((row) => row.label)).toEqual(['8', '9', '初三'])
  // The tests are put in date order, so 48 of 60 comes before 54 of 60: shares of 0.8 and 0.9,
  // hence 50 + 10 = 60.
  expect(Object.entries(individuals)).toMatchObject([
    ['n:constructor|甲', { trend: [{ total: 48 }, { total: 54 }], capabilities: { progress: 60 } }],
    ['__proto__', { capabilities: { progress: null } }],
  ])
})

test('there is no progress between totals that are out of nothing', () => {
  // Two totals exist here, but without a full total neither has a share to compare.
  const open = { ...standard, max_score: null, calculation_pending: true }
  const tests = [20, 30].map((official_score) => ({ ...boy, student_uid: 'u1', official_score }))
  expect(analyzeBatch(open, tests).individuals['u1']?.capabilities['progress']).toBeNull()
})

test('a choice of batches that are gone shows everything and says so', () => {
  const records = [{ test_date: '2026-05-20' }, { batch: 'A' }, { batch: 'A' }, { batch: 'B' }]
  const batches = distinctBatchKeys(records)
  // Sorted again by code unit, because the order from localeCompare depends on the locale.
  expect(batches.map(({ label }) => label).sort()).toEqual(['A（）', 'B（）', '手机登记（2026-05-20）'])

  const out = {}
  const scope = batches.flatMap(({ key, label }) => (label === 'A（）' ? [] : key)).join('\u001f')
  expect([scopeByBatchKeys(records, scope, out), out]).toEqual([[records[0], records[3]], {}])
  // The key of a batch C without a date matches no record.
  expect([scopeByBatchKeys(records, 'C|', out), out]).toEqual([records, { pruned: true }])
})
