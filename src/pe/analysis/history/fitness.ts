/*
 * Joins two stores into the fitness section: the batch index from localStorage, and the detail
 * rows from IndexedDB grouped by batch id. The index leads, so batches come in its order and rows
 * of a batch it does not list are left out. Each row is rebuilt from its permitted parts, and the
 * audit's count of breaks tells whether that row lost something. The limit on rows runs across all
 * batches.
 */
import { type Fields, fieldsOf, isMap } from '../../../kit/plain-data.ts'
import { ITEM_KEYS } from '../../fitness/items.ts'
import { type Audit, createAudit, type Warn } from './completeness.ts'
import { idbRows, type MirrorPayload, recordSlot } from './mirror.ts'
import {
  FIELDS,
  filledText,
  type Invalid,
  isMetric,
  isScalar,
  LIMITS,
  listIn,
  mapIn,
  type Picked,
  scalarPick,
  without,
} from './whitelist.ts'

/**
 * The name is taken from the row's match instead; items, total and flags have checks of their own.
 */
const STUDENT_FIELDS = without(FIELDS.fitnessRecord, 'name', 'items', 'total', 'flags')
const ITEMS: ReadonlySet<string> = new Set(ITEM_KEYS)
const ITEM_FIELDS = ['raw', 'value', 'score', 'grade']
const TOTAL_FIELDS = ['score', 'grade']

/** What the store notes for itself: where a value came from, and what it once did about its range. */
const OWN_NOTE = /^(score|total|bmi|grade|bonus|range-policy):|^range:skip$|^来源:(国家xls|现场录入)$/

export function buildFitness(mirror: MirrorPayload, warn: Warn) {
  const audit = createAudit(warn, '体测记录')
  const index = recordSlot(mirror, 'mingtai.pe-fitness.v1')
  if (index.invalid) audit.damaged('体测索引存储损坏，无法确认完整历史')
  const listed = listIn(index.value['batches'], audit.invalid)
  const rows = idbRows(mirror, 'mingtai-pe-fitness', 'records')
  // Only an index that lists batches proves that rows should exist; with no batches listed, a
  // store that was not captured is no loss.
  if (listed.length > 0 && !rows) {
    audit.notMirrored('体测明细库不在镜像里（可能浏览器较旧未抓到 IndexedDB）——体测历史不完整')
    return { batches: [], ...audit.marks }
  }

  const groups = groupByBatch(rows ?? [], audit.invalid)
  // Room is shared by all batches: if the first takes 15,000 of 20,000 rows, 5,000 are left for
  // the others. Once it is used up, a later batch keeps its head but has no records.
  let room: number = LIMITS.fitnessRecords
  const batches = listed.flatMap((batch) => {
    const id = filledText(fieldsOf(batch)['batch_id'])
    if (!id) {
      audit.invalid()
      return []
    }
    const head = scalarPick(batch, FIELDS.fitnessBatch, audit.invalid)
    const taken = audit.within(room, groups.get(id) ?? [])
    room -= taken.length
    return { ...head, records: taken.map((row) => fitnessRecord(row, audit)) }
  })
  audit.warnIfTruncated(`体测明细超过 ${LIMITS.fitnessRecords} 行`)
  return { batches, ...audit.marks }
}

/** Voided rows are left out, as the store leaves them out of every view. */
function groupByBatch(rows: readonly object[], invalid: Invalid): Map<string, Fields[]> {
  const groups = new Map<string, Fields[]>()
  for (const row of rows.map(fieldsOf)) {
    // Voided rows are skipped before any check, so a fault in them does not mark the section.
    if (row['_voidedAt']) continue
    const id = row['batch_id']
    if (id !== undefined && !isScalar(id)) invalid()
    // Row ids go through filledText just as the ids of the index do, so that both sides match as
    // the same text.
    const group = groups.get(filledText(id))
    if (group) group.push(row)
    else groups.set(filledText(id), [row])
  }
  return groups
}

/** A record that lost anything on the way is flagged, so that no analysis counts it as sound. */
function fitnessRecord(row: Fields, { invalid, breaks }: Audit): Picked {
  // The count belongs to the whole section, so it is noted before the first pick; a rise by the
  // end is this row's doing.
  const breaksBefore = breaks()
  const record = scalarPick(row, STUDENT_FIELDS, invalid)
  // Only the name is taken from the match; a student number there stays behind without counting as
  // a break.
  Object.assign(record, scalarPick(fieldsOf(row['match']), ['name'], invalid))
  record['items'] = fitnessItems(row['items'], invalid)
  record['total'] = fitnessTotal(row['total'], invalid)
  const flags = fitnessFlags(row['flags'], invalid)
  // This must follow every check of the row, that of the flags included, or a late loss would go
  // unflagged. A flag already present is not doubled.
  if (breaks() > breaksBefore && !flags.includes('异常')) flags.push('异常')
  record['flags'] = flags
  return record
}

function fitnessItems(stored: unknown, invalid: Invalid): Picked {
  const given = mapIn(stored, invalid)
  const items: Picked = {}
  for (const key of Object.keys(given)) {
    const item = given[key]
    if (!ITEMS.has(key) || !isMap(item)) {
      invalid()
      continue
    }
    items[key] = scalarPick(item, ITEM_FIELDS, invalid, isMetric)
    // An extra field is not copied, and it is reported unless it is a release: { raw: 99, anomaly:
    // 'phys' } keeps raw 99 and counts as a break, with 'cleared' it does not.
    if (Object.keys(item).some((name) => !ITEM_FIELDS.includes(name) && !isRelease(name, item))) invalid()
  }
  return items
}

/** A value that the teacher has looked at and released counts like any other. */
const isRelease = (name: string, item: Fields) => name === 'anomaly' && item[name] === 'cleared'

function fitnessTotal(stored: unknown, invalid: Invalid): Picked {
  // The three schemes are present even when nothing was stored. They also serve as the list of
  // permitted names, tested by own keys so that inherited ones such as "toString" do not pass.
  const total: Picked = { national: {}, city: {}, single: {} }
  for (const [scheme, value] of Object.entries(mapIn(stored, invalid))) {
    if (Object.hasOwn(total, scheme))
      total[scheme] = scalarPick(mapIn(value, invalid), TOTAL_FIELDS, invalid, isMetric)
    else invalid()
  }
  return total
}

function fitnessFlags(stored: unknown, invalid: Invalid): string[] {
  const flags: string[] = []
  for (const flag of listIn(stored, invalid)) {
    // Just these two flags travel. The store's own notes, such as "score:builtin", go silently;
    // anything else is reported.
    if (flag === '免测' || flag === '异常') flags.push(flag)
    else if (typeof flag !== 'string' || !OWN_NOTE.test(flag)) invalid()
  }
  return flags
}
