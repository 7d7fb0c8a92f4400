import { fieldsOf } from '../../../../../kit/plain-data.ts'
import { PE_FINAL_UTILS } from '../../../../final/published/utils.ts'
import { convertUnder } from '../../../../final/scoring/convert-score.ts'
import { isInRange } from '../../../../final/scoring/item.ts'
import { LINE_KEYS, LINE_NAMES } from '../../../../final/scoring/level-lines.ts'
import { unitLabel as knownUnitLabel } from '../../../../final/scoring/units.ts'
import { numberOf, sumOf } from '../../../../final/scoring/values.ts'
import type { ScoreInputSpec } from '../../../score-entry/input/mount.ts'
import { durationSeconds } from '../../../score-entry/input/text.ts'
import { type Exam, type ExamItem, isDirect, isGraded } from '../work/exams.ts'

const MODE_WORDS = new Map<unknown, string>([
  ['sum', '各项得分相加'],
  ['percent', '按比例折算'],
  ['average', '各项先折算同量纲再平均'],
])

export const unitLabel = (unit: string): string => knownUnitLabel(unit) || unit

/** The number that a text stands for under the item's unit. */
export const readResult = (item: ExamItem, text: string): number | undefined =>
  PE_FINAL_UTILS.tryParseRawValue(text, item.unit)?.n

/** Why the text cannot be saved; empty when it can. A grade is whatever the teacher calls it. */
export function resultFault(item: ExamItem, text: string): string {
  if (isGraded(item) || readResult(item, text) !== undefined) return ''
  return `成绩格式不对，请输入数字——${PE_FINAL_UTILS.parseRawWhy(text, item.unit)}`
}

/** Full marks, where the result is a score and lies above them. */
export function exceeded(item: ExamItem, result: number): number | undefined {
  const { maxScore } = item.rules
  return isDirect(item) && maxScore !== null && result > maxScore ? maxScore : undefined
}

/** What to ask before an unusual result is saved; empty for a usual one. */
export function resultDoubt(item: ExamItem, text: string): string {
  const result = isGraded(item) ? undefined : readResult(item, text)
  if (result === undefined) return ''
  if (result < 0) return `成绩是负数（${text}），确定保存吗？`
  const most = exceeded(item, result)
  return most === undefined ? '' : `成绩 ${text} 超过满分 ${most}，确定保存吗？`
}

/** What the computer will make of a result, by the standard that the phone knows. */
export function previewScore(item: ExamItem, sex: string, result: number | string): number | undefined {
  if (isDirect(item)) return typeof result === 'number' && isInRange(result, item.rules) ? result : undefined
  const converted = convertUnder(item.rules, sex, result)
  return converted.ok ? converted.score : undefined
}

/** The typed text as the page reads it; empty while it reads as nothing. */
export function scorePreviewText(item: ExamItem, text: string): string {
  const result = isGraded(item) ? undefined : readResult(item, text)
  if (result === undefined) return ''
  return item.unit === 'minsec' ? durationSeconds(result) : `${result} ${unitLabel(item.unit)}`.trim()
}

export function keysFor({ unit }: ExamItem): ScoreInputSpec {
  const hint = unit ? `输入成绩（${unitLabel(unit)}）` : '输入成绩'
  return {
    ...((unit === 'count' || unit === 'ml') && { precision: 0 }),
    minuteSeconds: unit === 'minsec',
    negative: unit === 'cm',
    placeholder: unit === 'minsec' ? '分秒，如 3:38' : hint,
  }
}

/** How the exam's total is made, in one line. */
export function batchSchemeText({ items, scheme }: Exam): string {
  const marks = items.map(({ rules }) => rules.maxScore ?? 0)
  if (marks.some((most) => most <= 0)) return '成绩可登记，评分标准待设置；总评待配置。'
  if (!scheme) return '历史考试：按项目权重折算，总评满分 100 分；等级线按电脑端考试设置。'
  const { mode, maxTotal, bands } = fieldsOf(scheme)
  const total = mode === 'sum' ? sumOf(marks) : (numberOf(maxTotal) ?? 0)
  const lines = LINE_KEYS.flatMap((key) => {
    const { value, op } = fieldsOf(fieldsOf(bands)[key])
    return value === undefined ? [] : [`${LINE_NAMES[key]}${op === 'gt' ? '>' : '≥'}${value}`]
  })
  return [
    MODE_WORDS.get(mode) ?? '计分方式待核对',
    `总评满分 ${total > 0 ? total : '待核对'} 分`,
    lines.join(' / ') || '等级线未设置，暂不评等级',
  ].join(' · ')
}
