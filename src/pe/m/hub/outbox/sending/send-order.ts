import type { BusinessReceipt, QueueItem } from '../../records.ts'
import { classscoreBusinessId } from '../receipts/business-ids.ts'
import { isProven } from '../receipts/rules.ts'
import { changeOf, scoreTargets } from '../scores/targets.ts'
import { isOrder } from '../storage/queue-order.ts'

/** What the order of sending depends on, besides the records themselves. */
export interface SendFacts {
  scope: string
  destination: string
  receiptOf(qid: string): BusinessReceipt | null
  pending(item: QueueItem): boolean
  /** A committed cancellation names this record. */
  cancelled(qid: string): boolean
  /** Nothing is left of this record, not even a receipt: a full phone gives up only those of booked ones. */
  forgotten(qid: string): boolean
}

export interface SendOrder {
  /** What may go now, in its order. */
  send: QueueItem[]
  /** What the teacher has to know, if anything. */
  notice?: string
}

export const ORDER_BROKEN = '本机成绩保存顺序无法核验，原件已保留，请核对后再传送'
export const EARLIER_REFUSED = '该成绩的较早原件在电脑入账失败，原件和更正已保留，请先在原电脑核对'

/**
 * A record waits for every earlier one that writes the same score, until that is booked: a correction never
 * reaches the computer before what it corrects. Records on other scores go ahead.
 */
export function orderForSending(items: readonly QueueItem[], facts: SendFacts): SendOrder {
  const orders = items.flatMap(({ queueOrder }) => (queueOrder === undefined ? [] : [queueOrder]))
  if (!orders.every(isOrder)) return { send: [], notice: ORDER_BROKEN }

  const earlier = createEarlier()
  const send: QueueItem[] = []
  let notice: string | undefined
  const present = new Set(items.filter(({ type }) => type === 'classscore').map(({ qid }) => qid))
  for (const item of [...items].sort(bySendOrder)) {
    const targets = scoreTargets(item)
    if (facts.pending(item)) {
      // Records of earlier versions have no place in the order: nothing holds them.
      const isOld = item.queueOrder === undefined
      const held = (isOld ? [] : earlier.conflicting(item.type, targets)).filter((before) =>
        blocks(before, item, facts),
      )
      const refused = held.some(({ qid }) => facts.receiptOf(qid)?.state === 'failed')
      if (refused) notice = EARLIER_REFUSED
      if (isOld || (held.length === 0 && !waitsForOriginal(item, present, facts))) send.push(item)
    }
    earlier.add(item, targets)
  }
  return notice ? { send, notice } : { send }
}

/**
 * Two tabs can take the same place: a browser hands the lock on before it shows the other's writes. Records of
 * earlier versions have no place, and stay as they were read.
 */
function bySendOrder(one: QueueItem, other: QueueItem): number {
  const byPlace = (one.queueOrder ?? 0) - (other.queueOrder ?? 0)
  if (byPlace !== 0 || one.queueOrder === undefined) return byPlace
  return Date.parse(one.at) - Date.parse(other.at) || (one.qid < other.qid ? -1 : 1)
}

/** The records seen so far, found by the scores that they write. */
function createEarlier() {
  const byTarget = new Map<string, QueueItem[]>()
  const byType = new Map<string, { all: QueueItem[]; unclear: QueueItem[] }>()
  const ofType = (type: string) => {
    const found = byType.get(type) ?? { all: [], unclear: [] }
    byType.set(type, found)
    return found
  }
  return {
    add(item: QueueItem, targets: string[] | undefined) {
      if (targets?.length === 0) return
      const { all, unclear } = ofType(item.type)
      all.push(item)
      if (!targets) unclear.push(item)
      for (const target of new Set(targets)) {
        const key = `${item.type} ${target}`
        byTarget.set(key, [...(byTarget.get(key) ?? []), item])
      }
    },
    conflicting(type: string, targets: string[] | undefined): QueueItem[] {
      const { all, unclear } = ofType(type)
      if (!targets) return all
      if (targets.length === 0) return []
      return [
        ...new Set([...unclear, ...targets.flatMap((target) => byTarget.get(`${type} ${target}`) ?? [])]),
      ]
    },
  }
}

function blocks(before: QueueItem, item: QueueItem, facts: SendFacts): boolean {
  const receipt = facts.receiptOf(before.qid)
  const failed = receipt?.state === 'failed'
  if (failed && isVoid(before)) return false
  if (before.type !== 'classscore') return !isProven(receipt)
  if (facts.cancelled(before.qid) || confirmsClassscore(before, receipt, item, facts)) return false
  const cancels = before.data['cancel_correction'] as { qid?: unknown } | undefined
  if (failed && cancels) {
    const correction = { ...before, qid: String(cancels.qid), data: { correction: {} } }
    if (isBooked(correction, item, facts)) return false
  }
  const gaveUp = item.data['cancel_correction'] as { qid?: unknown } | undefined
  return !(failed && gaveUp?.qid === before.qid && receipt.destination === item.destination)
}

/** A correction whose original has left the phone goes only after a booked original. */
function waitsForOriginal(item: QueueItem, present: ReadonlySet<string>, facts: SendFacts): boolean {
  const change = item.type === 'classscore' ? changeOf(item.data) : undefined
  if (!change) return false
  const qid = String(change['target_qid'])
  return !present.has(qid) && !isBooked({ ...item, qid, data: {} }, item, facts)
}

function isBooked(record: QueueItem, candidate: QueueItem, facts: SendFacts): boolean {
  return (
    confirmsClassscore(record, facts.receiptOf(record.qid), candidate, facts) || facts.forgotten(record.qid)
  )
}

/** Whether the receipt shows that the computer has booked this class-test record, for this teacher and computer. */
function confirmsClassscore(
  item: QueueItem,
  receipt: BusinessReceipt | null,
  candidate: QueueItem | undefined,
  { scope, destination }: Pick<SendFacts, 'scope' | 'destination'>,
): boolean {
  return (
    receipt?.qid === item.qid &&
    receipt.type === 'classscore' &&
    isProven(receipt) &&
    receipt.businessId === classscoreBusinessId(item) &&
    [receipt, item, candidate ?? item].every(
      (one) => one.ownerScope === scope && one.destination === destination,
    )
  )
}

/** A void that was refused has changed nothing. */
function isVoid({ type, data }: QueueItem): boolean {
  if (type === 'entrance') return data['deleted'] === true
  return data['void_score'] !== undefined || data['void_marks'] !== undefined
}
