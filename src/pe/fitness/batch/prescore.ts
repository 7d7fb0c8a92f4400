import { entriesOf, type ItemKey } from '../items.ts'
import { type FitnessRecord, personOf, sexOf } from '../record.ts'
import { scoreByTable } from '../scoring/ladder-score.ts'
import { isScorable } from '../scoring/plausibility.ts'
import { getLookup, type StoredTables } from '../tables/lookup-tables.ts'
import { writeItemScore } from './auto-score.ts'
import { derivedScoreSource, preflightScoreMeta } from './score-provenance.ts'

export interface ScoreSuggestion {
  rec: FitnessRecord
  item: ItemKey
  raw: number
  scoreCalc: number
  name: string
  cls: string
}

export interface Prescore {
  rows: ScoreSuggestion[]
  /** Writes the suggestions that still hold and gives their number. */
  apply(): number
}

/** Suggests scores for results without one. Nothing changes before `apply`. */
export function prescoreMissing(
  records: readonly FitnessRecord[] | null | undefined,
  stored?: StoredTables | null,
): Prescore {
  const tables = getLookup(stored)
  const all = records ?? []

  const tableOf = (record: FitnessRecord) => {
    const sex = sexOf(record.gender)
    return sex === null ? {} : (tables[sex][record.grade ?? 0] ?? {})
  }

  /** The score that an item should have by now, or nothing when it has one or may not be scored. */
  const suggest = (rec: FitnessRecord, item: ItemKey): ScoreSuggestion | undefined => {
    const value = rec.items?.[item]
    if (value?.raw == null || value.score != null || !isScorable(item, value)) return undefined
    const scored = scoreByTable(tableOf(rec)[item], value.raw)
    return scored ? { rec, item, raw: value.raw, scoreCalc: scored.score, ...personOf(rec) } : undefined
  }

  const rows = all.flatMap((rec) => entriesOf(tableOf(rec)).flatMap(([item]) => suggest(rec, item) ?? []))
  return {
    rows,
    apply() {
      preflightScoreMeta(all)
      const source = derivedScoreSource()
      let written = 0
      for (const { rec, item } of rows) {
        // The record may have changed since the preview: what is written is what holds now.
        const current = suggest(rec, item)
        if (!current) continue
        writeItemScore(rec, item, current.scoreCalc, source)
        written += 1
      }
      return written
    },
  }
}
