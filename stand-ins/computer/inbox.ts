import type { InboxItem, ReceiptRow, ReceiptState } from '../../src/pe/m/hub/records.ts'
import type { Books } from './books/books.ts'
import { openJournal } from './journal.ts'
import { Refusal } from './refusal.ts'

/** A record as the computer holds it. */
export interface ReceivedRecord extends InboxItem {
  /** When it came for the first time. */
  at: string
  /** How often it was posted. */
  posts: number
  state: ReceiptState
  businessId?: string
  reason?: string
}

type Event =
  | { event: 'received'; at: string; item: InboxItem }
  | { event: 'repeated'; qid: string }
  | { event: 'committed'; qid: string; businessId: string }
  | { event: 'failed'; qid: string; reason: string; byHand: boolean }

export interface Inbox {
  /** Takes a batch in, all of it or, when a number is known with other content, none. */
  take(items: readonly InboxItem[]): void
  receipts(qids: readonly string[]): ReceiptRow[]
  /** Every record that ever came, oldest first. */
  records(): ReceivedRecord[]
  /** Books a record by hand, also one that was refused. */
  accept(qid: string): void
  refuse(qid: string, reason: string): void
  /** Books every record that waits, or refuses it when the books object. */
  settle(): void
}

/** The inbox kept in `file`; what it commits is entered in the books. */
export function openInbox(file: string, books: Books, now: () => Date): Inbox {
  const records = new Map<string, ReceivedRecord>()
  const refusedByHand = new Set<string>()
  const journal = openJournal<Event>(file)

  const apply = (event: Event) => {
    if (event.event === 'received') {
      records.set(event.item.qid, { ...event.item, at: event.at, posts: 1, state: 'hub_received' })
      return
    }
    const record = recordOf(event.qid)
    if (event.event === 'repeated') {
      record.posts += 1
      if (record.state === 'failed' && !refusedByHand.has(event.qid)) record.state = 'hub_received'
    }
    if (event.event === 'committed') {
      books.enter(record)
      record.businessId = event.businessId
      record.state = 'committed'
      delete record.reason
    }
    if (event.event === 'failed') {
      record.state = 'failed'
      record.reason = event.reason
      if (event.byHand) refusedByHand.add(event.qid)
    }
  }

  const happen = (event: Event) => {
    apply(event)
    journal.add(event)
  }

  const commit = (record: ReceivedRecord) =>
    happen({ event: 'committed', qid: record.qid, businessId: books.numberOf(record) })

  const recordOf = (qid: string): ReceivedRecord => {
    const record = records.get(qid)
    if (!record) throw new Refusal(404, 'RECORD_UNKNOWN', `电脑里没有编号为 ${qid} 的登记`)
    return record
  }

  for (const event of journal.past) apply(event)

  return {
    take(items) {
      const changed = items.find((item) => {
        const known = records.get(item.qid) ?? items.find(({ qid }) => qid === item.qid)
        return known && contentOf(known) !== contentOf(item)
      })
      if (changed) throw new Refusal(409, 'QID_CONFLICT', `编号 ${changed.qid} 已用于另一份登记，本次未收`)
      for (const { qid, type, data } of items) {
        if (records.has(qid)) happen({ event: 'repeated', qid })
        else happen({ event: 'received', at: now().toISOString(), item: { qid, type, data } })
      }
    },
    receipts: (qids) =>
      qids.flatMap((qid) => {
        const record = records.get(qid)
        return record ? [receiptOf(record)] : []
      }),
    records: () => [...records.values()].map((record) => ({ ...record })),
    accept(qid) {
      if (recordOf(qid).state !== 'committed') commit(recordOf(qid))
    },
    refuse(qid, reason) {
      if (recordOf(qid).state === 'committed') {
        throw new Refusal(409, 'RECORD_COMMITTED', '这条登记已经入账，不能再拒收')
      }
      happen({ event: 'failed', qid, reason, byHand: true })
    },
    settle() {
      for (const record of records.values()) {
        if (record.state !== 'hub_received') continue
        const reason = books.objection(record)
        if (reason) happen({ event: 'failed', qid: record.qid, reason, byHand: false })
        else commit(record)
      }
    },
  }
}

function contentOf({ type, data }: InboxItem): string {
  return JSON.stringify([type, data])
}

function receiptOf({ qid, type, state, businessId, reason }: ReceivedRecord): ReceiptRow {
  return {
    qid,
    type,
    state,
    readback: state === 'committed',
    ...(businessId !== undefined && { businessId }),
    ...(state === 'failed' && reason !== undefined && { reason }),
  }
}
