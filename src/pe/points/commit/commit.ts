import { fieldsOf } from '../../../kit/plain-data.ts'
import { bookBatch, requireDistinctIds } from './batch.ts'
import { hubPointsRows } from './batch-rows.ts'
import { type LockHost, ledgerLock, type PointsBooks } from './books.ts'
import { bookReversal, hubReversalBatch } from './reversal.ts'

export interface CommitOptions extends PointsBooks {
  host: LockHost
  /** The message as it came; it is checked here. */
  data: unknown
  /** The class under which the computer files the message. */
  classId: string
}

/** What the phone waits for before it lets its record go. */
export interface Committed {
  readback: true
  businessId: string
}

/** Books a phone's message once, however often it comes. A refusal is an error in the teacher's words. */
export async function commitHubPoints(options: CommitOptions): Promise<Committed> {
  const sid =
    'reversal' in fieldsOf(options.data) ? await commitHubReversal(options) : await commitBatch(options)
  return { readback: true, businessId: `points:${sid}` }
}

async function commitBatch(options: CommitOptions): Promise<string> {
  const locked = ledgerLock(options.host, '积分跨页面保存锁不可用，原批次保留待核对')
  const batch = hubPointsRows(options.data, options.classId)
  requireDistinctIds(batch)
  await locked(() => bookBatch(batch, options))
  return batch.sid
}

async function commitHubReversal(options: CommitOptions): Promise<string> {
  const locked = ledgerLock(options.host, '积分跨页面保存锁不可用，撤销原件保留待核对')
  const reversal = hubReversalBatch(fieldsOf(options.data), options.classId)
  await locked(() => bookReversal(reversal, options))
  return reversal.sid
}
