/*
 * Tests `analyzeRecord` from raw results or typed scores through to the finished total. The first
 * group uses a built-in standard and varies the student's record and the year. The second keeps
 * three small projects and changes one rule at a time, so a failing row points to one step of the
 * calculation. Two single tests cover the averaging of abilities and ids that collide with
 * inherited object keys. `toMatchObject` compares only the fields named, so the rows state just
 * what matters to them.
 */
import { describe, expect, test } from 'vitest'
import type { EntranceRecord } from '../record.ts'
import type { EntranceStandard, SelectionRules } from '../standard.ts'
import { aProject, aStandard, builtIn, TAIZHOU, TAIZHOU_RESULTS } from '../testing/standards.ts'
import { analyzeRecord } from './student-total.ts'

describe('a boy in Taizhou', () => {
  const boy = { gender: '男', raw: TAIZHOU_RESULTS }
  // A blank result gives no score, which leaves one of the two optional places open.
  const withoutVolleys = { ...boy, raw: { ...TAIZHOU_RESULTS, tz_volleyball: '' } }

  test('totals the required groups and the best of each optional one', () => {
    const result = analyzeRecord(builtIn(TAIZHOU), boy)
    expect(result).toMatchObject({ total: 35, max_score: 40, total_source: 'rule_calculated', missing: [] })
    // Required groups come first, then the optional ones by falling value, 10 before 8. The steps
    // add up to 9 + 8 + 10 + 8 = 35.
    expect(result.scoring_trace?.map((step) => `${step.project_id} ${step.expression}`)).toEqual([
      'tz_m_1000m 组内最高有效得分 9',
      'tz_m_pullup 组内最高有效得分 8',
      'tz_rope 组内最高有效得分 10',
      'tz_volleyball 组内最高有效得分 8',
    ])
  })

  // The typed full-width '１０' replaces a pull-up score of 8, which lifts 35 to 37, while the blank
  // for the rope falls back to its raw result. An official total empties `missing` but leaves
  // `project_missing` as it was. The early year shows its sum only as `referenceTotal`. An
  // official 0 is a real total, and 100 is the full score when neither record nor standard states
  // one.
  test.each<[string, number, EntranceRecord, object]>([
    ['a group short', 2026, withoutVolleys, { total: null, project_missing: ['optional_groups:1'] }],
    ['of unknown sex', 2026, { raw: TAIZHOU_RESULTS }, { total: null, missing: ['endurance', 'strength'] }],
    ['with a typed score', 2026, { ...boy, scores: { tz_m_pullup: '１０', tz_rope: ' ' } }, { total: 37 }],
    [
      'with an official total',
      2026,
      { ...withoutVolleys, official_score: '38' },
      { total: 38, total_source: 'official_input', missing: [], project_missing: ['optional_groups:1'] },
    ],
    ['a year early', 2027, boy, { total: null, referenceTotal: 35, total_source: 'reference_calculated' }],
    ['in a year without a table', 2025, boy, { total: null }],
    [
      'in that year with an official total',
      2025,
      { ...boy, official_score: 0 },
      { total: 0, max_score: 100 },
    ],
  ])('%s', (_, cohort, record, expected) => {
    expect(analyzeRecord(builtIn(TAIZHOU, cohort), record)).toMatchObject(expected)
  })
})

