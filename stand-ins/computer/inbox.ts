import type { InboxItem, ReceiptRow, ReceiptState } from '../../src/pe/m/hub/records.ts'
import { openJournal } from '../common/journal.ts'
import { Refusal } from '../common/refusal.ts'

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

/** What the inbox needs of the books. A book that lies in a database answers later. */
export interface InboxBooks {
  objection(item: InboxItem): string | undefined | Promise<string | undefined>
  numberOf(item: InboxItem): string | Promise<string>
  /** Fails with a `Refusal` when it turns out that the record cannot be booked. */
  enter(item: InboxItem): void | Promise<void>
}

/** Bookings and refusals take their turns: each begins when the one before has ended. */
export interface Inbox {
  /** The books hold again what was booked before this start. */
  readonly ready: Promise<void>
  /** Takes a batch in, all of it or, when a number is known with other content, none. */
  take(items: readonly InboxItem[]): void
  receipts(qids: readonly string[]): ReceiptRow[]
  /** Every record that ever came, oldest first. */
  records(): ReceivedRecord[]
  /** Books a record by hand, also one that was refused. */
  accept(qid: string): Promise<void>
  refuse(qid: string, reason: string): Promise<void>
  /** Books every record that waits, or refuses it when the books object; those that are not `due` wait on. */
  settle(due?: (item: InboxItem) => boolean): Promise<void>
}

/** The inbox kept in `file`; what it commits is entered in the books, behind the `earlier` records. */
export function openInbox(
  file: string,
  books: InboxBooks,
  now: () => Date,
  earlier: readonly InboxItem[] = [],
): Inbox {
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

  const commit = async (record: ReceivedRecord) => {
    const businessId = await books.numberOf(record)
    await books.enter(record)
    happen({ event: 'committed', qid: record.qid, businessId })
  }

  /** Why the record was not booked; nothing when it was. */
  const commitOrObject = async (record: ReceivedRecord): Promise<string | undefined> => {
    try {
      const objection = await books.objection(record)
      if (!objection) await commit(record)
      return objection
    } catch (error) {
      if (error instanceof Refusal) return error.message
      throw error
    }
  }

  let lastTurn: Promise<unknown> = Promise.resolve()
  const inTurn = (work: () => Promise<void>): Promise<void> => {
    const turn = lastTurn.then(work)
    lastTurn = turn.catch(() => undefined)
    return turn
  }

  const recordOf = (qid: string): ReceivedRecord => {
    const record = records.get(qid)
    if (!record) throw new Refusal(404, 'RECORD_UNKNOWN', `电脑里没有编号为 ${qid} 的登记`)
    return record
  }

  for (const event of journal.past) apply(event)
  const booked = journal.past.flatMap((event) => (event.event === 'committed' ? [recordOf(event.qid)] : []))

  return {
    ready: inTurn(async () => {
      for (const record of [...earlier, ...booked]) await books.enter(record)
    }),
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
    accept: (qid) =>
      inTurn(async () => {
        if (recordOf(qid).state !== 'committed') await commit(recordOf(qid))
      }),
    refuse: (qid, reason) =>
      inTurn(async () => {
        if (recordOf(qid).state === 'committed') {
          throw new Refusal(409, 'RECORD_COMMITTED', '这条登记已经入账，不能再拒收')
        }
        happen({ event: 'failed', qid, reason, byHand: true })
      }),
    settle: (due = () => true) =>
      inTurn(async () => {
        for (const record of records.values()) {
          if (record.state !== 'hub_received' || !due(record)) continue
          const reason = await commitOrObject(record)
          if (reason) happen({ event: 'failed', qid: record.qid, reason, byHand: false })
        }
      }),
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
