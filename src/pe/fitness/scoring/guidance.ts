import {
  entriesOf,
  ITEM_DIR,
  ITEM_UNIT_CN,
  type ItemKey,
  type MeasuredItem,
  MS_LOOKUP_ITEMS,
  type Scheme,
  type Sex,
  UNITS,
} from '../items.ts'
import { type FitnessRecord, sexOf } from '../record.ts'
import { toTenth } from '../rounding.ts'
import { PE_DERIVE } from '../tables/derive-data.ts'
import { getLookup, type StoredTables } from '../tables/lookup-tables.ts'
import type { Ladder } from './ladder-score.ts'
import { weightsOf } from './weighing.ts'

type Missing = null | undefined

export interface Shortfall {
  item: MeasuredItem
  /** The passing line in the table's unit. */
  line: number
  delta: number
  unit: string
  text: string
}

/** How far a result is from the passing line; null when it passes or cannot be told. */
export function shortfall(
  item: MeasuredItem,
  raw: number | Missing,
  tables: StoredTables | Missing,
  grade: number,
  gender?: Sex | 0 | null,
  options: { fixed?: boolean } = {},
): Shortfall | null {
  const all = options.fixed ? tables : getLookup(tables)
  const gap = gapTo(60, item, raw, all?.[gender || 1]?.[grade]?.[item])
  if (!gap) return null
  const delta = tenthsShort(gap.size)
  const unit = UNITS[item] === 'ms' ? 's' : UNITS[item]
  const text = `${ITEM_DIR[item] === 'lower' ? '再快 ' : '再+'}${delta}${unit} 达及格`
  return { item, line: gap.line, delta, unit, text }
}

export interface NextBand {
  target: 60 | 80 | 90 | 100
  label: string
  delta: number
  unit: string
  text: string
}

/** How far a result is from the next grade band; null when there is none or the score contradicts the table. */
export function gapToNext(
  item: MeasuredItem,
  raw: number | Missing,
  score: number | Missing,
  tables: StoredTables | Missing,
  grade: number,
  gender?: Sex | 0 | null,
): NextBand | null {
  if (score == null || raw == null) return null
  if (score >= 90) {
    const earnsBonus = item === 'rope_skip_1min' && grade >= 1 && grade <= 6
    return earnsBonus
      ? { target: 100, label: '优秀', delta: 0, unit: '个', text: '已优秀，可冲跳绳加分' }
      : null
  }
  const { target, label } = nextBand(score)
  const gap = gapTo(target, item, raw, getLookup(tables)[gender || 1][grade]?.[item])
  if (!gap) return null
  const unit = ITEM_UNIT_CN[item]
  const delta = unit === '个' ? stepsUp(gap.size) : stepsUp(gap.size * 10) / 10
  const text = `${ITEM_DIR[item] === 'lower' ? '再快' : '再多'} ${delta} ${unit} 到${label}`
  return { target, label, delta, unit, text }
}

function nextBand(score: number): Pick<NextBand, 'target' | 'label'> {
  if (score >= 80) return { target: 90, label: '优秀' }
  return score >= 60 ? { target: 80, label: '良好' } : { target: 60, label: '及格' }
}

/** The easiest result that earns a score, and how far off a result is, in shown units. */
function gapTo(target: number, item: MeasuredItem, raw: number | Missing, ladder: Ladder | undefined) {
  const lines = ladder?.filter(([, score]) => score >= target).map(([threshold]) => threshold) ?? []
  if (raw == null || !lines.length) return null
  const lower = ITEM_DIR[item] === 'lower'
  const line = lower ? Math.max(...lines) : Math.min(...lines)
  if (lower ? raw <= line : raw >= line) return null
  return { line, size: Math.abs(line - raw) / (MS_LOOKUP_ITEMS.has(item) ? 1000 : 1) }
}

/** Rounds up, at least to 1. Binary residue of a subtraction must not cost a student a step. */
const stepsUp = (steps: number) => Math.max(1, Math.ceil(Number(steps.toFixed(6))))

/** A distance to show, with one decimal. A miss by a hundredth must not read as 0. */
const tenthsShort = (distance: number) => Math.max(toTenth(distance), 0.1)

export interface Band6 {
  key: 'ex' | 'good' | 'toGood' | 'pass' | 'toPass' | 'fail'
  label: string
  tone: 'good' | 'warn' | 'neutral' | 'bad'
  foot: string
}

/** A total in six bands, gentler near the lines. For guidance only: official grades stay the four. */
export function band6Of(score: number | Missing): Band6 | null {
  if (score == null) return null
  if (score >= 90) return { key: 'ex', label: '优秀', tone: 'good', foot: '' }
  if (score >= 80) return { key: 'good', label: '良好', tone: 'good', foot: '' }
  if (score >= 70) {
    const foot = `距良好线还差 ${tenthsShort(80 - score)} 分`
    return { key: 'toGood', label: '待提升至良好', tone: 'warn', foot }
  }
  if (score >= 60) return { key: 'pass', label: '及格', tone: 'neutral', foot: '' }
  if (score >= 45) {
    const foot = `距国家及格线还差 ${tenthsShort(60 - score)} 分（此段官方口径为不及格，请抓紧补弱）`
    return { key: 'toPass', label: '待提升至及格', tone: 'warn', foot }
  }
  return { key: 'fail', label: '不及格', tone: 'bad', foot: '' }
}

export const DIM_MAP = {
  speed: ['run_50m_s'],
  endurance: ['shuttle_run_50x8_ms', 'run_800m_ms', 'run_1000m_ms'],
  strength: ['standing_long_jump_cm', 'situps_1min', 'pull_up'],
  flexibility: ['sit_and_reach_cm'],
  agility: ['rope_skip_1min', 'football_dribble_20m_s'],
} as const satisfies Record<string, readonly MeasuredItem[]>

export type Dimension = keyof typeof DIM_MAP

export const DIM_CN: Readonly<Record<Dimension, string>> = {
  speed: '速度',
  endurance: '耐力',
  strength: '力量',
  flexibility: '柔韧',
  agility: '灵敏协调',
}

/** A student's average score in each physical quality that was tested. */
export function dimsOf(
  record: FitnessRecord | Missing,
): { dim: Dimension; name: string; score: number; items: MeasuredItem[] }[] {
  return entriesOf(DIM_MAP).flatMap(([dim, keys]: [Dimension, readonly MeasuredItem[]]) => {
    const scored = keys.flatMap((item) => {
      const score = record?.items?.[item]?.score
      return score == null ? [] : [{ item, score }]
    })
    if (!scored.length) return []
    const average = scored.reduce((sum, { score }) => sum + score, 0) / scored.length
    return [{ dim, name: DIM_CN[dim], score: toTenth(average), items: scored.map(({ item }) => item) }]
  })
}

/** An item's weight in a total: 0 when it does not count there, null when there is no such total. */
export function weightOf(
  grade: number,
  gender: FitnessRecord['gender'],
  item: ItemKey,
  scheme?: Scheme | null,
): number | null {
  const schemes = PE_DERIVE.weights[grade]
  const weights = (scheme && schemes?.[scheme]) ?? schemes?.single ?? schemes?.national
  if (!weights) return null
  if (!('male' in weights)) return weights[item] ?? 0
  const sex = sexOf(gender)
  return sex === null ? null : (weightsOf(weights, sex)[item] ?? 0)
}
