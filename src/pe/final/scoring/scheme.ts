import { fieldsOf, isMap, listOf } from '../../../kit/plain-data.ts'
import {
  areInOrder,
  areReachable,
  type LevelLine,
  type LevelLines,
  LINE_KEYS,
  LINE_NAMES,
  reaches,
  setLines,
} from './level-lines.ts'
import { StandardError } from './standard-error.ts'
import { numberOf, roundTo, sumOf } from './values.ts'

/** The modes that can be stored. A batch without a scheme is "legacy". */
export const SCHEME_MODES = ['sum', 'percent', 'average'] as const

export type SchemeMode = (typeof SCHEME_MODES)[number]

/** How item scores add up to a total, and where its level lines lie. */
export interface FinalScheme {
  mode: SchemeMode | 'legacy'
  maxTotal: number
  /** Null when no line is set. A legacy batch keeps its lines apart. */
  bands: LevelLines | null
}

export type SchemeLevel = '优秀' | '良好' | '及格' | '未达已设等级' | '待设置等级' | '待补录'

/** A stored scheme under these items; throws a `StandardError` when it cannot hold. */
export function normalizeScheme(items: unknown, scheme?: unknown): FinalScheme {
  if (!scheme) return { mode: 'legacy', maxTotal: 100, bands: null }
  const stored = fieldsOf(scheme)
  const mode = SCHEME_MODES.find((known) => known === stored['mode'])
  if (!mode) throw new StandardError('invalid-scheme')
  const maxTotal = mode === 'sum' ? fullScoreOf(items) : numberOf(stored['maxTotal'])
  if (maxTotal === null || maxTotal <= 0) throw new StandardError('invalid-max-total')
  return { mode, maxTotal, bands: readLines(stored['bands'] ?? {}, maxTotal) }
}

/** Whether totals of this mode need weights that add up to 100. */
export function usesWeights(mode: FinalScheme['mode']): boolean {
  return mode === 'legacy' || mode === 'percent'
}

export function schemeLevel(total: unknown, scheme?: Pick<FinalScheme, 'bands'> | null): SchemeLevel {
  const value = numberOf(total)
  if (value === null) return '待补录'
  const lines = setLines(scheme?.bands)
  if (lines.length === 0) return '待设置等级'
  const reached = lines.find((line) => reaches(value, line))
  return reached ? LINE_NAMES[reached.key] : '未达已设等级'
}

/** How far a score is from the next line that is set. */
export function schemeGradeGapText(score: unknown, scheme?: Pick<FinalScheme, 'bands'> | null): string {
  const value = numberOf(score)
  const lines = setLines(scheme?.bands)
  if (value === null || lines.length === 0) return '—'
  const next = lines.filter((line) => !reaches(value, line)).at(-1)
  if (!next) return '已达最高已设等级'
  const name = LINE_NAMES[next.key]
  if (value === next.value) return `须超过 ${next.value} 分才达「${name}」`
  const verb = next.op === 'gt' ? '超过' : '达到'
  return `距「${name}」${verb} ${next.value} 分还差 ${roundTo(next.value - value, 1)} 分`
}

function fullScoreOf(items: unknown): number {
  return sumOf(listOf(items).map((item) => numberOf(fieldsOf(item)['maxScore'])))
}

function readLines(bands: unknown, maxTotal: number): LevelLines | null {
  if (!isMap(bands)) throw new StandardError('invalid-bands')
  const present = LINE_KEYS.filter((key) => Object.hasOwn(bands, key))
  if (present.length < Object.keys(bands).length) throw new StandardError('invalid-bands')
  const lines: LevelLines = Object.fromEntries(present.map((key) => [key, readLine(bands[key])]))
  if (!areReachable(lines, maxTotal) || !areInOrder(lines)) throw new StandardError('invalid-bands')
  return present.length > 0 ? lines : null
}

function readLine(line: unknown): LevelLine {
  const { value, op } = isMap(line) ? line : { value: line, op: 'gte' }
  const number = numberOf(value)
  if (number === null || number < 0 || (op !== 'gte' && op !== 'gt')) throw new StandardError('invalid-bands')
  return { value: number, op }
}
