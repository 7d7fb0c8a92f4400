import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { BusinessReceipt, Payload } from '../../../hub/records.ts'
import type { ClassRoster } from '../../../recording/class/roster.ts'
import { verdictOf } from '../../../recording/sending/receipts.ts'
import type { SentRollCall } from '../records/message.ts'

/** One leave that a roll call of this phone recorded. Its members' order is part of the stored list. */
export interface LeaveEntry {
  /** Finds the entry again, wherever it stands by then. */
  lid: string
  className: string
  classId: string
  peClassId: string
  date: string
  rollcall_qid: string
  rollcall_destination: string
  student_uid: string
  name: string
  kind: string
  reason: string
  return_date: string
  at: string
  /** When the teacher closed it. */
  close_pending?: string
  close_qid?: string
  close_destination?: string
  closed_at?: string
}

const KEY = 'pe-m-leave-ledger.v1'
const MOST_ENTRIES = 200

export interface LeaveLedger {
  /** All entries, oldest first; fails when the stored list cannot be read. */
  read(): LeaveEntry[]
  /** Notes the leaves of a roll call, each once however often it is called. */
  record(sent: SentRollCall): void
  /** Takes them out again, if it can: the computer refused the roll call, and the next one brings its own. */
  forget(refused: SentRollCall): void
  find(lid: string): LeaveEntry | undefined
  replace(entry: LeaveEntry): void
}

/** The leaves of one teacher, whichever class and computer. */
export function createLeaveLedger({ local }: Pick<Env, 'local'>, hub: Pick<MHub, 'ownedKey'>): LeaveLedger {
  const read = () => {
    const list: unknown = JSON.parse(local.get(hub.ownedKey(KEY)) ?? '[]')
    if (!Array.isArray(list)) throw new Error('手机请假台账格式不正确')
    return list as LeaveEntry[]
  }
  const write = (entries: readonly LeaveEntry[]) => {
    const text = JSON.stringify(entries.slice(-MOST_ENTRIES))
    local.withRoom(() => local.set(hub.ownedKey(KEY), text))
    if (local.get(hub.ownedKey(KEY)) !== text) throw new Error('手机请假台账未能保存')
  }
  return {
    read,
    record(sent) {
      const rows = entriesOf(sent)
      if (rows.length === 0) return
      const entries = read()
      const known = new Set(entries.map(({ lid }) => lid))
      const fresh = rows.filter(({ lid }) => !known.has(lid))
      if (fresh.length > 0) write([...entries, ...fresh])
    },
    forget({ qid }) {
      try {
        const entries = read()
        const left = entries.filter((entry) => entry.rollcall_qid !== qid || isClosed(entry))
        if (left.length < entries.length) write(left)
      } catch {
        // A leave that stands in the list twice is all that comes of it.
      }
    },
    find: (lid) => read().find((entry) => entry.lid === lid),
    replace: (entry) => write(read().map((old) => (old.lid === entry.lid ? entry : old))),
  }
}

function entriesOf({ qid, at, binding, payload }: SentRollCall): LeaveEntry[] {
  const { className, classId, peClassId, date } = payload
  const rows = payload.mode === 'exceptions' ? payload.leave : []
  return rows.map(({ student_uid, name, kind, reason, return_date }) => ({
    lid: `ll-${qid}-${student_uid}`,
    className,
    classId,
    peClassId,
    date,
    rollcall_qid: qid,
    rollcall_destination: binding.destination,
    student_uid,
    name,
    kind,
    reason,
    return_date,
    at,
  }))
}

export const isClosed = ({ close_pending, closed_at }: LeaveEntry): boolean =>
  Boolean(close_pending || closed_at)

/** An entry without a class id belongs to the class of its name, where there is only one such class. */
export function isOfClass(entry: LeaveEntry, { className, classId, key }: ClassRoster): boolean {
  if (entry.classId) return entry.classId === classId
  return key === className && entry.className === className
}

/** Why this phone cannot close the leave now; empty when it can. */
export function originWarning(entry: LeaveEntry, destination: string): string {
  const { rollcall_qid, rollcall_destination } = entry
  if (!rollcall_qid || !rollcall_destination || rollcall_destination === 'local') {
    return '原点名电脑无法核对，请到原电脑人工核对销假'
  }
  return rollcall_destination === destination ? '' : '请连接原登记电脑后销假'
}

export function rangeText({ date, return_date }: LeaveEntry): string {
  return return_date && return_date !== date ? `${date} ~ ${return_date}` : date
}

/** What the computer has said of the closing. */
export function closeStatus(entry: LeaveEntry, receipt: BusinessReceipt | null): string {
  const { close_qid: qid = '', close_destination: destination = '' } = entry
  const verdict = destination && verdictOf({ qid, type: 'leave_close', destination }, receipt)
  if (verdict === 'committed') return '电脑已销假'
  return verdict === 'failed' ? '电脑没能销假，请到电脑上看一下' : '等电脑确认销假'
}

/** Tells the computer that the student is back. Its members' order is part of it. */
export function closeMessage(entry: LeaveEntry, roster: ClassRoster, closedAt: string): Payload {
  return {
    className: entry.className || roster.className,
    classId: entry.classId || roster.classId,
    peClassId: entry.peClassId || '',
    date: entry.date,
    student_uid: entry.student_uid || '',
    student_name: entry.name || '',
    reason: entry.reason || '',
    return_date: entry.return_date || '',
    closed_at: closedAt,
  }
}
