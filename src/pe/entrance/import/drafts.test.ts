/*
 * Follows files and AI replies on their way to one standard, through the functions that the
 * entrance module offers. Tables and reply objects become drafts, drafts are merged, and the
 * merged rows are parsed, scored or validated. The shared fixtures form one sound reply, and the
 * failing cases override single parts of it by spreading, so the fixtures themselves must stay
 * unchanged. Error texts are compared literally, so rewording a message means changing it here
 * too.
 */
import { describe, expect, test } from 'vitest'
import { PE_ENTRANCE_CORE } from '../entrance-core.ts'
import { createEntranceStandards, PE_ENTRANCE_STANDARDS } from '../entrance-standards.ts'
import type { EntranceStandard } from '../standard.ts'
import type { BaseStandard } from './source-file.ts'

const {
  getStandard,
  mergeAiDrafts,
  mergeStandardDrafts,
  parseAiStandardDraft,
  parseCustomStandard,
  parseStandardSource,
  validateStandard,
} = PE_ENTRANCE_STANDARDS

/** A workbook: each sheet as lines of cells. */
function fileDraft(sheets: Record<string, string[]>, base?: BaseStandard) {
  // Lines are cut at each comma, so a cell in these tests cannot contain one.
  const tables = Object.entries(sheets).map(([name, lines], at) => ({
    id: `sheet-${at}`,
    name,
    grid: lines.map((line) => line.split(',')),
    cells: [],
  }))
  return parseStandardSource({ tables, warnings: [], text: '' }, base)
}

/**
 * The sex is given as the number 1, which comes out as 男 in the test of the older kind of
 * standard.
 */
const common = { gender: 1, max_score: 10, source: '附件1' }
const run = {
  ...common,
  project_id: 'run',
  name: '1000米跑',
  group: '耐力',
  unit: '分.秒',
  direction: 'lower_is_better',
  thresholds: [
    ['3.40', 10],
    ['4.00', 8],
  ],
}
const jump = {
  ...common,
  project_id: 'jump',
  name: '立定跳远',
  group: 'jump',
  unit: 'm',
  direction: 'higher_is_better',
  thresholds: [[2.5, 10]],
}
/**
 * Rope keeps the group, direction and full score of jump, so it can stand beside it in the same
 * slot.
 */
const rope = { ...jump, project_id: 'rope', name: '跳绳', unit: '个', thresholds: [[180, 10]] }
const slot = (id: string, share: number, ...project_ids: string[]) => ({
  id,
  project_ids,
  contribution_max: share,
  evidence_ref: '第二条',
})
/**
 * The slots' 15 and 25 add up to the 40 of the reply below. Change one of these numbers and the
 * sum check of the interpreter fails.
 */
const rules = {
  version: 1,
  type: 'sum_components',
  components: [slot('A', 15, 'run'), slot('B', 25, 'jump')],
  rounding: { stage: 'total', mode: 'half_up', decimals: 0 },
  evidence_refs: ['第二条'],
}
const reply = { max_score: 40, projects: [run, jump], calculation_rules: rules, region_name: '甲市' }
const partial = (more: object) => parseAiStandardDraft(more, { partial: true })

