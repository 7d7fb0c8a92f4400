/*
 * Times the scoring of 2,000 generated fitness records, and lends its students and its pair of
 * functions to the measure without history. `students` builds the records, this measure adds score
 * metadata to each, and `scoringOf` keeps the batch as text. Each run parses that text anew, so it
 * can't meet anything that an earlier run left in its records.
 */
import { createScoreMeta } from '../../../src/pe/fitness/batch/score-provenance.ts'
import { FitCore } from '../../../src/pe/fitness/fitness-core.ts'
import type { ItemKey } from '../../../src/pe/fitness/items.ts'
import type { FitnessRecord } from '../../../src/pe/fitness/record.ts'
import type { CodeMeasure, Work } from '../../measure.ts'

const STUDENTS = 2000

/** Reading, completing and totalling a school's batch as an import leaves it, against reading it alone. */
const fitnessBatch: CodeMeasure = {
  of: `fitness batch of ${STUDENTS}`,
  limit: { times: 3 },
  prepare() {
    const batch = students()
    for (const record of batch) record._scoreMeta = createScoreMeta(record, 'exact-file')
    return scoringOf(batch)
  },
}

export default fitnessBatch

export function students(): FitnessRecord[] {
  return Array.from({ length: STUDENTS }, (_, i) => student(i))
}

export function scoringOf(batch: readonly FitnessRecord[]): Work {
  const text = JSON.stringify(batch)
  return {
    run: () => FitCore.autoScoreBatch(JSON.parse(text)),
    reference: () => JSON.parse(text),
  }
}

/** What a student of middling form reaches, and how far others are from it. */
const RESULTS: Partial<Record<ItemKey, readonly [middle: number, spread: number]>> = {
  height_cm: [140, 20],
  weight_kg: [36, 12],
  vital_capacity_ml: [2200, 900],
  run_50m_s: [9.6, 1.5],
  sit_and_reach_cm: [9, 9],
  rope_skip_1min: [100, 60],
  situps_1min: [32, 15],
  shuttle_run_50x8_ms: [115_000, 15_000],
  standing_long_jump_cm: [190, 40],
  pull_up: [7, 6],
  run_1000m_ms: [270_000, 45_000],
  run_800m_ms: [240_000, 35_000],
}

function student(i: number): FitnessRecord {
  const grade = 1 + (i % 12)
  const class_text = `${grade}年级${1 + (i % 8)}班`
  const items: FitnessRecord['items'] = {}
  for (const item of ['height_cm', 'weight_kg', ...(FitCore.EXPECTED[grade] ?? [])] as const) {
    const [middle, spread] = RESULTS[item] ?? []
    // Items without an entry in the table above are left out of the record.
    if (middle === undefined || spread === undefined) continue
    // The sine keeps results within `spread` of the middle and makes the same batch each time. For
    // student 0 the height is 140 + 20 × sin(9), which rounds to 148.
    items[item] = { raw: Math.round(middle + spread * Math.sin(i * 7 + item.length)) }
  }
  return {
    gender: i % 2 ? 1 : 2,
    grade,
    class_text,
    match: { name: `学生${i}` },
    items,
    total: { single: {}, national: {}, city: {} },
    flags: [],
  }
}
