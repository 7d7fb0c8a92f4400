/*
 * Checks the formal total of imported standards in three stages: validating the rules, calculating
 * from them, and the engine's use of both through `analyzeRecord`. One small standard with two
 * slots underlies nearly all cases, and each case changes just the part it is about. Messages are
 * compared as complete lists, so their wording and order are part of what is fixed here.
 */
import { describe, expect, test } from 'vitest'
import { createEntranceCore, PE_ENTRANCE_CORE } from '../entrance-core.ts'
import type { EntranceStandard } from '../standard.ts'
import { aProject, aStandard } from '../testing/standards.ts'
import { validate } from './rule-check.ts'
import { calculate } from './rule-total.ts'

const source = '表1'
const projects = [
  aProject('1000m', { gender: '男', source }),
  aProject('800m', { gender: '女', source }),
  aProject('jump', { source }),
  aProject('rope', { source }),
]
/**
 * Slots A and B together give 15 + 25 = 40, the `max_score` set in `formal`, and between them they
 * name all four projects. Changing one of these alone brings up further validation errors.
 */
const A = { id: 'A', project_ids: ['1000m', '800m'], contribution_max: 15, evidence_ref: source }
const B = { id: 'B', project_ids: ['jump', 'rope'], contribution_max: 25, evidence_ref: source }

/**
 * `change` replaces members of the calculation rules and `more` members of the standard. Both are
 * shallow, so a new `rounding` must be given whole, and an explicit undefined removes the default.
 */
function formal(change: object = {}, more: Partial<EntranceStandard> = {}): EntranceStandard {
  const rounding = { stage: 'total', mode: 'half_up', decimals: 0 } as const
  return aStandard({
    max_score: 40,
    projects,
    calculation_rules: {
      version: 1,
      type: 'sum_components',
      components: [A, B],
      rounding,
      evidence_refs: [source],
      ...change,
    },
    ...more,
  })
}

describe('checking the rules', () => {
  // Some errors end the check early: with version "1" the unknown `bonus` goes unreported, and
  // with bad slot ids so does the text "25" as a contribution. "constructor" is a name that plain
  // objects inherit, so it must still count as an unknown project.
  test.each<[object, string[]]>([
    [{ note: '', rounding: { stage: 'total', mode: 'half_step' } }, []],
    [{ version: '1', bonus: 1 }, ['缺少受支持的正式总分计算规则']],
    [
      { bonus: 1, unresolved: '免考', evidence_refs: [' '] },
      ['不支持的总分规则字段「bonus」', '原文件仍有未解决的计分、免测或加分规则', '总分规则缺少原文依据'],
    ],
    [{ rounding: undefined }, ['舍入阶段或方式未明确']],
    [
      { rounding: { stage: 'none', mode: 'floor', by: 5 } },
      ['不支持的舍入规则字段「by」', '不取整规则不能同时声明位数或舍入方式'],
    ],
    [{ rounding: { stage: 'component', mode: 'half_step' } }, ['half_step 只能用于总分且不允许自定义位数']],
    [{ rounding: { stage: 'total', mode: 'ceil', decimals: '1' } }, ['舍入位数未明确']],
    [
      { components: [A, null, A, { ...B, contribution_max: '25' }] },
      ['计分槽 ID 缺失或重复', '计分槽 ID 缺失或重复'],
    ],
    [
      { components: [A, { id: 'B', formula: 'x*2', project_ids: ['jump', 'jump', 7, 'constructor'] }] },
      [
        '计分槽「B」含不支持字段「formula」',
        '计分槽「B」贡献满分无效',
        '计分槽「B」缺少原文依据',
        '计分槽「B」候选项目无效',
        '计分槽「B」含无效项目 ID',
        '计分槽引用未知项目 constructor',
        '项目「rope」未归入计分槽',
        '计分槽满分合计与考试总分不一致',
      ],
    ],
  ])('%j', (change, errors) => {
    expect(validate(formal(change))).toEqual({ ok: errors.length === 0, errors })
  })

  test('and the projects that they name', () => {
    // These come before the regular projects, which makes the later "jump" the duplicate. "unused"
    // lies in no slot, but draws no error because it is inactive.
    const odd = [
      aProject('jump', { max_score: 0, manual_only: true, thresholds: [[1, 1]] }),
      aProject('unused', { active: false, source }),
    ]
    expect(validate(formal({}, { max_score: null, projects: [...odd, ...projects] })).errors).toEqual([
      '原文件没有可核对的考试总分',
      '项目「jump」缺少原文位置',
      '项目 ID 缺失或重复',
      '项目「jump」满分无效',
      '手工分项目「jump」不应有自动分档',
    ])
  })
})

