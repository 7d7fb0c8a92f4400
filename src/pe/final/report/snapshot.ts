/*
 * Turns a finished analysis into a report made of plain data: warnings, key figures and an ordered
 * list of sections. One builder shapes each section, and small formatters at the end turn numbers
 * into text, with null shown as 暂无 so that a missing value is not mistaken for zero. Scores and
 * rates arrive already calculated; here they are worded, rounded or given a tone. The sections
 * take class and item summaries from the analysis, while the title and the AI text come from the
 * optional meta.
 */
import { trimmed } from '../../../kit/plain-data.ts'
import type { FinalAnalysis, FinalSummary, ItemStat } from '../scoring/analysis.ts'
import { criterionLabel, type FinalItem } from '../scoring/item.ts'
import { LINE_KEYS, LINE_NAMES } from '../scoring/level-lines.ts'
import { type FinalScheme, usesWeights } from '../scoring/scheme.ts'
import { unitLabel } from '../scoring/units.ts'
import { roundTo } from '../scoring/values.ts'

type Tone = 'good' | 'warn' | 'neutral' | 'bad'

interface Figure {
  label: string
  value: string
  tone?: Tone
}

interface Bar {
  label: string
  /**
   * The bare number behind the bar; the text in display can differ from it, as when there is no
   * rate.
   */
  value: number
  display: string
  tone: Tone
}

/**
 * The kind decides which other fields a section has, so a reader must check it before touching
 * items, rows or paragraphs.
 */
type Section = { id: string; title: string } & (
  | { kind: 'status'; items: Figure[] }
  | { kind: 'table'; columns: string[]; rows: string[][] }
  | { kind: 'bar'; items: Bar[] }
  | { kind: 'text'; paragraphs: string[] }
)

export interface ReportSnapshot {
  module: string
  title: string
  subtitle: string
  privacy: string
  warnings: string[]
  kpis: Figure[]
  sections: Section[]
}

export interface ReportMeta {
  title?: string
  /** The AI service's answer. */
  aiText?: string
  /** Set when that answer could not be had. */
  aiError?: unknown
}

const MODE_NAMES: Readonly<Record<FinalScheme['mode'], string>> = {
  legacy: '历史比例',
  sum: '各项得分相加',
  percent: '比例折算',
  average: '各项得分率平均',
}

/** The model of a report that may leave the teacher's device: classes and items, never a student. */
export function buildSnapshot(result: FinalAnalysis, meta?: ReportMeta | null): ReportSnapshot {
  const { mode, maxTotal } = result.scheme
  const sections = [classSection(result), itemSection(result), standardSection(result)]
  // Levels come first when there are level lines. Without them the section is left out, and
  // warningsOf says why the rates are missing.
  if (result.bands) sections.unshift(levelSection(result))
  if (meta?.aiText)
    sections.push({ id: 'ai', kind: 'text', title: 'AI 专业分析建议', paragraphs: [meta.aiText] })
  return {
    module: '期末成绩分析',
    title: trimmed(meta?.title) || '体育期末成绩分析报告',
    subtitle: `计分：${MODE_NAMES[mode]}；总评满分 ${maxTotal} 分。项目标准、学生成绩和班级对比的交互汇总`,
    privacy: '报告仅包含班级和项目汇总，不含学生姓名。学生明细只留在本地页面。',
    warnings: warningsOf(result, Boolean(meta?.aiError)),
    kpis: keyFigures(result.summary),
    sections,
  }
}

/**
 * The checks are independent, so several warnings can stand together: 3 pending students, no valid
 * one and no level lines give three.
 */
function warningsOf({ summary, bands }: FinalAnalysis, aiFailed: boolean): string[] {
  const warnings: string[] = []
  if (summary.pending > 0) {
    warnings.push(`有 ${summary.pending} 名学生存在缺项或超出范围的成绩，已标记待补录，未当作 0 分。`)
  }
  if (summary.valid === 0) warnings.push('当前没有项目齐全的学生成绩，暂时不计算总评比率。')
  // Either no lines at all or a missing excellent or pass line is reported, not both. Other
  // missing lines raise no warning.
  if (!bands) {
    warnings.push('尚未设置等级线，优秀率和及格率暂不计算。')
  } else if (bands.excellent === undefined || bands.pass === undefined) {
    warnings.push('只统计已设置等级线对应的等级率；未设置的率显示暂无。')
  }
  if (aiFailed) warnings.push('本次 AI 分析未生成，HTML 报告中的数字统计不受影响。')
  return warnings
}

