/*
 * Builds the printed page that tells a student's parents the results, what to practise and what to
 * sign. Each project becomes a line, the weakest lines become the focus, and the section builders
 * below turn both into content. A builder returns undefined for a part that is to be left out, and
 * a fixed sentence where a table would be empty. Clock and engine are handed in, and without an
 * engine the page is still complete.
 */
import type { Clock } from '../../../kit/env/env.ts'
import { listOf } from '../../../kit/plain-data.ts'
import { localDate } from '../../../kit/time/local-date.ts'
import type { AnalyzedRecord } from '../record.ts'
import { type EntranceProject, ESTIMATED_NOTICE } from '../standard.ts'
import { countdownText } from './countdown.ts'
import { type FindEngine, type Practice, planText, weekPlanRows } from './prescriptions.ts'
import { type Content, closingRow, element, printedPage, row, table } from './print-markup.ts'
import { bandText, focusLines, type ProjectLine, projectLine, totalText } from './sheet-lines.ts'

export type SheetStudent = Partial<AnalyzedRecord>

export interface SheetContext {
  /** All of them are listed, in this order, also those of the other sex. */
  projects?: readonly EntranceProject[]
  standardName?: string
  /**
   * An unreadable date leaves out the countdown and nothing else.
   */
  exam_date?: string
  school?: string
  /** The date of the sheet, when it is not today's. */
  today?: string
}

export interface SheetWorld {
  clock: Pick<Clock, 'now'>
  findEngine: FindEngine
}

const SCORE_COLUMNS = ['项目', '成绩', '得分', '满分', '当前档位', '距下一档差距']
const FOCUS_COLUMNS = ['项目', '当前得分', '距下一档差距', '怎么练']
const WEEK_COLUMNS = ['星期', '内容', '分钟']
const WEEKDAYS = ['周一', '周二', '周三', '周四', '周五', '周六', '周日']

const RECEIPT_LINE =
  '本周完成情况（每天勾选）：□全部完成　□部分完成　□未完成　　　家长签字：＿＿＿＿＿＿＿＿　日期：＿＿＿＿＿＿'
const FOOTNOTE =
  '诚实脚注：反馈表由澜跃工作台按本地标准自动生成，成绩以学校正式公布为准；训练安排请结合孩子身体状况，不适即停。'

/** One printed page for a student's parents: where the child stands, what to practise, and a slip to sign. */
export function sprintSheetHtml(student: SheetStudent, context: SheetContext, world: SheetWorld): string {
  const lines = listOf(context.projects).map((project) => projectLine(project, student))
  // Scores rise along this list, so its last line, on which the week plan is built, is the highest
  // of the focus scores. With 5/10 and 8/10 the week is planned around the 8/10.
  const focus = focusLines(lines)
  return printedPage('sp-sheet', [
    head(student, context, localDate(world.clock)),
    element('h3', '一、本次成绩与差距'),
    referenceLine(student),
    scores(student, lines),
    element('h3', '二、最容易提分 · 优先抓'),
    focusTable(student, focus, world.findEngine),
    element('h3', '三、本周家庭配合'),
    weekPlan(student, focus.at(-1), world.findEngine),
    element('h3', '四、家长回执联'),
    table(WEEKDAYS, row(WEEKDAYS.map(() => '□'))),
    element('p', RECEIPT_LINE),
    element('small', FOOTNOTE),
  ])
}

function head({ name, className, gender }: SheetStudent, context: SheetContext, today: string): Content {
  const date = context.today || today
  const facts = { 学校: context.school, 班级: className, 姓名: name, 性别: gender, 生成日期: date }
  // An empty value gets the dash as well as a missing one, so the labels stay in place for filling
  // in by hand.
  const information = Object.entries(facts).map(([label, value]) => `${label}：${value || '—'}`)
  // The clock's date follows the sheet's own as a second choice, for a sheet date that cannot be
  // read as one.
  const countdown = countdownText(context.exam_date, [date, today])
  return [
    element('h2', `${name || '同学'} 同学体育中考冲刺反馈表`),
    context.standardName ? element('p', `换算标准：${context.standardName}`) : undefined,
    element('p', information.join('　')),
    countdown && element('p', countdown),
  ]
}

function referenceLine({ total_source, referenceTotal }: SheetStudent): Content {
  if (total_source !== 'reference_calculated') return undefined
  // A reference total of 0 is printed as 0; the words for a pending one stand in for null and
  // undefined.
  return element('p', `旧届参考合计：${referenceTotal ?? '待补齐'}；不作为正式总评。`)
}

function scores(student: SheetStudent, lines: readonly ProjectLine[]): Content {
  const total = totalText(student, lines)
  // A total can be known without any project, and then the table consists of its heads and the
  // closing row.
  if (lines.length === 0 && !total) return element('p', '暂无项目成绩。')
  // The comparison with null keeps a score of 0 visible as a number instead of a dash.
  const rows = lines.map(({ name, result, score, fullMark, percent, gap }) =>
    row([name, result, score === null ? '—' : element('b', score), fullMark, bandText(percent), gap]),
  )
  return [
    table(SCORE_COLUMNS, [rows, total && closingRow('总分', SCORE_COLUMNS.length, total)]),
    lines.some(({ project }) => project.estimated) ? element('p', ESTIMATED_NOTICE) : undefined,
  ]
}

function focusTable(student: SheetStudent, focus: readonly ProjectLine[], findEngine: FindEngine): Content {
  if (focus.length === 0) return element('p', '本批还没有可分析的项目成绩。')
  const rows = focus.map((line) => {
    // planText answers undefined for a missing engine, a failure and an empty plan alike, so this
    // one fallback covers them all.
    const plan = planText(findEngine, practiceOf(student, line)) ?? '按体育老师课堂安排练习'
    return row([element('b', line.name), `${line.score}/${line.fullMark}`, line.gap, plan])
  })
  return table(FOCUS_COLUMNS, rows)
}

function weekPlan(student: SheetStudent, target: ProjectLine | undefined, findEngine: FindEngine): Content {
  const days = target ? weekPlanRows(findEngine, practiceOf(student, target)) : []
  // Without a focus line the engine is not asked at all. Rows without content are already gone, so
  // a plan of empty days ends here too.
  if (!target || days.length === 0) return element('p', '如需家庭训练计划请在体质健康模块生成。')
  const rows = days.map(({ day, content, minutes }) => row([day, content, minutes]))
  const standing = `（当前 ${target.score}/${target.fullMark} 分）安排本周家庭练习：`
  return [element('p', '围绕 ', element('b', target.name), standing), table(WEEK_COLUMNS, rows)]
}

function practiceOf(student: SheetStudent, { project, percent }: ProjectLine): Practice {
  // A deduction has no percentage and counts as 0, which puts it in the weak tier however small
  // the loss was.
  return { project, student, percent: percent ?? 0 }
}
