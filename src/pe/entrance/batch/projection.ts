import { entryOf, isMap, listOf, setEntry, textOf } from '../../../kit/plain-data.ts'
import type { EntranceRecord, TotalSource } from '../record.ts'
import { numText } from '../scoring/numbers.ts'
import type { EntranceStandard } from '../standard.ts'
import type { RuleInterpreter } from '../total/rule-total.ts'
import { analyzeRecord } from '../total/student-total.ts'

/** The results that the computer stores with a record; `machine` goes into its `std_scores_machine`. */
export interface EntranceProjection {
  scores: Record<string, number>
  /** The scores that were computed from raw results, not typed. */
  machine: Record<string, true>
  project_missing: string[]
  rule_blocked: string[]
  rule_pending: string[]
  total: number | null
  calculation_total: number | null
  referenceTotal: number | null
  total_source: TotalSource | undefined
  max_score: number | null
  std_projected: true
}

type MachineKeys = Record<string, true> | 'all' | null

/** Which of a record's stored scores were computed; null when it says nothing about that. */
export function machineScoreKeys(record?: EntranceRecord | null): MachineKeys {
  const flags = record?.std_scores_machine
  if (isMap(flags)) {
    return Object.fromEntries(
      Object.entries(flags).flatMap(([id, set]) => (set ? [[id, true] as const] : [])),
    )
  }
  // What was booked from phone attempts had no way of getting a typed score.
  return record?.std_projected === true && Array.isArray(record.phone_attempts) ? 'all' : null
}

export function isMachineScore(machine: MachineKeys, projectId: string): boolean {
  return machine === 'all' || entryOf(machine, projectId) === true
}

/** The record with typed scores only, so that a corrected raw result takes effect at once. */
export function stripMachineScores(record: EntranceRecord): EntranceRecord {
  const machine = machineScoreKeys(record)
  if (!machine) return record
  const typed = Object.entries(record.scores ?? {}).filter(([id]) => !isMachineScore(machine, id))
  return { ...record, scores: Object.fromEntries(typed) }
}

/** Scores a record afresh. Null when that fails: the caller keeps the record for checking and guesses nothing. */
export function projectRecord(
  standard: EntranceStandard,
  record: EntranceRecord,
  interpreter?: RuleInterpreter | null,
): EntranceProjection | null {
  try {
    return projectionOf(standard, stripMachineScores(record), interpreter)
  } catch {
    return null
  }
}

function projectionOf(
  standard: EntranceStandard,
  record: EntranceRecord,
  interpreter: RuleInterpreter | null | undefined,
): EntranceProjection {
  const analyzed = analyzeRecord(standard, record, interpreter)
  const scores: Record<string, number> = {}
  const machine: Record<string, true> = {}
  for (const [id, score] of Object.entries(analyzed.scores)) {
    if (score === null) continue
    setEntry(scores, id, score)
    if (numText(entryOf(record.scores, id)) === null) setEntry(machine, id, true)
  }
  return {
    scores,
    machine,
    project_missing: listOf(analyzed.project_missing).map(textOf),
    rule_blocked: [...listOf(analyzed.rule_blocked)],
    rule_pending: [...listOf(analyzed.rule_pending)],
    total: analyzed.total,
    calculation_total: analyzed.calculation_total ?? null,
    referenceTotal: analyzed.referenceTotal ?? null,
    total_source: analyzed.total_source,
    max_score: analyzed.max_score,
    std_projected: true,
  }
}
