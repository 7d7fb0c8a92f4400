import { fieldsOf, isSet, textOf } from '../../../../../kit/plain-data.ts'

export interface SavedAnalysisReport {
  id: string
  /** The business: `fitness`, `final`, `entrance` or `team`. */
  kind: string
  title: string
  /** Label and value, in the order in which they are shown. */
  scope: object
  content: string
  /** The exports read `kpis` (each `label` and `value`) and `sourceEvidence.demo`. */
  meta: object
  /** ISO 8601, in UTC. */
  at: string
  owner: { accountId: string; workspaceId: string }
}

const BUSINESSES = new Map([
  ['fitness', '体质健康'],
  ['final', '期末成绩'],
  ['entrance', '体育中考'],
  ['team', '训练'],
])

/** The report as its text file holds it. */
export function buildText(report: SavedAnalysisReport): string {
  return [
    '澜跃·成绩分析报告',
    ...(isDemo(report) ? ['演示数据 · 虚构样例，不能用于真实学生评价。'] : []),
    `业务：${BUSINESSES.get(report.kind) ?? report.kind}`,
    `标题：${report.title}`,
    `生成时间：${savedAt(report)}`,
    ...scopeTexts(report).map((text) => `范围·${text}`),
    '',
    report.content,
    '',
    '—— 本报告由本机数据生成，未使用 AI；数字与口径以生成时数据为准。',
  ].join('\n')
}

export function isDemo({ meta }: SavedAnalysisReport): boolean {
  return fieldsOf(fieldsOf(meta)['sourceEvidence'])['demo'] === true
}

/** Day and minute, in UTC as stored. */
export function savedAt({ at }: SavedAnalysisReport): string {
  return at.replace('T', ' ').slice(0, 16)
}

export function scopeTexts({ scope }: SavedAnalysisReport): string[] {
  return Object.entries(fieldsOf(scope))
    .filter(([, value]) => isSet(value))
    .map(([label, value]) => `${label}：${textOf(value)}`)
}

export function fileNameOf({ kind, at }: SavedAnalysisReport, ending: 'txt' | 'png'): string {
  return `澜跃分析-${kind}-${at.slice(0, 10)}.${ending}`
}