describe('the formal total', () => {
  const scores = { '1000m': 8, jump: 9 }
  const boy = { gender: '男', selected_project_ids: ['jump'], scores }

  // A slot adds score ÷ full score × contribution. With 8 in the run that is 12 + 22.5 = 34.5,
  // which rounds half up to 35. With 9 it is 13.5 + 22.5: flooring the total keeps 36, flooring
  // each component gives 13 + 22 = 35. A run of 0 is a score like any other and leaves 22.5.
  test.each([
    [{ stage: 'total', mode: 'half_up', decimals: 0 }, 8, 35],
    [{ stage: 'none' }, 8, 34.5],
    [{ stage: 'total', mode: 'floor', decimals: 0 }, 9, 36],
    [{ stage: 'component', mode: 'floor', decimals: 0 }, 9, 35],
    [{ stage: 'none' }, 0, 22.5],
  ])('rounded by %j, with %i in the run, is %d', (rounding, run, total) => {
    expect(calculate(formal({ rounding }), boy, { ...scores, '1000m': run }).total).toBe(total)
  })

  // When one slot has two choices, neither counts as placed, so both are reported as well. "800m"
  // is listed in slot A but does not apply to a boy, so it is reported as belonging to no slot.
  test.each([
    [
      ['jump', 'rope'],
      ['计分槽「B」选择了多个项目', '实际选择项目「jump」未归入计分槽', '实际选择项目「rope」未归入计分槽'],
    ],
    [
      ['jump', 'jump', '800m'],
      ['实际选项项目 ID 重复', '实际选择项目「800m」未归入计分槽'],
    ],
    [['rope'], ['项目「rope」得分超出满分']],
  ])('is blocked by the choice of %j', (selected_project_ids, blocked) => {
    const result = calculate(formal(), { ...boy, selected_project_ids }, { ...scores, rope: 10.5 })
    expect(result).toMatchObject({ total: null, blocked })
  })

  test('counts no project twice and leaves no slot empty', () => {
    const shared = formal({ components: [{ ...A, project_ids: [...A.project_ids, 'jump'] }, B] })
    expect(calculate(shared, boy, scores).blocked).toEqual(['项目「jump」重复计入总分'])
    // Without a gender neither run applies, since each is limited to one sex, and slot A is left
    // empty.
    expect(calculate(formal(), { ...boy, gender: '' }, scores).blocked).toEqual(['计分槽「A」没有适用项目'])
  })

  test('takes the place of the engine’s own, which tells missing results from open choices', () => {
    // The floor of 36 does not lift the total: the formal rules alone decide, and 34.5 becomes 35.
    const result = PE_ENTRANCE_CORE.analyzeRecord(formal({}, { total_floor: 36 }), boy)
    expect(result.total).toBe(35)
    expect(result.scoring_trace?.map((step) => step.expression)).toEqual(['8 ÷ 10 × 15', '9 ÷ 10 × 25'])
    // For a boy slot A has one candidate, so its result is missing; slot B has two, so the choice
    // itself is still open.
    expect(PE_ENTRANCE_CORE.analyzeRecord(formal(), { gender: '男' })).toMatchObject({
      total: null,
      project_missing: ['1000m'],
      rule_pending: ['需确认选项：B'],
    })
  })

  test('is withheld without an interpreter, and while the rules are open', () => {
    const withheld = { total: null, rule_blocked: ['正式总分规则未能完整确认'] }
    expect(createEntranceCore().analyzeRecord(formal(), boy)).toMatchObject(withheld)
    // One unresolved point is enough for `hasFormalRules`, even without any calculation rules.
    expect(PE_ENTRANCE_CORE.analyzeRecord(aStandard({ projects, unresolved: ['加分'] }), boy)).toMatchObject(
      withheld,
    )
  })
})
