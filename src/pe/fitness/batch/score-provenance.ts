import { entryOf, isPlainObject, setEntry } from '../../../kit/plain-data.ts'
import { BMI_MAP, GRADE_MAP, ITEM_KEYS, type ItemKey, type Scheme, SYNC_CHANGE_ITEMS } from '../items.ts'
import type { FitnessRecord } from '../record.ts'
import { PACKAGE_KEY } from '../rules/rules.ts'

/** Where a value of a record comes from. */
export interface ScoreSource {
  readonly kind: 'file' | 'legacy-unknown' | 'derived' | 'sync'
  readonly operationId: string | null
  readonly ruleVersion: string | null
}

/** The operation on whose behalf values are computed, and the rules it is bound to. */
export interface SourceContext {
  readonly operationId: string
  readonly ruleVersion: string
}

/** Item or scheme, then field. */
type Fields<T> = Record<string, Record<string, T>>

/** A record's values as they stood when its history began, and the source of every value since. */
export interface ScoreMeta {
  version: 1
  baselineStatus: 'exact-file' | 'legacy-unknown'
  original: { items: Fields<number | string>; totals: Fields<number | string> }
  sources: { items: Fields<ScoreSource>; totals: Fields<ScoreSource> }
  /** Results that a correction removed. */
  tombstones: Record<string, Tombstone>
}

/** The correction that removed a result. */
export interface Tombstone extends SourceContext {
  readonly revision: number
}

const BRANCHES: readonly {
  branch: 'items' | 'totals'
  keys: readonly string[]
  fields: readonly string[]
}[] = [
  { branch: 'items', keys: ITEM_KEYS, fields: ['raw', 'value', 'score', 'grade'] },
  { branch: 'totals', keys: ['single', 'national', 'city'], fields: ['score', 'grade'] },
]

const INVALID = 'FITNESS_SCORE_META_INVALID'
const UUID4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i
const WORDS: ReadonlySet<unknown> = new Set([...Object.values(GRADE_MAP), ...Object.values(BMI_MAP)])

/**
 * Refuses the whole batch when the history of one record is damaged. Run it over all records that an
 * operation will change, before it changes the first.
 */
export function preflightScoreMeta(records: readonly (FitnessRecord | null | undefined)[]): void {
  for (const record of records) {
    if (record?._scoreMeta !== undefined) validateScoreMeta(record._scoreMeta)
  }
}

/** Begins the history of a record that has just been read from a file. */
export function captureExactFileScoreMeta(record: FitnessRecord): void {
  demand(!('_scoreMeta' in record))
  record._scoreMeta = createScoreMeta(record, 'exact-file')
}

/** A record's history, begun now when it has none. A damaged one throws and is never replaced. */
export function ensureScoreMeta(record: FitnessRecord): ScoreMeta {
  return record._scoreMeta === undefined ? scoreMetaOf(record) : validateScoreMeta(record._scoreMeta)
}

/** The source of values that a file brought. */
export function fileScoreSource(): ScoreSource {
  return { kind: 'file', operationId: null, ruleVersion: null }
}

/** The source of values that another device sent. */
export function syncScoreSource(context: SourceContext): ScoreSource {
  return operationSource('sync', context)
}

/** The source of values that are computed here; without a context, by the rules in force. */
export function derivedScoreSource(context?: SourceContext | null): ScoreSource {
  if (context == null) return { kind: 'derived', operationId: null, ruleVersion: 'legacy-global-unpinned' }
  return operationSource('derived', context)
}

function operationSource(kind: 'derived' | 'sync', context: SourceContext): ScoreSource {
  const source = { kind, ...context }
  demand(isUuid(source.operationId) && Object.keys(context).length === 2 && isSource(source))
  return source
}

/** Notes the source of an item's field. Call it after the preflight and before writing the field. */
export function recordItemSource(
  record: FitnessRecord,
  item: ItemKey,
  field: 'raw' | 'value' | 'score' | 'grade',
  source: ScoreSource,
): void {
  setSource(scoreMetaOf(record).sources.items, item, field, source)
}

/** The same for a field of a scheme's total. */
export function recordTotalSource(
  record: FitnessRecord,
  scheme: Scheme,
  field: 'score' | 'grade',
  source: ScoreSource,
): void {
  setSource(scoreMetaOf(record).sources.totals, scheme, field, source)
}

function setSource(sources: Fields<ScoreSource>, key: string, field: string, source: ScoreSource): void {
  const { kind, operationId, ruleVersion } = source
  // A file may call an item anything, also "__proto__".
  const fields = entryOf(sources, key) ?? {}
  fields[field] = { kind, operationId, ruleVersion }
  setEntry(sources, key, fields)
}

function scoreMetaOf(record: FitnessRecord): ScoreMeta {
  record._scoreMeta ??= createScoreMeta(record, 'legacy-unknown')
  return record._scoreMeta as ScoreMeta
}

