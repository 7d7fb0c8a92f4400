/*
 * Tests the parents' sheet through its finished HTML. htmlOf renders with a fixed clock and an
 * optional engine, and linesOf reduces the markup to the text lines that most expectations
 * compare. The boy's record goes through the real scoring first, so the first test covers the path
 * from raw results to print. The slices in the tests count lines, so a new heading or paragraph on
 * the sheet shifts them.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { PE_ENTRANCE_CORE } from '../entrance-core.ts'
import { type EntranceProject, ESTIMATED_NOTICE } from '../standard.ts'
import { aProject, builtIn, builtInProject, TAIZHOU, TAIZHOU_RESULTS } from '../testing/standards.ts'
import { analyzeRecord } from '../total/student-total.ts'
import type { PrescriptionEngine } from './prescriptions.ts'
import { type SheetContext, type SheetStudent, sprintSheetHtml } from './sprint-sheet.ts'

/**
 * Months count from zero, so this is 20 May, in local time. Half an hour before midnight, a date
 * taken in UTC would already be the 21st in zones west of Greenwich.
 */
const clock = { now: () => new Date(2027, 4, 20, 23, 30).getTime() }
/**
 * The two added projects have no raw result: football has just a score, swimming has neither,
 * which gives the two different gap texts.
 */
const projects = [...Object.keys(TAIZHOU_RESULTS), 'tz_m_football', 'tz_m_swim'].map((id) =>
  builtInProject(id),
)
const record = {
  name: '张三',
  gender: '男',
  grade: '初三',
  raw: TAIZHOU_RESULTS,
  scores: { tz_m_football: 7 },
}
const boy = analyzeRecord(builtIn(TAIZHOU), record)

function htmlOf(student: SheetStudent, context: SheetContext, engine?: PrescriptionEngine): string {
  return sprintSheetHtml(student, context, { clock, findEngine: () => engine })
}

