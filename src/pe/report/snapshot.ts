export type Cell = string | number | null | undefined

/** One figure of a card or a chart. */
export interface ReportItem {
  label?: string
  value?: Cell
  /** Cards only: a small line under the value. */
  note?: string
  /** Charts only: shown in place of the value. */
  display?: Cell
  tone?: 'good' | 'warn' | 'bad' | 'neutral'
}

export interface ReportSection {
  id?: string
  title?: string
  kind?: 'table' | 'status' | 'kpi' | 'chart' | 'bar' | 'svg' | 'text'
  columns?: readonly string[]
  rows?: readonly (readonly Cell[])[]
  items?: readonly ReportItem[]
  type?: 'donut' | 'pie' | 'line'
  /** A ready drawing: the only markup that a caller can hand in. */
  svg?: string
  paragraphs?: readonly string[]
  text?: string
}

/** All that a report shows. */
export interface ReportSnapshot {
  module?: string
  title?: string
  subtitle?: string
  generatedAt?: string
  toolbarNote?: string
  kpis?: readonly ReportItem[]
  warnings?: readonly string[]
  sections?: readonly ReportSection[]
  privacy?: string
  /** Names the teacher's stored notes, as the title does without it; null: notes are not stored. */
  notesStorageKey?: string | null
}