describe('a file', () => {
  test('gathers its tables into one row for each project and sex, and accounts for every sheet', () => {
    // No table has a column for the sex, so it has to come from the sheet names 男生 and 女生. The
    // second header line in the first sheet begins another table, with scores in rows instead of
    // columns.
    const draft = fileDraft({
      男生: ['项目,10分', '立定跳远,2.4', '项目,成绩,得分,例外分', '立定跳远,2.3,9,1'],
      女生: ['项目,10分', '立定跳远,2'],
      结构: ['考试总分,10'],
      说明: ['请认真填写'],
      封面: ['某某市'],
    })
    // Both tables of the first sheet feed one ladder, which is why its source names that sheet
    // twice.
    expect(parseCustomStandard(draft.rows, draft.structure)).toMatchObject({
      max_score: 10,
      projects: [
        {
          gender: '男',
          thresholds: [
            [2.4, 10],
            [2.3, 9],
          ],
          floor_score: 1,
          source: '男生、男生',
        },
        { gender: '女', thresholds: [[2, 10]] },
      ],
    })
    // Two rows are counted for the first sheet although they end up as one project.
    expect(draft.sheetReport.map(({ status }) => status)).toEqual([
      '已采用 2 行',
      '已采用 1 行',
      '结构页',
      '无关',
      '无关',
    ])
    // Sheets that take no part in the scoring leave a note and do not block the draft.
    expect(draft).toMatchObject({
      ok: true,
      notes: [
        '「说明」按说明页保留，请核对说明文字是否影响评分',
        '「封面」未参与评分解析（无关或说明表），请人工确认',
      ],
    })
  })

  // The first two cases give 185 against 180 for ten points, and show that "10.0 分" is the same
  // score as "10分". The ID "constructor" is a name that plain objects inherit, so a careless
  // lookup would find something under it.
  test.each([
    [['项目,10分', '跳绳,185'], '跳绳同分档在多个来源中冲突'],
    [['项目,10.0 分', '跳绳,185'], '跳绳同分档在多个来源中冲突'],
    [['项目,9分,例外分', '跳绳,170,2'], '跳绳多表字段冲突：例外分'],
    [['项目,成绩,得分', '跳绳,170,良'], '乙有无法识别的分值'],
    [['项目,成绩,得分', '跳绳,170,-1'], '乙有无法识别的分值'],
    [['项目ID,10分', 'constructor,170'], '「乙」未知项目ID：constructor'],
    [['档次,10分', '跳绳,170'], '「乙」疑似评分表但未能本地识别；请整理表头，或改用「AI 识别完整文件」'],
  ])('is blocked by a second table %j', (lines, error) => {
    // An array inside toMatchObject must match in length, so exactly this one error may appear.
    expect(fileDraft({ 甲: ['项目,10分,例外分', '跳绳,180,1'], 乙: lines })).toMatchObject({
      ok: false,
      errors: [error],
    })
  })

  test('that fills an official template takes the rest from its standard, and must hold all projects', () => {
    const base = getStandard('331000', 2026)
    // Only the ID and the result of the first rung are filled in. Names, sexes, the total and the
    // selection rules can then come only from the base standard.
    const lines = [
      '项目ID,10分',
      ...base.projects.map((project) => `${project.project_id},${project.thresholds[0]?.[0]}`),
    ]
    const draft = fileDraft({ 表: lines }, base)
    expect(parseCustomStandard(draft.rows, draft.structure)).toMatchObject({
      ok: true,
      max_score: 40,
      selection_rules: { optional_groups: ['jump', 'skill'], optional_group_count: 2 },
      projects: base.projects.map(({ project_id, name, gender }) => ({ project_id, name, gender })),
    })
    // Leaving out the last line removes just the last project, which the message has to name.
    expect(fileDraft({ 表: lines.slice(0, -1) }, base).errors).toEqual([
      `官方ID模板缺少项目「${base.projects.at(-1)?.name}」，请完整导入或使用通用模板另建标准`,
    ])
  })
})

