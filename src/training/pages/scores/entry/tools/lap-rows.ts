/*
 * Holds the rules for stored finishes: reading them with a check, packing them, and moving them
 * into the typed inputs. Nothing here writes to storage; callers get new values and save them
 * themselves.
 */
import * as v from 'valibot'
import { listOf, parseJson } from '../../../../../kit/plain-data.ts'
import { stopwatchScore } from '../../../../records/stopwatch-round.ts'
import { hasInput, type Inputs } from '../../typed-scores.ts'

const lapRow = v.object({
  lapId: v.pipe(v.string(), v.nonEmpty()),
  ms: v.pipe(v.number(), v.finite(), v.minValue(0)),
  athleteId: v.nullable(v.string()),
})
/**
 * Laps are assigned and dropped by `lapId`, so a repeated id would make one tap change two rows.
 */
const lapRows = v.pipe(
  v.array(lapRow),
  v.check((rows) => new Set(rows.map(({ lapId }) => lapId)).size === rows.length),
)

/** One finish that waits for its athlete, or for its way into the draft. */
export type ClassroomLapRow = v.InferOutput<typeof lapRow>

export function readLapRows(stored: string | null): readonly ClassroomLapRow[] {
  // Nothing stored means an empty list. Anything malformed throws instead of passing as empty, so
  // it cannot be mistaken for a session without laps.
  const rows = stored === null ? [] : parseJson(stored)
  if (!v.is(lapRows, rows)) throw new Error('冲线记录格式有误，原记录已保留')
  return rows
}

/** Null takes the list out of the vault. */
export const packLapRows = (rows: readonly ClassroomLapRow[]): string | null =>
  rows.length > 0 ? JSON.stringify(rows) : null

export const countUnassigned = (rows: readonly ClassroomLapRow[]): number =>
  rows.filter(({ athleteId }) => athleteId === null).length

/** Each listed athlete whose input is blank gets their first lap; all other laps remain. */
export function fillFromLaps(rows: readonly ClassroomLapRow[], typed: Inputs, listedIds: readonly string[]) {
  // `inputs` grows within the loop, so an athlete's second lap finds the first one there and
  // remains. Two laps of one blank athlete and one unassigned lap give `filled` 1 and two
  // remaining.
  let inputs = typed
  const remaining: ClassroomLapRow[] = []
  for (const row of rows) {
    const id = row.athleteId
    if (id === null || !listedIds.includes(id) || hasInput(inputs, id)) remaining.push(row)
    else inputs = { ...inputs, [id]: String(stopwatchScore(row.ms)) }
  }
  return { inputs, remaining, filled: rows.length - remaining.length }
}

export function sessionLabel(sessionId: string): string {
  if (sessionId.startsWith('local-')) return '未选择课次时的训练'
  // `plan:["p1","x",3]` reads 计划 p1 · 第 3 节; the middle element is passed over.
  const [planId, , sequence] = listOf(
    sessionId.startsWith('plan:') && parseJson(sessionId.slice('plan:'.length)),
  )
  return planId === undefined ? '临时训练' : `计划 ${planId} · 第 ${sequence} 节`
}
