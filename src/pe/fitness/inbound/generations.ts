/*
 * Translates between the one AuditState that the code works with and the two forms in which states
 * are stored. Reading checks the outer shape, brings the parts into slots by item and scheme, and
 * leaves the values to copyState; writing goes the other way. A binding finds its generation by
 * mode, a history row by auditVersion.
 */
import { type Fields, isPlainObject } from '../../../kit/plain-data.ts'
import { type MeasuredItem, SCHEMES, SYNC_CHANGE_ITEMS } from '../items.ts'
import { demand } from '../store/errors.ts'
import { type AuditState, copyState } from './audit-state.ts'
import type { SyncOperation } from './operation.ts'
import { exactly, hasOnly, isRevision } from './values.ts'

/** The items that a binding can correct, and the form in which its states are stored. */
export interface Generation {
  mode: 'correction-v1' | 'correction-v2'
  auditVersion: 1 | 2
  items: readonly MeasuredItem[]
  allows(operation: SyncOperation): boolean
  read(stored: unknown): AuditState
  /**
   * Must undo read exactly: storedCorrectionBinding writes a baseline again after reading it, and
   * readSeen compares the canonical text of the result with what the caller saw.
   */
  write(state: AuditState): object
}

/**
 * For a wrong shape only; a wrong value inside a slot fails in copyState with
 * SYNC_CORRECTION_STATE_INVALID.
 */
const MISSHAPEN = 'SYNC_REVERSAL_TARGET_INVALID'
const RUN = 'run_50m_s'

/** The 50 m run alone. No new binding is made so; the stored ones are never widened. */
const FIRST: Generation = {
  mode: 'correction-v1',
  auditVersion: 1,
  items: [RUN],
  // A reversal names an operation and no item, so it passes here. A delete needs the run, and a
  // score needs the run in seconds.
  allows: ({ kind, payload }) =>
    kind === 'reversal' || (payload.item === RUN && (kind === 'delete' || payload.unit === 's')),
  read(stored) {
    const state = exactly(stored, ['revision', 'item', 'totals', 'sources', 'tombstone'], MISSHAPEN)
    const sources = exactly(state.sources, ['item', 'totals'], MISSHAPEN)
    const totals = bySchemes(state.totals)
    const totalSources = bySchemes(sources.totals)
    demand(isRevision(state.revision), MISSHAPEN)
    // Only the numbers of schemes are compared, so copyState gets the names of totals and of
    // sources as two lists.
    demand(Object.keys(totalSources).length === Object.keys(totals).length, MISSHAPEN)
    const parts = {
      items: { [RUN]: state.item },
      totals,
      sources: { items: { [RUN]: sources.item }, totals: totalSources },
      tombstones: { [RUN]: state.tombstone },
    }
    const names = { items: [RUN], totals: Object.keys(totals), totalSources: Object.keys(totalSources) }
    return copyState(parts, names, state.revision)
  },
  // Slots of other items are dropped, as this form has room for the run alone.
  write: ({ revision, items, totals, sources, tombstones }) => ({
    revision,
    item: items[RUN],
    totals,
    sources: { item: sources.items[RUN], totals: sources.totals },
    tombstone: tombstones[RUN],
  }),
}

/** Every measured item: what each new binding gets. */
export const LATEST: Generation = {
  mode: 'correction-v2',
  auditVersion: 2,
  items: SYNC_CHANGE_ITEMS,
  allows: () => true,
  read(stored) {
    const state = exactly(stored, ['revision', 'items', 'totals', 'sources', 'tombstones'], MISSHAPEN)
    const { revision, sources } = state
    demand(isRevision(revision) && isPlainObject(sources), MISSHAPEN)
    const totals = bySchemes(state.totals)
    const schemes = Object.keys(totals)
    const parts = {
      items: byItems(state.items),
      totals,
      sources: { items: byItems(sources['items']), totals: exactly(sources['totals'], schemes, MISSHAPEN) },
      tombstones: byItems(state.tombstones),
    }
    return copyState(parts, { items: SYNC_CHANGE_ITEMS, totals: schemes, totalSources: schemes }, revision)
  },
  // Hands out the state itself and not a copy, so a later change to the state also shows in what
  // was written.
  write: (state) => state,
}

export const GENERATIONS = [FIRST, LATEST]

function bySchemes(value: unknown): Fields {
  demand(hasOnly(value, SCHEMES), MISSHAPEN)
  return value
}

const byItems = (value: unknown) => exactly(value, SYNC_CHANGE_ITEMS, MISSHAPEN)
