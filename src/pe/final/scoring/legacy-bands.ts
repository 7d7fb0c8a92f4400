import { fieldsOf } from '../../../kit/plain-data.ts'
import { LINE_KEYS, LINE_NAMES, type LineKey } from './level-lines.ts'
import { numberOf } from './values.ts'

/** The level lines of a batch without a scheme, whose total is out of 100. */
export type LegacyBands = Readonly<Record<LineKey, number>>

export type LegacyLevel = '优秀' | '良好' | '及格' | '待提升' | '待补录'

export const DEFAULT_BANDS: LegacyBands = Object.freeze({ excellent: 85, good: 75, pass: 60 })

const PAIRS = [
  ['excellent', 'good'],
  ['good', 'pass'],
  ['excellent', 'pass'],
] as const

/** The lines that count: a default for each unusable one, and all three defaults when they are out of order. */
export function normBands(bands: unknown): LegacyBands {
  const lineOf = (key: LineKey) => {
    const value = typedLine(bands, key)
    return value !== null && isPercent(value) ? value : DEFAULT_BANDS[key]
  }
  return strictlyFalling(lineOf) ?? { ...DEFAULT_BANDS }
}

/** Checks lines as a teacher types them; an empty field takes no part. */
export function validateBands(bands: unknown): { ok: true } | { ok: false; reason: string } {
  for (const key of LINE_KEYS) {
    const value = typedLine(bands, key)
    if (value !== null && !isPercent(value)) {
      return { ok: false, reason: `「${LINE_NAMES[key]}」线 ${value} 超出 0～100` }
    }
  }
  for (const [upper, lower] of PAIRS) {
    const high = typedLine(bands, upper)
    const low = typedLine(bands, lower)
    if (high !== null && low !== null && high <= low) {
      return { ok: false, reason: `${LINE_NAMES[upper]}线须大于${LINE_NAMES[lower]}线` }
    }
  }
  return { ok: true }
}

export function level(total: unknown, bands?: unknown): LegacyLevel {
  const value = numberOf(total)
  if (value === null) return '待补录'
  const lines = normBands(bands)
  const reached = LINE_KEYS.find((key) => value >= lines[key])
  return reached ? LINE_NAMES[reached] : '待提升'
}

/** How far a score is from the next line. No defaults are put in: unusable lines give a dash. */
export function gradeGapText(score: unknown, bands: unknown): string {
  const value = numberOf(score)
  const lines = strictlyFalling((key) => typedLine(bands, key) ?? Number.NaN)
  if (value === null || !lines) return '—'
  const next = LINE_KEYS.filter((key) => value < lines[key]).at(-1)
  if (!next) return '已达最高等第'
  // 85 − 84.95 comes out a hair below 0.05 and would read as no gap at all.
  const gap = Math.round((lines[next] - value) * 10 + 1e-9) / 10
  return `距「${LINE_NAMES[next]}」还差 ${gap} 分`
}

function strictlyFalling(lineOf: (key: LineKey) => number): LegacyBands | null {
  const lines = { excellent: lineOf('excellent'), good: lineOf('good'), pass: lineOf('pass') }
  return lines.excellent > lines.good && lines.good > lines.pass ? lines : null
}

function typedLine(bands: unknown, key: LineKey): number | null {
  return numberOf(fieldsOf(bands)[key])
}

function isPercent(value: number): boolean {
  return value >= 0 && value <= 100
}
