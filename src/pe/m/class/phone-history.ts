import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../kit/env/env.ts'
import type { BusinessReceipt, SubmitResult } from '../hub/records.ts'
import { verdictOf } from '../recording/receipts.ts'
import type { FormDrafts } from '../shell/form-drafts-store.ts'
import type { ClassScoreOperation } from './class-test.ts'
import { bookedAs, isCorrection, rawOf } from './operations.ts'

/** A score that left a test of this class, as the phone remembers it. */
export interface HistoryEntry {
  date: string
  project: string
  unit: string
  status: string
  qid: string
  destination: string
  correction: boolean
  scores: { name: string; score: number; uid: string }[]
  /** The request to strike it that the computer has not answered. */
  voidQid?: string
  /** From versions that took every request for granted. */
  voidedAt?: string
}

export interface PhoneHistory {
  /** Oldest first. */
  readonly entries: ReadonlySignal<readonly HistoryEntry[]>
  /** Remembers a score that was handed over. A history that cannot be kept harms no score. */
  add(student: { name: string; uid: string }, operation: ClassScoreOperation, reply: SubmitResult): void
  /** False when the change could not be kept. */
  change(next: (entries: readonly HistoryEntry[]) => readonly HistoryEntry[]): boolean
}

const MOST_ENTRIES = 50
const STATUS = {
  computer: '电脑已接收',
  local: '已存本机未配对',
  waiting: '已存本机待核对原电脑',
  earlier: '已存本机待补传',
}

export function openHistory(
  { local }: Pick<Env, 'local'>,
  drafts: FormDrafts,
  { id, scope }: { id: string; scope: string },
): PhoneHistory {
  const kind = 'class-history'
  const read = () => entriesIn(drafts.read(kind, id, scope))
  const entries = signal(read())
  const change: PhoneHistory['change'] = (next) => {
    try {
      const kept = next(read()).slice(-MOST_ENTRIES)
      drafts.write(kind, id, { version: 1, entries: kept }, scope)
      entries.value = kept
      return true
    } catch {
      return false
    }
  }
  local.onChange(({ key }) => {
    if (key === drafts.key(kind, id, scope)) entries.value = read()
  })
  return {
    entries: computed(() => entries.value),
    change,
    add({ name, uid }, operation, reply) {
      const { qid, binding, payload } = operation
      const destination = reply.destination ?? binding.destination
      const status = !reply.queued ? STATUS.computer : destination === 'local' ? STATUS.local : STATUS.waiting
      const { date, projectName: project, unit } = payload
      const scores = [{ name, score: rawOf(operation), uid }]
      const correction = isCorrection(operation)
      const entry = { date, project, unit, status, qid, destination, correction, scores }
      change((earlier) => [...earlier.filter((one) => one.qid !== qid), entry])
    },
  }
}

/** What is known of an entry's record. */
interface Known {
  receipt: BusinessReceipt | null
  cancelled: boolean
  /** Where records go now. */
  destination: string
}

/** Where the entry's score is by now. */
export function historyStatus(entry: HistoryEntry, { receipt, cancelled, destination }: Known): string {
  const { qid } = entry
  if (!qid || !entry.destination) return '手机留存，电脑状态待核对'
  if (entry.destination === 'local') {
    return isTransferred(receipt) ? '已核对写入电脑，手机原件保留' : '手机已保存，待连接电脑核对'
  }
  if (receipt?.type !== 'classscore' || receipt.destination !== entry.destination) {
    return entry.destination === destination ? '手机已保存，等待同步' : '等待原电脑确认'
  }
  if (cancelled) return '已放弃这次修改'
  const businessId = bookedAs(qid, entry.correction)
  const record = { qid, type: 'classscore', destination: entry.destination, businessId }
  switch (verdictOf(record, receipt)) {
    case 'failed':
      return '电脑没收下，请核对'
    case 'committed':
      return '电脑已保存'
    case 'received':
      return '已发到电脑，待确认'
    default:
      return '电脑状态待核对'
  }
}

/** A score of a phone without a computer that the teacher has since looked through and booked on one. */
function isTransferred(receipt: BusinessReceipt | null): boolean {
  return (
    receipt?.type === 'classscore' &&
    receipt.destination === 'local' &&
    receipt.localTransfer === true &&
    receipt.state === 'committed' &&
    receipt.readback === true &&
    receipt['businessCommitted'] === true &&
    receipt['teacherConfirmed'] === true &&
    Boolean(receipt.businessId && receipt.sourceFingerprint && receipt.reviewedDestination)
  )
}

function entriesIn(stored: unknown): HistoryEntry[] {
  const { version, entries } = Object(stored) as { version?: unknown; entries?: unknown }
  return version === 1 && Array.isArray(entries) ? entries.filter(isEntry).slice(-MOST_ENTRIES) : []
}

function isEntry(value: unknown): value is HistoryEntry {
  const { voidedAt, date, project, unit, status, scores } = Object(value) as Partial<HistoryEntry>
  return (
    !voidedAt &&
    [date, project, unit].every((text) => typeof text === 'string') &&
    Object.values(STATUS).includes(status ?? '') &&
    Array.isArray(scores) &&
    scores.every(({ name, score }) => typeof name === 'string' && Number.isFinite(score))
  )
}