describe('an AI reply', () => {
  test('in prose, merged with a partial one, becomes a standard with a formal total', () => {
    // The JSON stands in the middle of prose and one level down, under "standard", and has to be
    // found all the same.
    const first = parseAiStandardDraft(`识别结果如下：${JSON.stringify({ standard: reply })} 请核对。`)
    // Rope is new here, jump gains a rung of 9 points and a floor, and slot B gets rope as a
    // second project.
    const second = partial({
      projects: [rope, { project_id: 'jump', thresholds: [[2.4, 9]], floor_score: 2 }],
      calculation_rules: { version: 1, type: 'sum_components', components: [slot('B', 25, 'rope')] },
    })
    const merged = mergeStandardDrafts([first, second])
    expect([first.notes, second.notes, merged.errors]).toEqual([[], [], []])

    const { projects, max_score } = parseCustomStandard(merged.rows, merged.structure, { strictAi: true })
    // Merged projects keep the order in which they first appeared, so index 1 is jump.
    expect(projects[1]?.floor_score).toBe(2)
    const standard = {
      projects,
      max_score,
      calculation_rules: merged.calculation_rules,
    } as unknown as EntranceStandard
    const boy = { gender: '男', raw: { run: '4:00', jump: 2.4 }, selected_project_ids: ['jump'] }
    // A run of 4:00 earns 8 of 10, which is 12 of 15 points. A jump of 2.4 earns 9 of 10 through
    // the rung of the second reply, which is 22.5 of 25. The sum of 34.5 is rounded half up to 35.
    expect(PE_ENTRANCE_CORE.analyzeRecord(standard, boy).total).toBe(35)
    expect(validateStandard(standard).errors).toEqual([])
    // Merging put rope into slot B of the result, but the rules of the first draft must not have
    // changed with it.
    expect(first.calculation_rules).toEqual(rules)
  })

  test.each([
    [{ bonus: 2 }, '1000米跑存在本工具无法实现的规则字段「bonus」，请人工处理后用本地模板录入'],
    [{ name: ' ' }, '第1项缺名称或项目ID'],
    [{ unit: 'kg' }, '1000米跑单位无法确认'],
    [{ gender: undefined }, '1000米跑性别无法确认'],
    [{ group: 'constructor' }, '1000米跑类别无法确认'],
    [{ floor_score: '无' }, '1000米跑例外分（floor_score）不是有效数字'],
    [{ thresholds: {} }, '1000米跑分档字段必须是数组'],
    [
      {
        thresholds: [
          ['3.40', 10],
          ['4.00', null],
        ],
      },
      '1000米跑存在非法分档',
    ],
    [{ floor_score: 8, bonus: [] }, '第2行「1000米跑」例外分必须低于最低档分值（当前最低 8 分）'],
  ])('with %j in a project stays blocked in any merge', (fields, error) => {
    // The same text has to come first in the draft's notes and in the merge. In the last case the
    // floor of 8 equals the lowest rung, and equal is already too high.
    const draft = parseAiStandardDraft({ ...reply, projects: [{ ...run, ...fields }, jump] })
    expect([draft.ok, draft.notes[0], mergeStandardDrafts([draft]).errors[0]]).toEqual([false, error, error])
  })

  test('may lack a total that another file brings, but no other open point is closed by that', () => {
    // The explicit undefined overrides the total of 40 from the spread reply, so the draft lacks
    // one.
    const open = (unresolved: unknown) => parseAiStandardDraft({ ...reply, max_score: undefined, unresolved })
    const policy = partial({ max_score: 40 })
    const doubt = open({ kind: 'max_score' })
    expect(doubt.notes.slice(0, 2)).toEqual([
      'AI 声明存在未能落实的规则（unresolved），正式总分暂停计算',
      '原文考试总分未确认，不能推断为100分或各项相加',
    ])
    expect(mergeStandardDrafts([doubt]).errors).toContain('合并后仍缺原文考试总分')
    // The policy brings the total of 40, which settles the point of kind "max_score" and leaves
    // nothing unresolved.
    expect(mergeStandardDrafts([doubt, policy])).toMatchObject({ ok: true, unresolved: [] })
    // A remark about exemptions is not a doubt about the total, so it still blocks the merge.
    expect(mergeStandardDrafts([open('免考另计'), policy]).errors).toEqual([
      '原文件仍有未解决的计分、免测或加分规则',
    ])
  })

  test.each([
    [{ max_score: 30 }, '多文件考试总分冲突'],
    [{ region_name: '乙市' }, '多文件适用地区冲突'],
    [{ calculation_rules: { ...rules, version: 2 } }, '多文件计算规则类型冲突'],
    [{ calculation_rules: { ...rules, rounding: { stage: 'none' } } }, '多文件舍入规则冲突'],
    [{ calculation_rules: { ...rules, components: [slot('A', 10, 'run')] } }, '计分槽「A」贡献满分冲突'],
    [{ calculation_rules: { ...rules, bonus: 2 } }, '不支持的总分规则字段「bonus」'],
    [{ projects: [{ project_id: 'jump', unit: 'cm' }] }, '项目「jump」多页字段冲突：单位'],
    [
      { projects: [1, 2].map((floor_score) => ({ project_id: 'jump', floor_score })) },
      '项目「jump」多页字段冲突：例外分',
    ],
    [{ projects: [{ project_id: 'jump', thresholds: [['2.5', 9]] }] }, '项目「jump」同原始成绩对应不同分数'],
  ])('conflicts with a second one that differs: %#', (second, error) => {
    // Only the first error is compared, so a case may raise others after it. The last case also
    // shows that the text "2.5" and the number 2.5 are the same result.
    const merged = mergeStandardDrafts([parseAiStandardDraft(reply), partial(second)])
    expect([merged.ok, merged.errors[0]]).toEqual([false, error])
  })

  test('never throws, whatever stands in place of any of its values', () => {
    const whole = JSON.stringify({
      ...reply,
      unresolved: [],
      structure: { required_groups: ['耐力'], optional_group_count: 0 },
    })
    // Text conversion throws on an object whose toString is not a function, so these values expose
    // any unguarded String call.
    const strange: unknown[] = [
      null,
      true,
      -1,
      'constructor',
      [],
      [null],
      [[]],
      {},
      { toString: 1 },
      [{ toString: 1 }],
    ]
    let places = 0
    // The reviver runs once for each value, the root included, so the number of calls is the
    // number of places to spoil.
    JSON.parse(whole, () => places++)
    for (let place = 0; place < places; place++) {
      for (const stranger of strange) {
        let at = 0
        // The walk visits members before their holder and in the same order each time, so a place
        // is known by its count alone. The text is parsed anew for each stranger, so no damage
        // carries over.
        const broken: unknown = JSON.parse(whole, (_key, value) => (at++ === place ? stranger : value))
        const drafts = [
          parseAiStandardDraft(broken),
          parseAiStandardDraft(JSON.stringify(broken), { partial: true }),
        ]
        expect(() => [mergeStandardDrafts(drafts), validateStandard(broken)]).not.toThrow()
      }
    }
    // These texts have no braces, braces in the wrong order, and valid JSON whose projects are not
    // a list.
    for (const text of ['无法识别', '} {', '{"projects":{}}'])
      expect(parseAiStandardDraft(text).notes).toEqual(['项目 JSON 格式无效'])
  })

  test('has its rules checked only where there is an interpreter', () => {
    // The slots still add up to 40, so a total of 50 is wrong only to a module that has an
    // interpreter.
    const wrongSum = { ...reply, max_score: 50 }
    expect(parseAiStandardDraft(wrongSum).notes).toEqual(['计分槽满分合计与考试总分不一致'])
    expect(createEntranceStandards().parseAiStandardDraft(wrongSum).ok).toBe(true)
  })

  test('yields to the policy text', () => {
    const draft = parseAiStandardDraft(reply)
    const pairs = [['考试总分', 60], ['选考组数', ''], null, ['标准名称', '甲']]
    // The policy's 60 replaces the 40 of the reply, while the empty count and the null pair are
    // dropped. The draft passed in keeps its own structure.
    expect(mergeAiDrafts(draft, pairs).structure).toEqual([
      ['考试总分', 60],
      ['标准名称', '甲'],
    ])
    expect(draft.structure).toEqual([['考试总分', 40]])
  })
})

