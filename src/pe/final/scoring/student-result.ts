/*
 * Turns one student's scores into a total, a level and a written-out calculation. `resultOf` walks
 * the items in order and sends each score either to `missing` or through `traceOf`, whose
 * contributions are then summed. The caller supplies the items, scheme and level rule in one
 * `Totalling`, so a whole batch is measured alike. A gap in the scores or a pending configuration
 * withholds the total, but the trace of the usable scores is still returned.
 */
import { entryOf, type Fields, fieldsOf, trimmed } from '../../../kit/plain-data.ts'
import { type FinalItem, isInRange } from './item.ts'
import type { LegacyLevel } from './legacy-bands.ts'
import type { FinalScheme, SchemeLevel } from './scheme.ts'
import { numberOf, roundTo, sumOf } from './values.ts'

export type LevelName = LegacyLevel | SchemeLevel | '待配置权重'

/** What one score added to a total, and the arithmetic written out for the teacher. */
export interface TraceEntry {
  name: string
  score: number
  maxScore: number
  weight: number | null
  contribution: number
  expression: string
}

export interface StudentResult {
  /** The position in the input, from 1. */
  row: number
  id: string
  student_uid: string
  source: unknown
  name: string
  className: string
  scores: Fields
  /** Names of items without a score; a score out of range has `OUT_OF_RANGE` behind the name. */
  missing: string[]
  scoring_trace: TraceEntry[]
  /** Null while anything is missing: a missing score is never counted as 0. */
  total: number | null
  level: LevelName
}

/** What all students of a batch are totalled by. */
export interface Totalling {
  items: readonly FinalItem[]
  scheme: FinalScheme
  configurationPending: boolean
  /**
   * Also called with null, so it must have a level for a student whose total is pending.
   */
  levelOf(total: number | null): LevelName
}

export const OUT_OF_RANGE = '（超出范围）'

export function resultOf(student: Fields, row: number, totalling: Totalling): StudentResult {
  const { items, scheme, configurationPending, levelOf } = totalling
  // A copy of its own, so changing the result's scores leaves the student's object alone.
  // Out-of-range scores stay in it as entered.
  const scores = { ...fieldsOf(student['scores']) }
  const missing: string[] = []
  const trace: TraceEntry[] = []
  for (const item of items) {
    const score = numberOf(entryOf(scores, item.name))
    if (score === null) missing.push(item.name)
    else if (!isInRange(score, item)) missing.push(item.name + OUT_OF_RANGE)
    else trace.push(traceOf(score, item, totalling))
  }
  const sum = sumOf(trace.map(({ contribution }) => contribution))
  // Contributions are rounded once, after adding, so small errors do not pile up per item.
  // `levelOf` gets this rounded total: a legacy 84.96 is judged as 85.
  const total =
    missing.length > 0 || configurationPending ? null : roundTo(sum, scheme.mode === 'legacy' ? 1 : 6)
  return {
    row,
    id: trimmed(student['id']),
    student_uid: trimmed(student['student_uid']),
    source: student['source'] ?? null,
    name: trimmed(student['name']),
    className: trimmed(student['className']) || '未分班',
    scores,
    missing,
    scoring_trace: trace,
    total,
    level: configurationPending ? '待配置权重' : levelOf(total),
  }
}

function traceOf(score: number, item: FinalItem, { items, scheme }: Totalling): TraceEntry {
  const { mode, maxTotal } = scheme
  const maxScore = item.maxScore ?? 0
  // An unset weight calculates as 0, but the entry below keeps the null.
  const weight = item.weight ?? 0
  const rate = score / maxScore
  const entry = (contribution: number, expression: string) => ({
    name: item.name,
    score,
    maxScore,
    weight: item.weight,
    contribution,
    expression,
  })
  // For 85 out of 100 with weight 40, legacy adds 34. Percent with a full total of 50 adds 17, and
  // average over three items with a full total of 10 adds about 2.83. Each expression must mirror
  // its formula, since it is what the teacher reads.
  switch (mode) {
    case 'sum':
      return entry(score, `${score}`)
    case 'legacy':
      return entry(rate * weight, `${score} ÷ ${maxScore} × ${weight}`)
    case 'percent':
      return entry((rate * weight * maxTotal) / 100, `${score} ÷ ${maxScore} × ${weight} × ${maxTotal} ÷ 100`)
    case 'average':
      return entry((rate * maxTotal) / items.length, `${score} ÷ ${maxScore} × ${maxTotal} ÷ ${items.length}`)
  }
}
