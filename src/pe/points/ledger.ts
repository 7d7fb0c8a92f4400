import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { byCodeUnits } from '../../kit/text/by-code-units.ts'
import { timeOrNow } from './days.ts'
import { uid } from './ids.ts'
import { whole } from './values.ts'

/** One row of the students' ledger. Rows are never deleted: a reversal is a row of its own. */
export interface PointsLedgerRecord {
  point_id: string
  class_id: string
  student_uid: string
  student_name: string
  rule_id: string
  rule_name: string
  delta: number
  note: string
  at: string
  source: string
  /** How many taps are folded into the row. */
  count: number
  /** On a reversal: the row that it reverses. */
  ref_id?: string
  /** On rows from a phone. */
  scope?: string
  /** On a reversal from a phone: the message that asked for it. */
  mobile_reversal_sid?: string
}

/** A row as it is found: earlier versions left members out. */
export type StoredRow = Readonly<Partial<PointsLedgerRecord>>

export const MERGE_WINDOW_MS = 2500

const OWNER_MEMBERS = ['class_id', 'student_uid', 'rule_id'] as const

/** The ledger with one more tap: as a new row, or folded into the row that it repeats within moments. */
export function addRecord(rows: readonly StoredRow[], record: StoredRow, now?: Date | number): StoredRow[] {
  const ledger = mapsIn(rows)
  const tap = rowOfTap(record ?? {}, now)
  const repeated = repeatedRow(ledger, tap)
  if (!repeated) return [...ledger, tap]
  ledger[ledger.lastIndexOf(repeated)] = {
    ...repeated,
    delta: whole(repeated.delta) + tap.delta,
    count: tapsIn(repeated) + 1,
    at: new Date(tap.at).toISOString(),
    ...(tap.note && { note: tap.note }),
    ...(tap.rule_name && { rule_name: tap.rule_name }),
    ...(tap.student_name && { student_name: tap.student_name }),
    ...(tap.class_id && { class_id: tap.class_id }),
  }
  return ledger
}

/** Whether a row belongs to a fixed batch, which neither merges nor is merged into. */
export function isFixedBatchRecord(row: StoredRow | null | undefined): boolean {
  return trimmed(row?.point_id).startsWith('ptb-')
}

/** The row that reverses this one. It has the same time, so that the two cancel in every period. */
export function undoRecord(row: StoredRow): PointsLedgerRecord {
  const id = trimmed(row.point_id)
  return {
    point_id: id ? reversalId(id) : uid(),
    ref_id: id,
    class_id: trimmed(row.class_id),
    student_uid: trimmed(row.student_uid),
    student_name: trimmed(row.student_name),
    rule_id: trimmed(row.rule_id),
    rule_name: trimmed(row.rule_name),
    delta: 0 - whole(row.delta),
    note: '撤销',
    at: trimmed(row.at),
    source: 'undo',
    count: 1,
  }
}

/** Why a row cannot be reversed, in the teacher's words; empty when it can. */
export function undoStatus(rows: readonly StoredRow[], row: StoredRow | null | undefined): string {
  if (row && isReversal(row)) return '撤销流水不可再撤销'
  const id = trimmed(row?.point_id)
  if (!row || !id) return '原流水缺少编号，无法撤销'
  const ledger = mapsIn(rows)
  if (ledger.some((other) => isLinkedTo(other, id))) return '这条积分已撤销'
  if (ledger.some((other) => mayReverseUnlinked(other, row))) {
    return '旧撤销流水缺少关联，无法确认这条积分是否已撤销，请先核对原账'
  }
  return ''
}

/** Equal for two rows exactly when they have the same members with the same values. */
export function recordSignature(row: object): string {
  return JSON.stringify(Object.entries(row).sort(([a], [b]) => byCodeUnits(a, b)))
}

export function reversalId(pointId: string): string {
  return `undo-${pointId}`
}

export function isReversal(row: StoredRow): boolean {
  return trimmed(row.source) === 'undo'
}

/** Whether a row is a reversal that names this id. */
export function isLinkedTo(row: StoredRow, pointId: string): boolean {
  return isReversal(row) && trimmed(row.ref_id) === pointId
}

/** Whether a row reverses this id, by its link or by its own id. */
export function reverses(row: StoredRow, pointId: string): boolean {
  return isLinkedTo(row, pointId) || trimmed(row.point_id) === reversalId(pointId)
}

export function rowsWithId<Row extends StoredRow>(rows: readonly Row[], pointId: string): Row[] {
  return rows.filter((row) => trimmed(row.point_id) === pointId)
}

/** Whether two rows are of the same class, student and rule. */
export function haveSameOwner(a: StoredRow, b: StoredRow): boolean {
  return OWNER_MEMBERS.every((member) => trimmed(a[member]) === trimmed(b[member]))
}

export function tapsIn(row: StoredRow): number {
  return whole(row.count) || 1
}

function rowOfTap(record: StoredRow, now: Date | number | undefined): PointsLedgerRecord {
  const ref_id = trimmed(record.ref_id)
  return {
    point_id: trimmed(record.point_id) || uid(),
    class_id: trimmed(record.class_id),
    student_uid: trimmed(record.student_uid),
    student_name: trimmed(record.student_name),
    rule_id: trimmed(record.rule_id),
    rule_name: trimmed(record.rule_name),
    delta: whole(record.delta),
    note: trimmed(record.note),
    at: trimmed(record.at) || timeOrNow(now).toISOString(),
    source: trimmed(record.source) || 'classroom',
    count: 1,
    ...(ref_id && { ref_id }),
  }
}

/** Only the latest row of the same kind can be repeated, and only while it can still be reversed. */
function repeatedRow(ledger: readonly StoredRow[], tap: PointsLedgerRecord): StoredRow | undefined {
  if (isReversal(tap) || isFixedBatchRecord(tap)) return undefined
  const latest = ledger
    .filter(
      (row) => !isFixedBatchRecord(row) && haveSameOwner(row, tap) && trimmed(row.source) === tap.source,
    )
    .pop()
  if (!latest || undoStatus(ledger, latest)) return undefined
  const gap = Date.parse(tap.at) - Date.parse(trimmed(latest.at))
  return gap >= 0 && gap <= MERGE_WINDOW_MS ? latest : undefined
}

/** Early reversals named no row. None is paired by guessing, and a missing member rules nothing out. */
function mayReverseUnlinked(other: StoredRow, row: StoredRow): boolean {
  if (!isReversal(other) || trimmed(other.ref_id)) return false
  return OWNER_MEMBERS.every((member) => {
    const [theirs, ours] = [trimmed(other[member]), trimmed(row[member])]
    return !theirs || !ours || theirs === ours
  })
}
