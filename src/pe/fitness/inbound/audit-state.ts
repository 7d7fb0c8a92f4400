import { entryOf, type Fields, isPlainObject, isSet } from '../../../kit/plain-data.ts'
import {
  isScoreValue,
  readScoreSource,
  readTombstone,
  type ScoreMeta,
  type ScoreSource,
  type Tombstone,
  validateScoreMeta,
} from '../batch/score-provenance.ts'
import type { FitnessDetailRecord } from '../record.ts'
import { demand, failingAs } from '../store/errors.ts'
import { hasOnly, ITEM_FIELDS } from './values.ts'

/** By item or scheme; null where the record has none. */
export type Slots<T> = Record<string, T | null>

export type SourceBranch = Record<string, ScoreSource>

/** All that a correction can change in a record, at one revision of its binding. */
export interface AuditState {
  revision: number
  items: Slots<Fields>
  totals: Slots<Fields>
  sources: { items: Slots<SourceBranch>; totals: Slots<SourceBranch> }
  tombstones: Slots<Tombstone>
}

/** The same parts as a record or a stored state has them, not yet checked. */
export interface StateParts {
  items: Fields | undefined
  totals: Fields | undefined
  sources: { items: Fields; totals: Fields }
  tombstones: Fields
}

const INVALID = 'SYNC_CORRECTION_STATE_INVALID'

/** A record's history; without an intact one it takes no correction. */
export function provenanceOf(record: FitnessDetailRecord): ScoreMeta {
  return failingAs(INVALID, () => validateScoreMeta(record._scoreMeta))
}

export function captureState(
  record: FitnessDetailRecord,
  items: readonly string[],
  schemes: readonly string[],
  revision: number,
): AuditState {
  const { sources, tombstones } = provenanceOf(record)
  const parts = { items: record.items, totals: record.total, sources, tombstones }
  return copyState(parts, { items, totals: schemes, totalSources: schemes }, revision)
}

/** A checked copy of the named slots of these parts. */
export function copyState(
  parts: StateParts,
  names: Record<'items' | 'totals' | 'totalSources', readonly string[]>,
  revision: number,
): AuditState {
  return {
    revision,
    items: slots(parts.items, names.items, readItem),
    totals: slots(parts.totals, names.totals, (total) => readValues(total, ['score', 'grade'])),
    sources: {
      items: slots(parts.sources.items, names.items, readSources),
      totals: slots(parts.sources.totals, names.totalSources, readSources),
    },
    tombstones: slots(parts.tombstones, names.items, (stone) =>
      failingAs(INVALID, () => readTombstone(stone)),
    ),
  }
}

/** Makes the record what the state says. What the state does not name stays as it is. */
export function restoreState(record: FitnessDetailRecord, state: AuditState): void {
  const { sources, tombstones } = provenanceOf(record)
  record.items ??= {}
  record.total ??= {}
  fill(record.items, state.items)
  fill(record.total, state.totals)
  fill(sources.items, state.sources.items)
  fill(sources.totals, state.sources.totals)
  fill(tombstones, state.tombstones)
  provenanceOf(record)
}

/** A copy of an item that holds nothing but result, score and word. */
export function readItem(item: unknown): Fields {
  return readValues(item, ITEM_FIELDS)
}

function readValues(values: unknown, fields: readonly string[]): Fields {
  demand(hasOnly(values, fields), INVALID)
  demand(
    Object.entries(values).every(([field, value]) => !isSet(value) || isScoreValue(field, value)),
    INVALID,
  )
  return { ...values }
}

function readSources(branch: unknown): SourceBranch {
  demand(isPlainObject(branch), INVALID)
  return failingAs(INVALID, () =>
    Object.fromEntries(Object.entries(branch).map(([field, source]) => [field, readScoreSource(source)])),
  )
}

function slots<T>(
  holder: Fields | undefined,
  names: readonly string[],
  read: (value: unknown) => T,
): Slots<T> {
  return Object.fromEntries(
    names.map((name) => {
      const value = entryOf(holder, name)
      return [name, value == null ? null : read(value)]
    }),
  )
}

function fill(holder: Record<string, unknown>, values: Slots<object>): void {
  for (const [name, value] of Object.entries(values)) {
    if (value) holder[name] = { ...value }
    else if (holder[name] !== null) delete holder[name]
  }
}
