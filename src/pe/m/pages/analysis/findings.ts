import { isSet, textOf } from '../../../../kit/plain-data.ts'
import type { DetailedMeta } from '../../../report/detailed/frame.ts'
import type { ReportSnapshot } from '../../../report/snapshot.ts'
import type { Filter } from './filters.ts'

/** What a business makes of a feed under the teacher's filters. */
export interface Reading {
  filters: Filter[]
  /** Said above the numbers, and written into reports. */
  warnings: string[]
  /** Nothing without records. */
  findings?: Findings | undefined
}

/** Something to read on the screen and to save: both are made from this, so their numbers are the same. */
export interface Story {
  title: string
  keyNumbers: KeyNumber[]
  sections: Section[]
}

export interface Findings extends Story {
  groups: Group[]
  /** One for each row, so that namesakes stay apart. */
  people: Person[]
  detailed?: ((meta: DetailedMeta) => ReportSnapshot | undefined) | undefined
}

export interface Person {
  name: string
  /** Tells namesakes apart. */
  note: string
  /** Has a stable id. */
  identified: boolean
  story(): Story
}

/** The records behind a number, as positions among the people. */
export interface Group {
  key: string
  label: string
  note: string
  rows: number[]
}

export type Tone = 'good' | 'warn' | 'bad' | 'neutral'

export interface KeyNumber {
  label: string
  value: string
  /** What it is counted out of. */
  basis: string
  /** The key of the group that a tap opens. */
  group?: string
  tone?: Tone | undefined
}

export interface Section {
  title: string
  note?: string | undefined
  blocks: Block[]
}

export type Cell = string | { text: string; mark: 'pending' | 'exempt' | 'bad' | 'up' | 'down' }

export interface Rate {
  label: string
  num: number
  den: number
}

export interface Bar {
  label: string
  value: number
  /** The value with its unit and denominator. */
  text: string
  tone?: Tone | undefined
}

export interface Scale {
  /** What the tallest column stands for. */
  max: number
  /** What a full track stands for. */
  whole: number
}

export interface Entry {
  title: string
  text: string
  tone?: Tone | undefined
}

export type Block =
  | { kind: 'text'; text: string }
  | { kind: 'rates'; rates: Rate[] }
  | ({ kind: 'chart'; label: string; bars: Bar[] } & Scale)
  | { kind: 'table'; columns: string[]; rows: Cell[][] }
  | { kind: 'entries'; entries: Entry[] }
  /** The records behind a figure: made when opened, and no part of a saved report. */
  | { kind: 'fold'; title: string; sections: () => Section[] }

export const text = (words: string): Block => ({ kind: 'text', text: words })

export const table = (columns: string[], rows: Cell[][]): Block => ({ kind: 'table', columns, rows })

export const entries = (list: Entry[]): Block => ({ kind: 'entries', entries: list })

export const fold = (title: string, ...blocks: (() => Block)[]): Block => ({
  kind: 'fold',
  title,
  sections: () => [{ title: '', blocks: blocks.map((make) => make()) }],
})

/** A value as text; a dash where there is none, never 0. */
export const shown = (value: unknown): string => (isSet(value) ? textOf(value) : '—')

export const pending = (words: string): Cell => ({ text: words, mark: 'pending' })

export const cellText = (cell: Cell): string => (typeof cell === 'string' ? cell : cell.text)

export const nameOf = (row: { name?: unknown }): string => textOf(row.name) || '姓名未提供'

export const joined = (...parts: unknown[]): string => parts.map(textOf).filter(Boolean).join(' · ')

export const percent = (num: number, den: number): string =>
  den > 0 ? `${Math.round((num / den) * 1000) / 10}%` : '—'

export const rateText = (num: number, den: number): string =>
  den > 0 ? `${percent(num, den)}（${num}/${den}）` : '—'

export const signed = (delta: number): string => (delta > 0 ? `+${delta}` : String(delta))

export const change = (delta: number): Cell =>
  delta === 0 ? '0' : { text: signed(delta), mark: delta > 0 ? 'up' : 'down' }

/** The positions of the rows that meet a condition. */
export function positions<Row>(rows: readonly Row[], meets: (row: Row) => unknown): number[] {
  return rows.map((row, at) => (meets(row) ? at : -1)).filter((at) => at >= 0)
}

/** Bars for counts that together are all there is. */
export function shares(
  label: string,
  counts: readonly (readonly [string, number, (Tone | undefined)?])[],
): Block {
  const total = counts.reduce((sum, [, count]) => sum + count, 0)
  const bars = counts.map(([name, value, tone]) => ({ label: name, value, text: `${value}/${total}`, tone }))
  const max = Math.max(1, ...bars.map(({ value }) => value))
  return { kind: 'chart', label, bars, max, whole: Math.max(1, total) }
}

export const DUPLICATE_STUDENT = '同一名学生在这批记录里出现了不止一次，统计按记录条数计算，请先核对原记录。'
