import { publish } from '../../../kit/publish.ts'
import type { Ladder, LookupTables } from '../scoring/ladder-score.ts'
import lookup from './data/fitness-lookup.json'

export interface NationalLookup {
  /** Names the values: any change to one comes with a new version. */
  readonly version: string
  readonly generated_from: string
  readonly generated_at: string
  readonly tables: LookupTables
}

/** Few score lists serve all ladders, so the file writes a ladder as the number of its list and the thresholds. */
type FiledLadder = readonly [list: number, thresholds: readonly number[]]

type Members<T> = Readonly<Record<string, T>>

const { scores, tables, ...names } = lookup
const filed = tables as unknown as Members<Members<Members<FiledLadder>>>

/** The national single-item tables. */
export const PE_LOOKUP: NationalLookup = publish('PE_LOOKUP', {
  ...names,
  tables: changeEach(filed, (grades) =>
    changeEach(grades, (items) => changeEach(items, ladderOf)),
  ) as unknown as LookupTables,
})

function ladderOf([list, thresholds]: FiledLadder): Ladder {
  return thresholds.map((threshold, i) => [threshold, scores[list]?.[i] ?? 0])
}

function changeEach<T, U>(members: Members<T>, change: (member: T) => U): Members<U> {
  return Object.fromEntries(Object.entries(members).map(([name, member]) => [name, change(member)]))
}