// The time 3:40 is 220 seconds, so the first two cases repeat a result and the others, with 225,
// contradict it. A space in the header does not make it another score.
test.each([
  ['秒', '10分', '220', []],
  ['分.秒', '10分', '3.40', []],
  ['秒', '10分', '225', ['1000米跑同分档在多个来源中冲突']],
  ['秒', '10 分', '225', ['1000米跑同分档在多个来源中冲突']],
])(
  'two files may write one rung in two ways, but not give it two values: %s %s %s',
  (unit, head, raw, errors) => {
    const first = fileDraft({ 表: ['项目,单位,10分', `1000米跑,${unit},3:40`] })
    const second = fileDraft({ 表: [`项目,单位,${head}`, `1000米跑,${unit},${raw}`] })
    expect(mergeStandardDrafts([first, second]).errors).toEqual(errors)
  },
)

test('a standard of the older kind validates with its marks, and no total is made up for it', () => {
  const projects = [{ ...jump, active: false, estimated: true }]
  expect(validateStandard({ projects })).toMatchObject({
    ok: true,
    max_score: null,
    projects: [{ gender: '男', active: false, estimated: true }],
  })
  expect(validateStandard({ projects: [{ ...jump, interpolate: true }] }).ok).toBe(false)
  // The ai_import mark makes the calculation rules mandatory, even where a total is given.
  expect(validateStandard({ projects, max_score: 10, ai_import: true }).errors).toEqual([
    'AI 新导入缺少 calculation_rules，不能按旧标准默认求和',
  ])
})