/**
 * Both rates are fractions here, unlike the item rates, so 0.9 means 90%. A missing pass rate
 * counts as 0 for its tone and shows as warn, whereas a missing excellent rate is neutral.
 */
function keyFigures({ total, valid, pending, average, excellentRate, passRate }: FinalSummary): Figure[] {
  return [
    { label: '学生数', value: people(total) },
    { label: '有效总评', value: people(valid), tone: valid > 0 ? 'good' : 'warn' },
    { label: '平均分', value: points(average) },
    { label: '优秀率', value: share(excellentRate), tone: excellentRate === null ? 'neutral' : 'good' },
    { label: '及格率', value: share(passRate), tone: (passRate ?? 0) >= 0.9 ? 'good' : 'warn' },
    pendingFigure(pending),
  ]
}

function pendingFigure(pending: number): Figure {
  return { label: '待补录', value: people(pending), tone: pending > 0 ? 'warn' : 'good' }
}

function levelSection({ summary, bands, scheme }: FinalAnalysis): Section {
  // The label is also the key into summary.counts, so a changed wording must change in both
  // places.
  const figure = (label: keyof FinalSummary['counts'], tone: Tone): Figure => ({
    label,
    value: people(summary.counts[label]),
    tone,
  })
  // Lines that are not set get no figure, since a count of 0 would read as if nobody had reached
  // them.
  const lines = LINE_KEYS.filter((key) => bands?.[key] !== undefined)
  return {
    id: 'levels',
    kind: 'status',
    title: '等级分布',
    items: [
      ...lines.map((key) => figure(LINE_NAMES[key], key === 'pass' ? 'neutral' : 'good')),
      figure(scheme.mode === 'legacy' ? '待提升' : '未达已设等级', 'neutral'),
      pendingFigure(summary.pending),
    ],
  }
}

function classSection({ classStats }: FinalAnalysis): Section {
  return {
    id: 'classes',
    kind: 'table',
    title: '班级汇总',
    columns: ['班级', '有效成绩', '待补录', '平均分'],
    rows: classStats.map((stat) => [
      stat.className,
      people(stat.valid),
      people(stat.pending),
      points(stat.average),
    ]),
  }
}

function itemSection({ itemStats }: FinalAnalysis): Section {
  return { id: 'items', kind: 'bar', title: '项目得分率', items: itemStats.map(barOf) }
}

/**
 * With no rate the bar has length 0 but reads 暂无 in a neutral tone; a real rate of 0 reads 0% and
 * is bad.
 */
function barOf({ name, averageRate }: ItemStat): Bar {
  return { label: name, value: averageRate ?? 0, display: percent(averageRate), tone: rateTone(averageRate) }
}

/**
 * Works on percentages, not fractions: 85 is good, 84 and 60 are warn, 59 is bad.
 */
function rateTone(rate: number | null): Tone {
  if (rate === null) return 'neutral'
  if (rate >= 85) return 'good'
  return rate >= 60 ? 'warn' : 'bad'
}

function standardSection({ items, scheme }: FinalAnalysis): Section {
  return {
    id: 'standards',
    kind: 'table',
    title: '项目与评分标准',
    columns: ['项目', '类型', '满分', '权重'],
    rows: items.map((item) => [
      item.name,
      kindOf(item),
      points(item.maxScore),
      usesWeights(scheme.mode) ? percent(item.weight) : '不使用',
    ]),
  }
}

/**
 * Graded items go by words, so their unit is left off even when one is set.
 */
function kindOf(item: FinalItem): string {
  const label = criterionLabel(item)
  return item.unit && item.criterion !== 'graded' ? `${label}·${unitLabel(item.unit)}` : label
}

const people = (count: number) => `${count} 人`
const points = (score: number | null) => (score === null ? '暂无' : `${score} 分`)
const percent = (value: number | null) => (value === null ? '暂无' : `${value}%`)
/**
 * Takes a fraction, where percent takes a number that is already a percentage: 0.856 becomes
 * 85.6%.
 */
const share = (fraction: number | null) => percent(fraction === null ? null : roundTo(fraction * 100, 1))