/** What a reader sees, line by line, with a bar between the cells of a row. */
function linesOf(...sheet: Parameters<typeof htmlOf>): string[] {
  // The bars must be set while the tags are still there: the lookahead needs the closing row tag
  // to leave out the bar after a last cell. Apostrophes are decoded because times such as 3'45
  // contain them.
  return htmlOf(...sheet)
    .replace(/<\/t[dh]>(?!<\/tr>)/g, '|')
    .replace(/<\/(tr|p|h2|h3)>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('&#39;', "'")
    .split('\n')
}

test('tells parents where their child stands and what to work on', () => {
  // The last three lines, left out here, are the row of boxes, the line for the signature and the
  // footnote.
  expect(linesOf(boy, { projects, standardName: '台州' }).slice(0, -3)).toEqual([
    '张三 同学体育中考冲刺反馈表',
    '换算标准：台州',
    '学校：—　班级：—　姓名：张三　性别：男　生成日期：2027-05-20',
    '一、本次成绩与差距',
    '项目|成绩|得分|满分|当前档位|距下一档差距',
    "男生1000米跑|3'45|9|10|优秀|再快 5秒 → 10分",
    '男生引体向上|8|8|10|良好|再多 1次 → 9分',
    '男生立定跳远|2.42|9|10|优秀|再多 0.08米 → 10分',
    '1分钟跳绳|185|10|10|优秀|已满分',
    '排球垫球|40|8|10|良好|再多 4次 → 9分',
    '男生足球运球|—|7|10|待提升至良好（距良好差10分）|按分数导入',
    '男生100米游泳|—|—|10|—|未测',
    '总分|35/40 · 良好',
    '二、最容易提分 · 优先抓',
    '项目|当前得分|距下一档差距|怎么练',
    '男生足球运球|7/10|按分数导入|按体育老师课堂安排练习',
    '男生引体向上|8/10|再多 1次 → 9分|按体育老师课堂安排练习',
    '排球垫球|8/10|再多 4次 → 9分|按体育老师课堂安排练习',
    '三、本周家庭配合',
    '如需家庭训练计划请在体质健康模块生成。',
    '四、家长回执联',
    '周一|周二|周三|周四|周五|周六|周日',
  ])
})

test('is whole for a student of whom little is known', () => {
  // The expected lines may stand anywhere among the others, so this does not fix the layout of an
  // empty sheet.
  expect(linesOf({ total_source: 'reference_calculated' }, {})).toEqual(
    expect.arrayContaining([
      '旧届参考合计：待补齐；不作为正式总评。',
      '暂无项目成绩。',
      '本批还没有可分析的项目成绩。',
    ]),
  )
})

test.each([
  ['2027-06-20', '今天', '⏰ 距考试还有 4 周（约 31 天）'],
  ['2027-6-20 08:00', '2027-06-15', '⏰ 距考试还有 5 天'],
  ['2027-06-20', '2027-06-20', '⏰ 今天就是考试日'],
  ['2027-06-20', '2027-06-21', '⏰ 考试日期已过（2027-06-20）'],
  ['六月', '2027-06-21', undefined],
])('counts down to %s from %s', (exam_date, today, line) => {
  // A sheet date that is no date gives way to the clock: from 20 May to 20 June are 31 days, or
  // four full weeks. An exam date that cannot be read leaves the line out.
  expect(linesOf(boy, { exam_date, today }).find((text) => text.includes('⏰'))).toBe(line)
})

test('never passes an estimated score off as official', () => {
  const listed = { projects: [aProject('跑', { estimated: true }), aProject('跳')] }
  // Total and full mark are given outright, so 18/20 stays the same and the scores decide just
  // whether it is marked as estimated.
  const sheet = (scores: Record<string, number>) => linesOf({ scores, total: 18, max_score: 20 }, listed)
  expect(sheet({ 跑: 9 }).slice(4, 8)).toEqual([
    '跑（估算）|—|9|10|优秀|按分数导入',
    '跳|—|—|10|—|未测',
    '总分|18/20 · 优秀（估算）',
    ESTIMATED_NOTICE,
  ])
  expect(sheet({ 跳: 9 })).toContain('总分|18/20 · 优秀')
})

test('a run that only deducts has no band, and needs work only when it cost points', () => {
  // The short name lets startsWith find the run both in the score table and in the focus table. A
  // run without loss yields one line, a costly one two.
  const run: EntranceProject = { ...builtInProject('nt_endurance_m_1000'), name: '跑', estimated: false }
  const rowsAfter = (time: number) => {
    const student = analyzeRecord(builtIn('320600'), { gender: '男', raw: { [run.project_id]: time } })
    return linesOf(student, { projects: [run] }).filter((line) => line.startsWith('跑'))
  }
  expect(rowsAfter(240)).toEqual(["跑|4'00|0|0|—|已满分"])
  expect(rowsAfter(276)).toEqual([
    "跑|4'36|-0.5|0|—|再快 1秒 → 0分",
    '跑|-0.5/0|再快 1秒 → 0分|按体育老师课堂安排练习',
  ])
})

describe('with a prescription engine', () => {
  // The first name fits the hints for both the shuttle run and the sprint. The engine below has a
  // plan for each, so the expected text shows which hint came first.
  const listed = {
    projects: [aProject('a', { name: '50米×8往返跑' }), aProject('b', { name: '男子1000米' })],
  }
  // Out of 10, these scores are 50 and 80 percent. The first takes the weak tier; the second would
  // take the good one, which the long run lacks, so its edge plan is used.
  const student = { gender: '女', grade: '五年级', scores: { a: 5, b: 8 } }

  test('plans follow project, grade, sex and score', () => {
    // Ten days are offered and eight kept. The empty second one is dropped after the days were
    // numbered, so the unnamed days start at 第3天.
    const days = [{ weekday: '周一', plan: '慢跑', min: 20 }, {}, ...Array(8).fill({ text: '拉伸' })]
    const weekPlanOf = vi.fn(() => ({ days }))
    const PRESCRIPTIONS = {
      run_50m_s: { common: { weak: { plan: '起跑' } } },
      shuttle_run_50x8_ms: { segJH: {}, seg5_6: { male: {}, female: { weak: { plan: '折返' }, good: {} } } },
      run_1000m_ms: { common: { weak: { plan: '快走' }, edge: { plan: '间歇跑' } } },
    }
    const lines = linesOf(student, listed, { PRESCRIPTIONS, weekPlanOf })
    expect(lines.slice(8, -5)).toEqual([
      '50米×8往返跑|5/10|按分数导入|折返',
      '男子1000米|8/10|按分数导入|间歇跑',
      '三、本周家庭配合',
      '围绕 男子1000米（当前 8/10 分）安排本周家庭练习：',
      '星期|内容|分钟',
      '周一|慢跑|20',
      ...[3, 4, 5, 6, 7, 8].map((day) => `第${day}天|拉伸|`),
    ])
    expect(weekPlanOf).toHaveBeenCalledWith('run_1000m_ms', {
      grade: 5,
      gender: '女',
      pct: 80,
      name: '男子1000米',
    })
  })

  test('one that is published after the core has loaded is found', () => {
    // Takes the global engine away again even when the expectation fails, so that no later test
    // finds it.
    onTestFinished(() => void vi.unstubAllGlobals())
    // The plan is filed under the project's own id, which is tried before the hints from its name.
    // The fifth grade has no segment here, so the common one serves.
    vi.stubGlobal('PE_RX', { PRESCRIPTIONS: { a: { common: { weak: { plan: '折返练习' } } } } })
    expect(PE_ENTRANCE_CORE.sprintSheetHtml(student, listed)).toContain('折返练习')
  })

  test('a failing one changes nothing, and a name is only ever text', () => {
    // Reading any property of this engine throws, because the trap parses broken JSON. The sheet
    // must then equal the one made without an engine.
    const broken = new Proxy({}, { get: () => JSON.parse('{') })
    const named = { ...student, name: '<img onerror="alert(1)">' }
    const html = htmlOf(named, listed, broken)
    expect(html).toBe(htmlOf(named, listed))
    expect(html).toContain('&lt;img onerror=&quot;alert(1)&quot;&gt;')
    expect(html).not.toContain('<img')
  })
})