/** The history of a record from now on: its present values, all of one origin. */
export function createScoreMeta(
  record: FitnessRecord,
  baselineStatus: ScoreMeta['baselineStatus'],
): ScoreMeta {
  const kind = baselineStatus === 'exact-file' ? 'file' : 'legacy-unknown'
  const original: ScoreMeta['original'] = { items: {}, totals: {} }
  const sources: ScoreMeta['sources'] = { items: {}, totals: {} }
  const held = { items: record.items, totals: record.total } as Record<string, Fields<unknown> | undefined>
  for (const { branch, keys, fields } of BRANCHES) {
    const present = held[branch] ?? {}
    for (const key in present) {
      const values = present[key]
      if (!values || !keys.includes(key)) continue
      let kept: Record<string, number | string> | undefined
      let known: Record<string, ScoreSource> | undefined
      for (const field of fields) {
        const value = values[field]
        if (value === undefined || !isScoreValue(field, value)) continue
        if (!kept || !known) {
          kept = {}
          known = {}
          original[branch][key] = kept
          sources[branch][key] = known
        }
        kept[field] = value
        known[field] = { kind, operationId: null, ruleVersion: null }
      }
    }
  }
  return { version: 1, baselineStatus, original, sources, tombstones: {} }
}

/** The same history, known to be whole; throws for a damaged one. */
export function validateScoreMeta(value: unknown): ScoreMeta {
  const meta = members(value, ['version', 'baselineStatus', 'original', 'sources', 'tombstones'])
  demand(meta['version'] === 1)
  demand(meta['baselineStatus'] === 'exact-file' || meta['baselineStatus'] === 'legacy-unknown')
  const original = members(meta['original'], ['items', 'totals'])
  const sources = members(meta['sources'], ['items', 'totals'])
  for (const { branch, keys, fields } of BRANCHES) {
    const values = someMembers(original[branch], keys)
    const origins = someMembers(sources[branch], keys)
    for (const key in origins) {
      const known = someMembers(origins[key], fields)
      for (const field in known) demand(isSource(known[field]))
    }
    for (const key in values) {
      const kept = someMembers(values[key], fields)
      const known = origins[key] as Readonly<Record<string, unknown>> | undefined
      for (const field in kept) demand(isScoreValue(field, kept[field]) && known?.[field] !== undefined)
    }
  }
  for (const stone of Object.values(someMembers(meta['tombstones'], SYNC_CHANGE_ITEMS))) readTombstone(stone)
  return value as ScoreMeta
}

/** A copy of a stored tombstone; throws for a damaged one. */
export function readTombstone(value: unknown): Tombstone {
  const { operationId, revision, ruleVersion } = members(value, ['operationId', 'revision', 'ruleVersion'])
  demand(isUuid(operationId) && Number.isSafeInteger(revision) && Number(revision) >= 1)
  demand(typeof ruleVersion === 'string' && PACKAGE_KEY.test(ruleVersion))
  return { operationId, revision, ruleVersion } as Tombstone
}

/** A copy of a stored source; throws for a damaged one. */
export function readScoreSource(value: unknown): ScoreSource {
  demand(isSource(value))
  const { kind, operationId, ruleVersion } = value as ScoreSource
  return { kind, operationId, ruleVersion }
}

function isSource(value: unknown): boolean {
  const { kind, operationId, ruleVersion } = members(value, ['kind', 'operationId', 'ruleVersion'])
  if (kind === 'file' || kind === 'legacy-unknown') return operationId === null && ruleVersion === null
  if (kind !== 'sync' && kind !== 'derived') return false
  if (typeof ruleVersion !== 'string' || ruleVersion === '') return false
  return operationId === null ? kind === 'derived' : isUuid(operationId)
}

/** Whether a field can hold this: a word for `grade`, else a number. */
export function isScoreValue(field: string, value: unknown): value is number | string {
  return field === 'grade' ? WORDS.has(value) : Number.isFinite(value)
}

/** Whether a value is a UUID of version 4, as operations and devices are named. */
export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && UUID4.test(value)
}

/** A plain record with exactly these members. */
function members(value: unknown, names: readonly string[]): Readonly<Record<string, unknown>> {
  const record = someMembers(value, names)
  for (const name of names) demand(name in record)
  return record
}

/**
 * A plain record without members beyond these. Records come out of storage, where every member is a plain
 * value; to look for computed ones would take longer than scoring the batch.
 */
function someMembers(value: unknown, names: readonly string[]): Readonly<Record<string, unknown>> {
  if (!isPlainObject(value)) throw invalid()
  for (const name in value) demand(names.includes(name))
  return value
}

function demand(valid: boolean): void {
  if (!valid) throw invalid()
}

const invalid = () => Object.assign(new Error(INVALID), { code: INVALID })
