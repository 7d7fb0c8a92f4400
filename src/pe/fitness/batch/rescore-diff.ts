import { entriesOf, type ItemKey } from '../items.ts'
import { type FitnessRecord, personOf } from '../record.ts'
import { scoreByTable } from '../scoring/ladder-score.ts'
import { getLookup, type StoredTables } from '../tables/lookup-tables.ts'

export interface ScoreDiff {
  name: string
  cls: string
  item: ItemKey
  raw: number
  /** The score that the file brought, and the one that the tables give. */
  scoreIn: number
  scoreCalc: number
}

export type RescoreDiff =
  { ok: true; diffs: ScoreDiff[]; n: number } | { ok: false; msg: string; diffs: []; n: 0 }

/** Smaller differences come from rounding in files. */
const TOLERANCE = 0.5

/**
 * Where a file's item scores disagree with the tables, largest difference first; `n` counts the results
 * compared. The records are of one sex and grade. With `fixed`, the tables hold as they are given.
 */
export function rescoreDiff(
  records: readonly FitnessRecord[],
  tables: StoredTables | null | undefined,
  grade?: number | null,
  gender?: 1 | 2 | null,
  options: { fixed?: boolean } = {},
): RescoreDiff {
  const year = grade ?? records[0]?.grade
  const all: StoredTables | null | undefined = options.fixed ? tables : getLookup(tables)
  const table = all?.[gender ?? 1]?.[year ?? 0]
  if (!table) return { ok: false, msg: `查分表缺失（年级 ${year}）`, diffs: [], n: 0 }
  const diffs: ScoreDiff[] = []
  let n = 0
  for (const record of records) {
    for (const [item, ladder] of entriesOf(table)) {
      const value = record.items?.[item]
      if (value?.raw == null) continue
      n += 1
      const scoreIn = value.score
      const scoreCalc = scoreByTable(ladder, value.raw)?.score
      if (scoreIn == null || scoreCalc == null || Math.abs(scoreIn - scoreCalc) <= TOLERANCE) continue
      diffs.push({ ...personOf(record), item, raw: value.raw, scoreIn, scoreCalc })
    }
  }
  const size = (diff: ScoreDiff) => Math.abs(diff.scoreIn - diff.scoreCalc)
  return { ok: true, diffs: diffs.sort((a, b) => size(b) - size(a)), n }
}
