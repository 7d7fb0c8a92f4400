import { fieldsOf, isSet, listOf, textOf } from '../../../kit/plain-data.ts'
import type { Cell, ReportItem, ReportSection, ReportSnapshot } from '../snapshot.ts'

export interface DetailedMeta {
  /** Begins the title; the name of the business without it. */
  label?: string
  /** Only `true` shows names in place of row numbers. */
  includeNames?: boolean
  /** On the state of the data: demo, incomplete, cut short. */
  sourceNote?: string
}

/** What a business has to say; the rest is the same in every detailed report. */
export interface Findings {
  module: string
  rows: number
  valid: number
  pending: number
  unit: '人' | '人次'
  /** The sentence that says what the rates are counted over. */
  denominator: string
  kpis: ReportItem[]
  warnings: string[]
  sections: ReportSection[]
}

export function snapshotOf(findings: Findings, meta: unknown): ReportSnapshot {
  const { module, rows, valid, pending, unit, denominator } = findings
  const { label, includeNames, sourceNote } = fieldsOf(meta)
  const note = textOf(sourceNote)
  return {
    module,
    toolbarNote: '手机本机详细数据报告 · 未使用 AI',
    notesStorageKey: null,
    title: `${show(label, module)} · 详细数据报告`,
    subtitle: `本机生成 · 零 AI · 共 ${rows} 行；${denominator}。逐人明细按当前分析范围逐行列出，不截断。${note && ` ${note}`}`,
    privacy:
      includeNames === true
        ? '仅供教师在本机核对。已显式选择显示姓名；学号、身份 ID、手机号仍不写入报告，请谨慎保存和分享。'
        : '仅供教师在本机核对。默认以 R001 等行号代替姓名；不写入学号、身份 ID、手机号。',
    kpis: [
      { label: '范围内记录', value: `${rows} 条` },
      { label: '有效总评', value: `${valid} ${unit}` },
      { label: '待补/待核对', value: `${pending} ${unit}` },
      ...findings.kpis,
    ],
    warnings: note ? [...findings.warnings, `数据状态：${note}`] : findings.warnings,
    sections: findings.sections,
  }
}

export function table(id: string, title: string, columns: string[], rows: Cell[][]): ReportSection {
  return { id, kind: 'table', title, columns, rows }
}

export function overview(id: string, rows: Cell[][]): ReportSection {
  return table(id, '总体统计', ['项目', '人数或数值'], rows)
}

/** One record: the cells that name it, those of its total, and those of each of its items. */
export interface Person {
  name: unknown
  className: unknown
  total: string[]
  items: string[][]
}

/** The two tables that list everybody. A person's rows share their number. */
export function personTables(
  business: string,
  columns: { total: string[]; items: string[] },
  people: readonly Person[],
  meta: unknown,
): ReportSection[] {
  const named = fieldsOf(meta)['includeNames'] === true
  const who = ({ name, className }: Person, place: number) => {
    const number = `R${String(place + 1).padStart(3, '0')}`
    return [number, named ? show(name, number) : number, show(className, '未分班')]
  }
  const lead = ['行号', '姓名或匿名编号', '班级']
  return [
    table(
      `${business}-people`,
      `逐人总评 · 全量 ${people.length} 行`,
      [...lead, ...columns.total],
      people.map((person, place) => [...who(person, place), ...person.total]),
    ),
    table(
      `${business}-detail`,
      `逐人逐项原始与折算 · 全量 ${people.length} 行`,
      [...lead, ...columns.items],
      people.flatMap((person, place) => person.items.map((item) => [...who(person, place), ...item])),
    ),
  ]
}

/** What is missing stays visibly so; it never reads as 0. */
export const show = (value: unknown, placeholder = '—'): string =>
  isSet(value) ? textOf(value) : placeholder

/** A fraction as a rate with one decimal at most. */
export const pct = (fraction: unknown): string =>
  fraction == null ? '—' : `${Math.round(countOf(fraction) * 1000) / 10}%`

export const percentPoints = (points: unknown): string => (points == null ? '—' : `${textOf(points)}%`)

export const countOf = (value: unknown): number => Number(textOf(value)) || 0

export const textsOf = (list: unknown): string[] => listOf(list).map(textOf)
