import { byCodeUnits } from '../../../../../kit/text/by-code-units.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type {
  LogEntry,
  QueueSummaryRow,
  ReceiptRecordRow,
  RecordState,
  RecordTarget,
} from '../../../hub/records.ts'
import { REFUSED } from '../../../hub/summary/queue-summary.ts'

/** One record of the teacher's, whoever knows of it: the outbox, the activity log, the receipts. */
export interface RecordIndexRow
  extends Partial<Omit<QueueSummaryRow, 'qid' | 'type' | 'at' | 'state' | 'retryMode' | 'target'>> {
  qid: string
  type: string
  at: string
  state: RecordState
  retryMode: QueueSummaryRow['retryMode']
  target: RecordTarget
  /** What the activity log called it: searched, not shown. */
  label?: string
  /** The computer has refused it, and the outbox still has it. */
  refused?: boolean
}

export type RecordSource = Pick<MHub, 'draftScope' | 'queueSummary'> &
  Partial<Pick<MHub, 'weekLog' | 'receiptRecordSummary'>>

const STATES: readonly unknown[] = ['local', 'queued', 'received', 'committed', 'needs']

/** What a receipt knows better than the record's own row. */
const RECEIPT_FIELDS = [
  'classId',
  'className',
  'peClassId',
  'batchId',
  'projects',
  'projectLabel',
  'businessDate',
  'originalQid',
  'navigationReady',
  'navigationNote',
  'batchReady',
] as const

/** Every record that the phone knows of, newest first. Fails while the records' source cannot be told. */
export function collectRecords(hub: RecordSource): RecordIndexRow[] {
  const destination = hub.draftScope()
  const unnamed: RecordIndexRow[] = []
  const rows = new Map<string, RecordIndexRow>()
  for (const row of hub.queueSummary().map(fromQueue)) {
    if (row.qid) rows.set(row.qid, row)
    else unnamed.push(row)
  }
  for (const entry of hub.weekLog?.() ?? []) {
    if (entry.qid) rows.set(entry.qid, withLogEntry(rows.get(entry.qid), entry, destination))
  }
  // After a school year nearly all receipts stand alone: their rows are taken as they are.
  const alone: RecordIndexRow[] = []
  for (const receipt of hub.receiptRecordSummary?.() ?? []) {
    const row = rows.get(receipt.qid)
    if (row) rows.set(receipt.qid, withReceipt(row, receipt))
    else if (receipt.qid) alone.push(fromReceipt(receipt))
  }
  return [...unnamed, ...rows.values(), ...alone]
    .map(withoutContradiction)
    .sort((one, other) => byCodeUnits(other.at, one.at))
}

export type RecordFilter = 'attention' | 'needs' | 'queued' | 'received' | 'committed' | 'all'

export function matchesFilter({ state }: Pick<RecordIndexRow, 'state'>, filter: RecordFilter): boolean {
  if (filter === 'all') return true
  if (filter === 'attention') return state !== 'committed'
  return state === filter || (filter === 'queued' && state === 'local')
}

export interface RecordCounts {
  all: number
  /** Those kept only on the phone are among them. */
  queued: number
  received: number
  committed: number
  needs: number
}

export function countRecords(rows: readonly Pick<RecordIndexRow, 'state'>[]): RecordCounts {
  const counts = { all: rows.length, queued: 0, received: 0, committed: 0, needs: 0 }
  for (const { state } of rows) counts[state === 'local' ? 'queued' : state] += 1
  return counts
}

/** Whether the record's details belong to the teacher and computer that are here now. */
export function hasContext({ contextAvailable }: Pick<RecordIndexRow, 'contextAvailable'>): boolean {
  return contextAvailable !== false
}

/** Made for the teacher and the computer that are here now. */
export function isHere(row: RecordIndexRow): boolean {
  return row.target === 'current' && hasContext(row)
}

function fromQueue(row: QueueSummaryRow): RecordIndexRow {
  const state = STATES.includes(row.state) ? row.state : stateFromStatus(row.status)
  const hidden = hasContext(row) ? {} : { className: '', projectLabel: '', projects: [], status: '' }
  const refused = row.status?.startsWith(REFUSED)
  return { ...row, state, retryMode: row.retryMode || '', refused, ...hidden }
}

/** A hub that names no states says them in its status. */
function stateFromStatus(status = ''): RecordState {
  if (status.startsWith('已核对写入电脑')) return 'committed'
  if (status === '电脑已收到，等待业务入账') return 'received'
  if (status === '本机记录，待核对传送') return 'local'
  return status === '等待补传到当前电脑' ? 'queued' : 'needs'
}

function withLogEntry(
  row: RecordIndexRow | undefined,
  { qid, type, at, cls, label, destination }: LogEntry,
  current: string,
): RecordIndexRow {
  const target = destination === 'local' ? 'local' : destination === current ? 'current' : 'other'
  const known = target === 'other' ? { className: '', label: '' } : { className: cls, label }
  if (!row) return { qid, type, at, target, state: 'needs', retryMode: '', ...known }
  if (row.type !== type || row.target !== target || !hasContext(row)) return row
  return { ...row, className: row.className || known.className, label: row.label || label }
}

function fromReceipt(receipt: ReceiptRecordRow): RecordIndexRow {
  return STATES.includes(receipt.state) && receipt.retryMode === ''
    ? receipt
    : { ...receipt, state: 'needs', retryMode: '' }
}

function withReceipt(row: RecordIndexRow, receipt: ReceiptRecordRow): RecordIndexRow {
  if (row.type !== receipt.type || row.target !== receipt.target) return row
  const merged = { ...row }
  const visible = hasContext(receipt)
  if (!row.retryMode) {
    merged.state = STATES.includes(receipt.state) ? receipt.state : 'needs'
    if (!visible) merged.status = ''
    if (receipt.status) merged.status = receipt.status
  }
  const better = RECEIPT_FIELDS.filter((field) => receipt[field] !== undefined)
  Object.assign(merged, Object.fromEntries(better.map((field) => [field, receipt[field]])))
  if (visible) return merged
  return {
    ...merged,
    contextAvailable: false,
    className: '',
    label: '',
    projectLabel: '',
    projects: [],
    originalQid: '',
    navigationReady: false,
  }
}

/** A record that needs the teacher must not read as if all were well. */
function withoutContradiction(row: RecordIndexRow): RecordIndexRow {
  if (row.state !== 'needs' || !/^(?:电脑已收到|已核对写入电脑)/.test(row.status ?? '')) return row
  const status = '电脑回执与原记录无法核对，请在原电脑检查。'
  return { ...row, status, navigationReady: false, retryMode: '' }
}