describe('the rules of a total', () => {
  // `b2` joins the group of `b`, so that one group can have two scores to pick from.
  const projects = [aProject('a'), aProject('b'), aProject('b2', { group_id: 'b' })]
  const selecting = (rules: Partial<SelectionRules>) => ({
    selection_rules: { required_groups: ['a', 'b'], optional_groups: [], optional_group_count: 0, ...rules },
  })
  // Group a stands in the list twice and can therefore fill both places, unless a row limits it.
  const twice = { required_groups: [], optional_groups: ['a', 'a', 'b'], optional_group_count: 2 }
  // A row may give fewer than three scores; the others are then undefined and count as not typed.
  const totalOf = (rules: Partial<EntranceStandard>, [a, b, b2]: number[], raw = {}) =>
    analyzeRecord(aStandard({ projects, ...rules }), { scores: { a, b, b2 }, raw }).total

  // Most rows can be worked out by hand. Two picks give 1 + 9 + 8 = 18, and weights give 90 × 0.15
  // + 8 = 21.5, as the negative weight is ignored. The floor row guards the noise allowance: in
  // binary 0.1 + 0.7 is 0.7999999999999999, yet it must stay 0.8. Half steps turn at 0.75, so
  // 35.74 falls to 35.5 and 35.75 rises to 36.
  test.each<[string, Partial<EntranceStandard>, number[], number | null]>([
    ['none', {}, [0.1, 0.2, 9], 9.3],
    ['none, with a score missing', {}, [10, 10], null],
    ['two picks', selecting({ group_pick: { b: 2 } }), [1, 8, 9], 18],
    ['two picks of one score', selecting({ group_pick: { b: 2 } }), [1, 8], null],
    ['weights', selecting({ group_weight: { a: 0.15, b: -1 } }), [90, 8], 21.5],
    ['a group offered twice', selecting(twice), [10, 5], 20],
    ['a group limited to once', selecting({ ...twice, max_per_group: { a: 1 } }), [10, 5], 15],
    ['half steps down', { total_rounding: { mode: 'half_step' } }, [35.74, 0, 0], 35.5],
    ['half steps up', { total_rounding: { mode: 'half_step' } }, [35.75, 0, 0], 36],
    ['half up', { total_rounding: { mode: 'half_up', decimals: 1 } }, [12.35, 0, 0], 12.4],
    ['floor', { total_rounding: { mode: 'floor', decimals: 1 } }, [0.1, 0.7, 0], 0.8],
    ['ceil', { total_rounding: { mode: 'ceil', decimals: 1 } }, [53.91, 0, 0], 54],
    ['a lower bound', { total_floor: 0 }, [-1.5, 0, 0], 0],
    ['a cap', { total_cap: true }, [11, 10, 10], 30],
    ['a cap while the full score is open', { total_cap: true, max_score: null }, [11, 10, 10], 31],
  ])('%s', (_, rules, scores, total) => {
    expect(totalOf(rules, scores)).toBe(total)
  })

  test('a bonus is the best tier reached, up to the full score', () => {
    const tiers = [
      { max_raw: 234, bonus: 0.5 },
      { max_raw: 220, bonus: 1 },
    ]
    const rules = { ...selecting({}), bonus_rules: [{ project_id: 'a', tiers }] }
    // The typed scores fix the sum at 20, while the raw result of a decides only the bonus: 1,
    // 0.5, then none for a result beyond both tiers or a blank.
    expect([218, 230, 240, ''].map((a) => totalOf(rules, [10, 10], { a }))).toEqual([21, 20.5, 20, 20])
    // 19.6 + 10 + 1 would be 30.6 and is held at the full score.
    expect(totalOf(rules, [19.6, 10], { a: 218 })).toBe(30)
  })
})

test('an ability is averaged pair by pair', () => {
  const projects = ['a', 'b', 'c'].map((id) => aProject(id, { capability: 'strength' }))
  // The order of the projects matters: 100 and 75 percent average to 87.5, and that with 50 to
  // about 69, where a plain mean would give 75.
  const { capabilities } = analyzeRecord(aStandard({ projects }), { scores: { a: 10, b: 7.5, c: 5 } })
  expect(capabilities).toMatchObject({ strength: 69, speed: null })
})

test('ids that objects inherit are ids like any other', () => {
  const ids = ['__proto__', 'constructor']
  // The empty `max_per_group` matters: a plain lookup of `constructor` in it would find the
  // inherited function and take it for a limit.
  const standard = aStandard({
    projects: ids.map((id) => aProject(id, { manual_only: true, capability: id })),
    selection_rules: {
      required_groups: [],
      optional_groups: ids,
      optional_group_count: 2,
      max_per_group: {},
    },
  })
  // `JSON.parse` creates `__proto__` as an ordinary own key, whereas an object literal would set
  // the prototype.
  const result = analyzeRecord(standard, { raw: JSON.parse('{"__proto__":4,"constructor":5}') })
  // Stringifying lists own keys only, so this shows that both scores were really stored as
  // entries.
  expect(JSON.stringify(result.scores)).toBe('{"__proto__":4,"constructor":5}')
  expect(Object.values(result.capabilities).filter(Boolean)).toEqual([40, 50])
  expect(result.total).toBe(9)
})
