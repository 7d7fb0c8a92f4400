import { entriesOf, type ItemKey } from '../items.ts'
import { type GradeTable, type Ladder, type LookupTables, scoreByTable } from '../scoring/ladder-score.ts'
import { PE_DERIVE } from './derive-data.ts'
import { PE_LOOKUP } from './lookup-data.ts'

/** Tables that came with a district workbook; any part may be missing. */
export type StoredTables = Readonly<Partial<Record<1 | 2, Readonly<Record<number, GradeTable>>>>>

/** A ladder of a workbook that scores differently from the national one. */
export interface NationalTableDiff {
  gender: 1 | 2
  grade: number
  item: ItemKey
  /** How many of the probed results differ. */
  n: number
  example: { raw: number; file: number; national: number }
}

export function builtinLookupVersion(): string {
  return PE_LOOKUP.version
}

export function deriveVersion(): string {
  return PE_DERIVE.version
}

/** The stamp of results that were scored with the built-in rules. */
export function syncScoreRuleVersion(): string {
  return `fitness-score-v1:${builtinLookupVersion()}:${deriveVersion()}`
}

/**
 * The tables to score with. National ladders always win; a workbook's tables add what is missing
 * and replace the district's own item. The ladders are shared and must not be changed.
 */
export function getLookup(stored?: StoredTables | null): LookupTables {
  return stored ? { 1: mergeGrades(1, stored[1]), 2: mergeGrades(2, stored[2]) } : PE_LOOKUP.tables
}

function mergeGrades(sex: 1 | 2, stored: StoredTables[1] = {}): Readonly<Record<number, GradeTable>> {
  const grades: Record<string, GradeTable> = { ...PE_LOOKUP.tables[sex] }
  for (const [grade, table] of Object.entries(stored)) {
    const national = entriesOf(grades[grade] ?? {}).filter(([item]) => isNational(item))
    grades[grade] = { ...grades[grade], ...table, ...Object.fromEntries(national) }
  }
  return grades
}

const isNational = (item: ItemKey) => item !== 'football_dribble_20m_s'

/** Where the tables of a workbook disagree with the national ones. */
export function lookupNationalDiffs(stored?: StoredTables | null): NationalTableDiff[] {
  const diffs: NationalTableDiff[] = []
  for (const gender of [1, 2] as const) {
    for (const [grade, table] of Object.entries(stored?.[gender] ?? {})) {
      for (const [item, file] of entriesOf(table)) {
        const national = isNational(item) ? PE_LOOKUP.tables[gender][Number(grade)]?.[item] : undefined
        if (!national || !file?.length) continue
        const found = probes(national, file)
          .map((raw) => ({ raw, file: points(file, raw), national: points(national, raw) }))
          .filter((probe) => probe.file !== probe.national)
        const [example] = found
        if (example) diffs.push({ gender, grade: Number(grade), item, n: found.length, example })
      }
    }
  }
  return diffs
}

const points = (ladder: Ladder, raw: number) => scoreByTable(ladder, raw)?.score ?? 0

/** Every threshold of both ladders, then the middles between them. */
function probes(...ladders: Ladder[]): number[] {
  const lines = ladders
    .flatMap((ladder) => ladder.map(([threshold]) => threshold))
    .filter(Number.isFinite)
    .sort((a, b) => a - b)
  const middles = lines.flatMap((line, i) => {
    const next = lines[i + 1] ?? line
    return next === line ? [] : [(line + next) / 2]
  })
  return [...lines, ...middles]
}
