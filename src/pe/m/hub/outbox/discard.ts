import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { BusinessReceipt, Payload, QueueItem } from '../records.ts'
import { RECORD_NUMBER } from './receipts/store.ts'
import type { LockGuard } from './storage/queue-locks.ts'

const TAKEN = '这条电脑已经收到或已入账，不能删除；需要更正请用改分'
const LEAVING = '这条记录正在发送，请稍后再试；原件仍保留'
const ELSEWHERE = '这条记录可能已在原来的电脑里，请连回原电脑后再删除；原件仍保留'

type Deps = Pick<HubServices, 'connection' | 'locks' | 'outbox' | 'receipts' | 'refresh' | 'log' | 'bus'>

/** Deletes a class test that never reached the computer; a refused one may be withdrawn as well. */
export async function discardClassscore(hub: Deps, qid: string): Promise<boolean> {
  requireNumber(qid)
  requireNotTaken(hub.receipts.get(qid))
  const deleted = await hub.locks.flush(async () => {
    await requireUnknownThere(hub, qid)
    return hub.locks.write((guard) => {
      requireNotTaken(hub.receipts.get(qid))
      // A page whose teacher was away goes on sending without the lock.
      if (hub.outbox.posted(qid) === 'leaving') throw new HubError(LEAVING)
      return remove(hub, qid, 'classscore', guard)
    })
  })
  if (deleted === undefined) throw new HubError(LEAVING)
  return deleted
}

/** After a lost reply the computer may have the record, though the phone knows nothing of it. */
async function requireUnknownThere(hub: Deps, qid: string): Promise<void> {
  const posted = hub.outbox.posted(qid)
  if (posted === 'no') return
  if (posted === 'leaving') throw new HubError(LEAVING)
  if (hub.outbox.find(qid)?.destination !== hub.connection.destination()) throw new HubError(ELSEWHERE)
  if (await hub.refresh.knownThere(qid)) throw new HubError(TAKEN)
}

function requireNotTaken(receipt: BusinessReceipt | null): void {
  if (receipt && receipt.state !== 'failed') throw new HubError(TAKEN)
}

/**
 * Takes a result back before its retest is sent. Allowed without a computer: of two results for one student
 * and project the computer keeps the later one.
 */
export function discardFitness(hub: Deps, qid: string, studentUid = ''): Promise<boolean | number> {
  requireNumber(qid)
  return hub.locks.write((guard) => {
    const receipt = hub.receipts.get(qid)
    if (receipt && receipt.state !== 'failed') {
      throw new HubError('这条电脑已经收到或已保存，不能在手机上删除；新成绩到了电脑会替换它')
    }
    const item = hub.outbox.find(qid)
    if (item?.type !== 'fitness') return false
    const records = Array.isArray(item.data['records']) ? (item.data['records'] as Payload[]) : []
    const left = records.filter(
      (row) => String(row['student_uid'] || row['id'] || row['name']) !== studentUid,
    )
    if (studentUid && left.length === records.length) return false
    if (!studentUid || left.length === 0) return remove(hub, qid, 'fitness', guard)
    const stored = hub.outbox.stored(qid)
    if (!stored?.data) {
      throw new HubError('这条待传记录是旧格式，不能只替换其中一位学生；请先连上电脑把它传完，再补测')
    }
    // One that may have arrived stays as it was sent; the retest follows it and replaces the result.
    if (hub.outbox.posted(qid) === 'no') hub.outbox.change(qid, withRecords(stored, left), guard)
    return left.length
  })
}

/**
 * Deletes an entrance record, or a withdrawal, that the computer has refused. A record takes along the withdrawal
 * that waits behind it: there is nothing on the computer to withdraw.
 */
export function discardEntrance(hub: Deps, qid: string): Promise<boolean> {
  requireNumber(qid)
  return hub.locks.write((guard) => {
    if (hub.receipts.get(qid)?.state !== 'failed') throw new HubError('电脑没有拒收这条记录，请核对后再撤销')
    const refused = hub.outbox.find(qid)?.data
    const withdraws = ({ data }: QueueItem) =>
      data['deleted'] === true && data['record_id'] === refused?.['record_id']
    // The withdrawal first: without its record it would be free to go.
    const behind = refused && refused['deleted'] !== true ? hub.outbox.read().filter(withdraws) : []
    for (const item of behind) remove(hub, item.qid, 'entrance', guard)
    return remove(hub, qid, 'entrance', guard)
  })
}

/** What the record says of itself must stay true, or it would never be sent. */
function withRecords({ requestDigest: _, ...item }: QueueItem, records: Payload[]): QueueItem {
  return { ...item, data: { ...item.data, records } }
}

function remove(hub: Deps, qid: string, type: string, guard: LockGuard): boolean {
  // Throws while it is not known which computer the record belongs to.
  hub.connection.destination()
  if (hub.outbox.find(qid)?.type !== type) return false
  const refused = hub.receipts.peek(qid)?.state === 'failed'
  // First the log: where the app ends in between, nothing is listed that is nowhere.
  if (!refused) hub.log.forget(qid)
  hub.outbox.change(qid, undefined, guard)
  if (refused) hub.bus.send('withdrawn', { qid })
  return true
}

function requireNumber(qid: string): void {
  if (!RECORD_NUMBER.test(qid)) throw new HubError('记录编号无效')
}
