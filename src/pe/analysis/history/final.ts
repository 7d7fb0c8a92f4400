/*
 * Builds the term-end section from two stored texts, the score batches and the student roster.
 * Each batch is rebuilt field by field: items first, because their names decide which keys of a
 * student's raws and scores may pass, then students, bands and scheme. The roster serves only to
 * find a student's uid, so a damaged roster marks the section incomplete but costs no rows.
 * Whatever does not fit is dropped or reported through the one audit that all batches share.
 */
import { type Fields, fieldsOf, isMap } from '../../../kit/plain-data.ts'
import { type Audit, createAudit, type Warn } from './completeness.ts'
import { listSlot, type MirrorPayload, ROSTER_KEY, recordSlot } from './mirror.ts'
import { buildRosterIndex, type RosterIndex } from './roster.ts'
import {
  FIELDS,
  filledText,
  type Invalid,
  isMetric,
  isScalar,
  LIMITS,
  listIn,
  type Picked,
  scalarMap,
  scalarPick,
  without,
} from './whitelist.ts'

/**
 * The lower edge of a band: 'gte' takes in the value itself, 'gt' begins just above it.
 */
interface Line {
  value: number
  op: 'gte' | 'gt'
}

const ITEM_FIELDS = without(FIELDS.finalItem, 'table')
/**
 * Keys of raws and scores are item names, which differ by batch, so finalBatch filters them apart
 * from the fixed fields.
 */
const STUDENT_FIELDS = without(FIELDS.finalStudent, 'raws', 'scores')

export function buildFinal(mirror: MirrorPayload, warn: Warn) {
  const audit = createAudit(warn, '期末记录')
  const store = recordSlot(mirror, 'mingtai.pe-final-score.v1')
  const roster = listSlot(mirror, ROSTER_KEY)
  if (store.invalid) audit.damaged('期末成绩存储损坏，无法确认完整历史')
  if (roster.invalid) audit.damaged('学生名册存储损坏，期末记录已保留但无法可信映射学生 UID')
  const index = buildRosterIndex(roster.value)
  const batches = listIn(store.value['batches'], audit.invalid).flatMap(
    (batch) => finalBatch(fieldsOf(batch), index, audit) ?? [],
  )
  audit.warnIfTruncated(`期末批次学生超过每批 ${LIMITS.finalStudentsPerBatch} 人`)
  return { batches, ...audit.marks }
}

function finalBatch(stored: Fields, index: RosterIndex, { invalid, within }: Audit): Picked | undefined {
  const { name, date, bands, scheme } = stored
  const id = filledText(stored['id'])
  if (!id || !isScalar(name) || !isScalar(date)) invalid()
  // A batch without a usable id is dropped whole; a faulty name or date is only reported.
  if (!id) return undefined

  const items = listIn(stored['items'], invalid).map((item) => finalItem(item, invalid))
  const itemNames = new Set(items.map((item) => item['name']).filter(Boolean))
  const rows = listIn(stored['students'], invalid)
  if (!rows.every(isMap)) invalid()
  // The limit holds for each batch afresh, so a full batch takes no room from the next.
  const students = within(LIMITS.finalStudentsPerBatch, rows.filter(isMap)).map((row) => {
    // A uid stored on the row wins over the one found through the roster.
    const { student_uid, ...student } = scalarPick(row, STUDENT_FIELDS, invalid)
    // The row's own id is a student number: it finds the uid and stays behind.
    const uid = student_uid || index.uidOf(row['id'])
    // A student without a uid stays in the batch, with the key left out instead of set to an empty
    // value.
    return {
      ...(uid ? { student_uid: uid } : {}),
      ...student,
      raws: scalarMap(row['raws'], itemNames, invalid),
      scores: scalarMap(row['scores'], itemNames, invalid),
    }
  })

  const batch: Picked = {
    id,
    name: filledText(name) || id,
    date: filledText(date),
    items,
    students,
    source_qids: [],
  }
  if (isMap(bands)) batch['bands'] = scalarPick(bands, FIELDS.finalBands, invalid)
  else if (bands != null) invalid()
  if (scheme != null) batch['scheme'] = finalScheme(fieldsOf(scheme), invalid)
  return batch
}

function finalItem(stored: unknown, invalid: Invalid): Picked {
  const item = scalarPick(stored, ITEM_FIELDS, invalid)
  const { table } = fieldsOf(stored)
  // A null table is kept as null and an absent one stays absent; only another kind of value is
  // reported.
  if (isMap(table)) item['table'] = finalTable(table, invalid)
  else if (table === null) item['table'] = null
  else if (table !== undefined) invalid()
  return item
}

function finalTable(stored: Fields, invalid: Invalid): Picked {
  const table: Picked = {}
  for (const [sex, rows] of Object.entries(stored)) {
    if (!['男', '女', ''].includes(sex) || !Array.isArray(rows)) {
      invalid()
      continue
    }
    // Faulty rows go one by one: [[10, 60], [12]] keeps [10, 60] and reports once for the list.
    if (!rows.every(isPair)) invalid()
    table[sex] = rows.filter(isPair)
  }
  return table
}

function finalScheme({ mode, maxTotal, bands }: Fields, invalid: Invalid): Picked {
  if (mode !== 'sum' && mode !== 'percent' && mode !== 'average') {
    invalid()
    // An unknown mode is passed on as 'invalid' and nothing else of the scheme is read, so the
    // reader can tell it from a batch that has no scheme.
    return { mode: 'invalid' }
  }
  const scheme: Picked = { mode }
  // Number.isFinite does not convert, so a limit stored as the text "100" is left out and
  // reported.
  if (maxTotal === null || Number.isFinite(maxTotal)) scheme['maxTotal'] = maxTotal
  else if (maxTotal !== undefined) invalid()

  // Having no bands is sound and gives null; unsound bands are reported and the key is left out.
  if (bands == null) return { ...scheme, bands: null }
  const sound =
    isMap(bands) &&
    Object.entries(bands).every(([key, line]) => FIELDS.finalBands.includes(key) && isLine(line))
  if (!sound) {
    invalid()
    return scheme
  }
  // The lines are put in the order of FIELDS.finalBands, whatever order they were stored in, since
  // the next check compares neighbours. A band that is not stored is skipped.
  const lines = FIELDS.finalBands.flatMap((key): [string, Line][] => {
    const line = bands[key]
    return isLine(line) ? [[key, { value: line.value, op: line.op }]] : []
  })
  // Each line must lie above the one after it. Lines out of order, such as 60 before 75, are
  // reported but still travel.
  if (!lines.every(([, line], place) => isAbove(line, lines[place + 1]?.[1]))) invalid()
  return { ...scheme, bands: Object.fromEntries(lines) }
}

const isPair = (row: unknown) => Array.isArray(row) && row.length === 2 && row.every(isMetric)

function isLine(line: unknown): line is Line {
  const { value, op } = fieldsOf(line)
  return Number.isFinite(value) && (op === 'gte' || op === 'gt')
}

/**
 * Equal values pass only as 'gt' before 'gte': above 60, then from 60, leaves exactly 60 to the
 * lower band. With 'gte' twice, the lower line would add nothing.
 */
function isAbove(line: Line, next: Line | undefined): boolean {
  return (
    !next || line.value > next.value || (line.value === next.value && line.op === 'gt' && next.op === 'gte')
  )
}
