/*
 * Checks the built-in tables as data and through the scoring code. The first tests run over the
 * whole set for structure and reachable full scores; the later ones pin single rows at chosen
 * results, mostly where a score changes or runs out. A changed rung can therefore fail in both
 * places, and a pinned score should move only together with its table.
 */
import { describe, expect, test } from 'vitest'
import { scoreProject } from '../scoring/project-score.ts'
import { longRunSeconds, validRaw } from '../scoring/raw-result.ts'
import { appliesTo } from '../standard.ts'
import { allBuiltIn, builtInProject as row } from '../testing/standards.ts'
import { analyzeRecord } from '../total/student-total.ts'

const standards = allBuiltIn()
const allRows = standards.flatMap((standard) => standard.projects)

test('no id stands twice in a year, and every ladder falls from its full score, best result first', () => {
  // The year is part of the key, so an id may return in another cohort but not twice within one.
  const ids = standards.flatMap(({ cohort_year, projects }) =>
    projects.map(({ project_id }) => `${cohort_year} ${project_id}`),
  )
  expect(ids.filter((id, at) => ids.indexOf(id) < at)).toEqual([])
  // Keeps the rows that break the rule. Raw results must move strictly towards worse and scores
  // strictly down, so two equal raws fail as well: their sign is 0.
  const faulty = allRows.filter(({ thresholds, direction, max_score, manual_only }) => {
    if (manual_only) return thresholds.length > 0
    const worse = direction === 'lower_is_better' ? 1 : -1
    const falls = thresholds.every(([raw, score], at) => {
      const before = thresholds[at - 1]
      return before ? Math.sign(raw - before[0]) === worse && score < before[1] : score === max_score
    })
    // every() is true for an empty ladder, so a missing one has to be caught by its length.
    return thresholds.length === 0 || !falls
  })
  expect(faulty.map((project) => project.project_id)).toEqual([])
})

describe.each(['男', '女'])('every best rung and full typed score of a student, %s,', (gender) => {
  test.each(standards)('reaches exactly the full score of $region_name $cohort_year', (standard) => {
    const taken = standard.projects.filter(
      (project) => appliesTo(project, gender) && project.active !== false,
    )
    // A row without rungs takes its full score as the typed result. The ?? matters: a best raw of
    // 0 must stay 0.
    const raw = Object.fromEntries(
      taken.map((project) => [project.project_id, project.thresholds[0]?.[0] ?? project.max_score]),
    )
    // All rows open to the student are filled at once, optional ones too, so a total above the
    // full score fails just as one below it does.
    expect(analyzeRecord(standard, { gender, raw }).total).toBe(standard.max_score)
  })
})

test.each<[string, Record<number, number | null>]>([
  ['hz_pull_up', { 0: 0 }],
  ['wz_pull_up', { 1: 3, 0: 0 }],
  ['wx_football_miss_m', { 10: 9, 12.5: 7 }],
  ['qd_m_pull_up', { 9: 7, 0: 0 }],
  ['tj_f_long_jump', { 143: 3.9, 142: 3.7, 141: 3.5 }],
  ['cs_m_1000m', { 385: 3, 386: 2, 450: 2 }],
  ['cs_f_sit_up', { 0: 1 }],
  ['szs_rope4_m', { 15: 0.6, 14: 0, 10: 0 }],
  ['jx_m_1000m', { 318: 3, 330: 3 }],
  ['zs_m_swim', { 230: 6.5, 231: 6 }],
  ['zs_m_basketball', { 36: 3 }],
  ['qz_rope_m', { 74: 4, 59: 0 }],
  ['qz_health', { 4: 4, 4.5: null }],
  ['zz_1000m_m', { 236: 25, 237: 24.5, 427: 1, 428: 0, 429: 0 }],
  ['xa_p3_m_strength1', { 11: 7.5, 5: 5.7, 0: 4.5 }],
  ['gz_p1_m_1000m', { 216: 100, 221: 97.5, 320: 0 }],
  ['gz_p2_m_pullup', { 1: 20, 0: 0 }],
  ['gz_p2_f_laddermove', { 3: 15 }],
  ['gz_p3_m_pingpong', { 48.25: 2.5 }],
  ['bj_p2_m_pullup', { 1: 3, 0: 0 }],
  ['bj_p1_m_1000m', { 359: 0.5, 360: 0 }],
  ['bj_p3_m_volleyball', { 0: 0, 21: 8 }],
  ['sh_p1_m_1000m', { 353: 5, 354: 0 }],
  ['sh_p3_pingpong', { 3: 3, 3.5: null }],
  ['nt_endurance_m_1000', { 275: 0, 276: -0.5, 295: -1.5, 296: -2 }],
  ['nt_c1_m_200m', { 36: 6 }],
  ['yc_endurance_m_1000', { 395: 1, 396: 0 }],
  ['yl_q1_m_1000m', { 316: 5 }],
  ['yl_sk_m_basketball', { 19: 1.5 }],
])('%s scores %j', (id, scores) => {
  // Object keys are strings, so each raw result reaches scoreProject as text, 12.5 as '12.5'. A
  // null in the table means no score at all, unlike 0: qz_health gives 4 for 4 but null for 4.5.
  const scored = Object.keys(scores).map((raw) => [raw, scoreProject(row(id), raw)])
  expect(Object.fromEntries(scored)).toEqual(scores)
})

test.each([
  ['zz_1000m_m', '117', null],
  ['bj_p3_m_volleyball', '21.5', null],
  ['xa_p4_f_bb_half', '1.05', 4.5],
  ['xa_p4_m_bb_half', '1.05', null],
  ['gz_p3_m_football', '1.05', 4.86],
  ['gz_p3_m_volleyball', '1.05', null],
])('%s takes a typed %s by its own range', (id, typed, score) => {
  const value = longRunSeconds(row(id), typed) ?? typed
  // The range is checked before scoring, so a refused result gives null and not the lowest score.
  // The same 1.05 counts in one row and is refused in another.
  expect(validRaw(row(id), value) ? scoreProject(row(id), value) : null).toBe(score)
})
