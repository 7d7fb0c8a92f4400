import { fieldsOf, isSet, textOf } from '../../../../../kit/plain-data.ts'
import type { BusinessReceipt, QueueItem } from '../../records.ts'
import { classscoreBusinessId } from '../receipts/business-ids.ts'
import { isProven } from '../receipts/rules.ts'
import { changeOf, scoreStudents, scoreTargets } from '../scores/targets.ts'
import { isOrder } from '../storage/queue-order.ts'

/** What the order of sending depends on, besides the records themselves. */
export interface SendFacts {
  scope: string
  destination: string
  receiptOf(qid: string): BusinessReceipt | null
  pending(item: QueueItem): boolean
  /** A committed cancellation names this record. */
  cancelled(qid: string): boolean
  /** Nothing is left of this record, not even a receipt. */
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
 * reaches the computer before what it corrects. Records on other scores go ahead. A void names only students, and
 * so concerns all their records, but nobody else's.
 */
export function orderForSending(items: readonly QueueItem[], facts: SendFacts): SendOrder {
  const orders = items.flatMap(({ queueOrder }) => (queueOrder === undefined ? [] : [queueOrder]))
  if (!orders.every(isOrder)) return { send: [], notice: ORDER_BROKEN }

  const isRefused = (qid: string) => {
    const receipt = facts.receiptOf(qid)
    return receipt?.state === 'failed' && receipt.destination === facts.destination
  }
  const earlier = createEarlier()
  /** Refused records, and those that wait for one. */
  const stuck = new Set<string>()
  const send: QueueItem[] = []
  let notice: string | undefined
  const present = new Set(items.filter(({ type }) => type === 'classscore').map(({ qid }) => qid))
  for (const item of [...items].sort(bySendOrder)) {
    const writing = writingOf(item)
    const isPending = facts.pending(item)
    // Records of earlier versions have no place in the order: nothing holds them.
    const isOld = item.queueOrder === undefined
    // All that a refused correction had to wait for is settled, and what came after it waits for this.
    const isFree = isOld || isRefused(givenUpBy(item))
    const held = (isPending && !isFree ? earlier.conflicting(writing) : []).filter(
      (before) => blocks(before, item, facts) && !(stuck.has(before.qid) && isOfOtherTask(before, item)),
    )
    if (held.some(({ qid }) => isRefused(qid))) notice = EARLIER_REFUSED
    if (isRefused(item.qid) || held.some(({ qid }) => stuck.has(qid))) stuck.add(item.qid)
    if (isPending && (isOld || (held.length === 0 && !waitsForOriginal(item, present, facts))))
      send.push(item)
    earlier.add(writing)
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

/** A record with what it writes, read once. */
interface Writing {
  item: QueueItem
  targets: readonly string[] | undefined
  students: ReadonlySet<string> | undefined
  strikes: boolean
}

function writingOf(item: QueueItem): Writing {
  return { item, targets: scoreTargets(item), students: scoreStudents(item), strikes: isVoid(item) }
}

/** The records seen so far, found by the scores that they write. */
function createEarlier() {
  const byTarget = new Map<string, Writing[]>()
  const byType = new Map<string, { all: Writing[]; unclear: Writing[] }>()
  const ofType = (type: string) => {
    const found = byType.get(type) ?? { all: [], unclear: [] }
    byType.set(type, found)
    return found
  }
  return {
    add(writing: Writing) {
      const { item, targets } = writing
      if (targets?.length === 0) return
      const { all, unclear } = ofType(item.type)
      all.push(writing)
      if (!targets) unclear.push(writing)
      for (const target of new Set(targets)) {
        const key = `${item.type} ${target}`
        byTarget.set(key, [...(byTarget.get(key) ?? []), writing])
      }
    },
    conflicting(writing: Writing): QueueItem[] {
      const { item, targets } = writing
      if (targets?.length === 0) return []
      const { all, unclear } = ofType(item.type)
      const concerned = (targets ? unclear : all).filter(
        (one) => !(one.strikes || writing.strikes) || shareStudent(one, writing),
      )
      const onTargets = (targets ?? []).flatMap((target) => byTarget.get(`${item.type} ${target}`) ?? [])
      return [...new Set([...concerned, ...onTargets])].map((one) => one.item)
    },
  }
}

/** Where a record does not name all its students, it may be anybody's. */
function shareStudent({ students: some }: Writing, { students: others }: Writing): boolean {
  if (!some || !others) return true
  const [fewer, more] = some.size < others.size ? [some, others] : [others, some]
  for (const student of fewer) if (more.has(student)) return true
  return false
}

function blocks(before: QueueItem, item: QueueItem, facts: SendFacts): boolean {
  const receipt = facts.receiptOf(before.qid)
  const failed = receipt?.state === 'failed'
  if (failed && isVoid(before)) return false
  if (before.type !== 'classscore') return !isProven(receipt)
  if (facts.cancelled(before.qid) || confirmsClassscore(before, receipt, item, facts)) return false
  const givenUp = failed && givenUpBy(before)
  return !(givenUp && isBooked({ ...before, qid: givenUp, data: { correction: {} } }, item, facts))
}

/** The number of the refused correction that this record takes back, if any. */
function givenUpBy({ data }: QueueItem): string {
  return textOf(fieldsOf(data['cancel_correction'])['qid'])
}

/** The page lists only the attempts under its own version of a test task: nobody could clear the way for the others. */
function isOfOtherTask(before: QueueItem, item: QueueItem): boolean {
  const { task_id, task_revision } = before.data
  const isSame = task_id === item.data['task_id'] && task_revision === item.data['task_revision']
  return before.type === 'entrance' && isSet(task_id) && !isSame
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
