import { groupBy } from '../../../../kit/group-by.ts'
import { normalizeClass } from '../../../fitness/import/classes.ts'

export interface SchoolClass {
  /** Empty where the source knows only the name. */
  id: string
  name: string
}

type Choice = 'fitnessBatch' | 'against' | 'finalBatch' | 'standard' | 'test' | 'team' | 'sex' | 'date'

/** What the teacher chose. A choice that the records don't offer counts as none. */
export type Picks = { class?: SchoolClass | undefined } & Partial<Record<Choice, string>>

export interface Filter {
  label: string
  options: { label: string; chosen: boolean; picks: Picks }[]
}

/** Records that were narrowed, and the filter that did it. */
export interface Narrowed<Row> {
  filter: Filter
  keeps(row: Row): boolean
  /** The chosen option's words; empty for all. */
  chosen: string
}

const ALL = '全部'

function sameClass(a: SchoolClass, b: SchoolClass): boolean {
  return a.id && b.id ? a.id === b.id : spelled(a) === spelled(b)
}

/** One spelling for all sources: an imported workbook has "5年级3班" where the roster has "五年级3班". */
const spelled = ({ name }: SchoolClass) => normalizeClass(name)?.text ?? ''

/** A class that the records lack narrows nothing, and is named in `warnings`. */
export function byClass<Row>(
  rows: readonly Row[],
  classOf: (row: Row) => SchoolClass,
  wanted: SchoolClass | undefined,
): Narrowed<Row> & { warnings: string[] } {
  const classes = classesOf(rows.map(classOf))
  const found = wanted && classes.find((known) => sameClass(known, wanted))
  const labelOf = (known: SchoolClass) => {
    const namesakes = classes.filter(({ name }) => name === known.name)
    return (known.name || '未分班') + (namesakes.length > 1 ? `（${namesakes.indexOf(known) + 1}）` : '')
  }
  const options = classes.map((known) => ({
    label: labelOf(known),
    chosen: known === found,
    picks: { class: known },
  }))
  const all = { label: ALL, chosen: !found, picks: { class: undefined } }
  const lacking = wanted && !found && rows.length > 0
  return {
    filter: { label: '班级', options: options.length > 1 || lacking ? [all, ...options] : [] },
    keeps: (row) => !found || sameClass(classOf(row), found),
    chosen: options.find(({ chosen }) => chosen || options.length === 1)?.label ?? '',
    warnings: lacking
      ? [`这批资料里没有「${wanted.name || '未分班'}」的记录，下面是其中全部班级的统计。`]
      : [],
  }
}

function classesOf(named: SchoolClass[]): SchoolClass[] {
  const distinct = [...groupBy(named, (one) => (one.id ? `id:${one.id}` : `name:${spelled(one)}`)).values()]
  const classes = distinct.map(([first]) => first)
  return classes.filter((one) => one.id || !classes.some((other) => other.id && sameClass(one, other)))
}

/** Narrows by a value that rows may have, such as sex or date; offered only where they differ. */
export function byValue<Row>(
  rows: readonly Row[],
  { key, label, of, words = (value) => value }: ValueFilter<Row>,
  picks: Picks,
): Narrowed<Row> {
  const values = [...new Set(rows.map(of))].filter(Boolean).sort()
  const found = values.find((value) => value === picks[key])
  const options = ['', ...values].map((value) => ({
    label: value ? words(value) : ALL,
    chosen: value === (found ?? ''),
    picks: { [key]: value },
  }))
  return {
    filter: { label, options: values.length > 1 || found ? options : [] },
    keeps: (row) => !found || of(row) === found,
    chosen: found ? words(found) : '',
  }
}

interface ValueFilter<Row> {
  key: Choice
  label: string
  of(row: Row): string
  words?(value: string): string
}

const SEXES = new Map([
  ['1', '男生'],
  ['男', '男生'],
  ['2', '女生'],
  ['女', '女生'],
])

export function bySex<Row extends { gender?: unknown }>(rows: readonly Row[], picks: Picks): Narrowed<Row> {
  return byValue(
    rows,
    { key: 'sex', label: '性别', of: ({ gender }) => SEXES.get(String(gender)) ?? '' },
    picks,
  )
}

/** Exactly one of several, such as a batch: the picked one, else the last that has the class, else the last. */
export function oneOf<Item>(
  items: readonly Item[],
  { key, label, id, words, classes }: OneOfFilter<Item>,
  picks: Picks,
): { item: Item | undefined; filter: Filter } {
  const wanted = picks.class
  const item =
    items.find((known) => id(known) === picks[key]) ??
    items.filter((known) => wanted && classes(known).some((its) => sameClass(its, wanted))).at(-1) ??
    items.at(-1)
  const options = items.map((known) => ({
    label: words(known),
    chosen: known === item,
    picks: { [key]: id(known) },
  }))
  return { item, filter: { label, options: options.length > 1 ? options : [] } }
}

interface OneOfFilter<Item> {
  key: Choice
  label: string
  id(item: Item): string
  words(item: Item): string
  classes(item: Item): SchoolClass[]
}

/** The rows that every filter keeps. */
export function kept<Row>(rows: readonly Row[], filters: readonly Narrowed<Row>[]): Row[] {
  return rows.filter((row) => filters.every(({ keeps }) => keeps(row)))
}
