/*
 * Pairs the students of two batches and measures how their totals moved. batchCompare indexes the
 * second batch by key, looks up each student of the first in it, and lets rowOf work out the
 * difference. The counts, the average and both short lists are then taken from those rows.
 * Students found in one batch alone are dropped.
 */
import { listOf, textOf } from '../../../kit/plain-data.ts'
import { normClass } from '../../class-key.ts'
import { toTenth } from '../../fitness/rounding.ts'
import type { EntranceRecord } from '../record.ts'
import { numbersOf, numText, roundedMean } from '../scoring/numbers.ts'

type Student = Pick<EntranceRecord, 'name' | 'className' | 'gender' | 'total'>

/**
 * Name, class and gender come from the first batch, also when the second spells the class
 * differently.
 */
export interface ComparedRow {
  name: string | undefined
  className: string | undefined
  gender: string | undefined
  a: number | null
  b: number | null
  /** Null when either total is missing. */
  delta: number | null
}

export interface BatchComparison {
  /** Largest gain first; those without a delta last. */
  rows: ComparedRow[]
  up: number
  down: number
  flat: number
  matched: number
  avgDelta: number | null
  top: ComparedRow[]
  /** The largest loss comes last. */
  bottom: ComparedRow[]
}

const TOP_GAINS = 10
const BOTTOM_LOSSES = 5
/**
 * Stands in for a missing delta while sorting, so it has to lie below every real one.
 */
const NO_DELTA = -999

/** How the students who are in both batches have changed from the first to the second. */
export function batchCompare<T extends Student>(
  studentsA: readonly T[] | null | undefined,
  studentsB: readonly T[] | null | undefined,
  keyOf?: ((student: T) => unknown) | null,
): BatchComparison {
  const pairingKey = (student: T) => (keyOf ? String(keyOf(student)) : classAndName(student))
  // If a key occurs twice in the second batch, the later student replaces the earlier one. Twins
  // in the first batch would both be paired with that same partner.
  const later = new Map(listOf(studentsB).map((student) => [pairingKey(student), student]))
  const rows = listOf(studentsA).flatMap((student) => {
    const partner = later.get(pairingKey(student))
    return partner ? rowOf(student, partner) : []
  })
  const deltas = numbersOf(rows.map((row) => row.delta))

  // Has to come before the filters: `top` is cut from the front of this order and `bottom` from
  // its end.
  rows.sort((x, y) => (y.delta ?? NO_DELTA) - (x.delta ?? NO_DELTA))
  const gains = rows.filter((row) => (row.delta ?? 0) > 0)
  // A null delta counts as neither gain nor loss, nor as flat, because `flat` starts from the real
  // deltas: 4 of them with 1 up and 2 down leave 1.
  const losses = rows.filter((row) => (row.delta ?? 0) < 0)
  return {
    rows,
    up: gains.length,
    down: losses.length,
    flat: deltas.length - gains.length - losses.length,
    matched: rows.length,
    avgDelta: roundedMean(deltas, toTenth),
    top: gains.slice(0, TOP_GAINS),
    bottom: losses.slice(-BOTTOM_LOSSES),
  }
}

function classAndName({ className, name }: Student): string {
  return `${normClass(className)}|${textOf(name).trim()}`
}

function rowOf({ name, className, gender, total }: Student, later: Student): ComparedRow {
  const a = numText(total)
  const b = numText(later.total)
  // Rounding comes before the sign is judged, so a change from 20 to 20.04 is 0 and counts as
  // flat.
  return { name, className, gender, a, b, delta: a === null || b === null ? null : toTenth(b - a) }
}
