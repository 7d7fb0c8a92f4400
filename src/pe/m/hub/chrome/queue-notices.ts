import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import type { BusinessReceipt, QueueItem } from '../records.ts'
import { isTeachersOwn } from '../sync/stored-boxes.ts'
import { isTransferable } from '../transfer/recoverable.ts'
import { createDismissals } from './dismissals.ts'

const DAY_MS = 86_400_000
const MOST_REFUSALS = 200

/** What the teacher has to know of the records on this phone. */
export interface QueueNotice {
  text: string
  /** Records are held on the phone: the connection page helps. */
  held: boolean
  /** The refused record that the text tells of. */
  refused?: string
  /** The records among them for which nothing can be done here. */
  stranded: readonly string[]
  /** Whom, which computer and which page it was written for. */
  for: string
}

export interface QueueNotices {
  /** Nothing while all goes well by itself, or while the teacher is not confirmed. */
  current(): QueueNotice | undefined
  /** The teacher knows of what the notice tells; ignored when it is no longer for who is here now. */
  dismiss(notice: QueueNotice): void
}

export type NoticeDeps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'witnesses'
  | 'connection'
  | 'outbox'
  | 'receipts'
  | 'refresh'
  | 'changes'
  | 'transfers'
  | 'bus'
>

export function createQueueNotices(env: Pick<Env, 'local' | 'clock'>, hub: NoticeDeps): QueueNotices {
  const refusals = createDismissals(env, hub, 'pe-m-failed-notice-dismissed', (qids) =>
    qids.slice(-MOST_REFUSALS),
  )
  // Apart from the refusals: a stranded record may come home, and be refused there.
  const strandings = createDismissals(env, hub, 'pe-m-stranded-notice-dismissed', (qids) =>
    qids.filter((qid) => hub.outbox.find(qid)),
  )
  // Whoever takes a refused record back knows of it. Its receipt stays, for the list of records.
  hub.bus.on('withdrawn', ({ qid }) => refusals.add([qid]))

  const mayShow = () =>
    !hub.surroundings.insideApp() ||
    (hub.epochs.verified && !hub.account.returnPending() && hub.witnesses.ready())

  const audience = () =>
    JSON.stringify([
      hub.scope.stored(),
      hub.epochs.accountGeneration,
      hub.connection.destination(),
      hub.pairs.navigationToken(),
    ])

  /** A refused record that still concerns somebody. */
  const refusedRecord = (destination: string) => {
    const known = refusals.known()
    return hub.receipts.live().find((receipt) => {
      // Before the computer has acknowledged this phone's own post, the refusal may answer another phone.
      const refused = receipt.state === 'failed' && !receipt.awaitingLocalAck
      if (!refused || receipt.destination !== destination || !isTeachersOwn(receipt)) return false
      return !known.has(receipt.qid) && !settledOtherwise(receipt)
    })
  }

  const settledOtherwise = ({ type, qid, classscoreCancellation }: BusinessReceipt) =>
    (type === 'classscore' && hub.changes.cancelledClassscore(qid) !== null) ||
    hub.receipts.peek(String(classscoreCancellation?.['qid'] ?? ''))?.state === 'committed'

  return {
    current() {
      if (!mayShow()) return undefined
      const destination = hub.connection.destination()
      const scope = hub.scope.stored()
      const { held, stranded } = countHeld(hub.outbox.waiting().filter(isTeachersOwn), {
        now: env.clock.now(),
        destination,
        sentOn: (item) => hub.transfers.staged(item, scope, destination),
        canGoOn: (item) => isTransferable(hub, item),
        known: strandings.known(),
      })
      const refused = refusedRecord(destination)
      const text = noticeText({ held, refused, unreadable: hub.refresh.invalidCount() })
      if (!text) return undefined
      return {
        text,
        held: sum(held) > 0,
        stranded,
        for: audience(),
        ...(refused && { refused: refused.qid }),
      }
    },
    dismiss(notice) {
      if (!mayShow() || audience() !== notice.for) return
      if (notice.refused) refusals.add([notice.refused])
      if (notice.stranded.length > 0) strandings.add(notice.stranded)
    },
  }
}

/** Records that won't leave by themselves, each counted once. */
export interface HeldRecords {
  phoneOnly: number
  otherComputer: number
  sentOn: number
  overdue: number
}

interface HeldFacts {
  now: number
  /** Where records go now. */
  destination: string
  /** The record was handed to the present computer, which has not confirmed it yet. */
  sentOn(item: QueueItem): boolean
  /** The teacher can hand it to the present computer. */
  canGoOn(item: QueueItem): boolean
  /** Records that can't go on, of which the teacher knows. */
  known: ReadonlySet<string>
}

function countHeld(
  items: readonly QueueItem[],
  { now, destination, sentOn, canGoOn, known }: HeldFacts,
): { held: HeldRecords; stranded: string[] } {
  const held: HeldRecords = { phoneOnly: 0, otherComputer: 0, sentOn: 0, overdue: 0 }
  const stranded: string[] = []
  for (const item of items) {
    const isLocal = item.destination === 'local'
    if (item.destination === destination && !isLocal) {
      if (now - Date.parse(item.at) > DAY_MS) held.overdue += 1
    } else if (item.destination !== destination && sentOn(item)) held.sentOn += 1
    else {
      const isStranded = !canGoOn(item)
      if (isStranded && known.has(item.qid)) continue
      if (isStranded) stranded.push(item.qid)
      held[isLocal ? 'phoneOnly' : 'otherComputer'] += 1
    }
  }
  return { held, stranded }
}

const sum = (held: HeldRecords) => held.phoneOnly + held.otherComputer + held.sentOn + held.overdue

/** Empty when there is nothing to say. */
function noticeText(facts: {
  held: HeldRecords
  refused?: Pick<BusinessReceipt, 'reason'> | undefined
  unreadable: number
}): string {
  const { held, refused, unreadable } = facts
  const reasons = [
    held.phoneOnly > 0 && `${held.phoneOnly} 条是没连电脑时记的，连上电脑后再传送`,
    held.otherComputer > 0 && `${held.otherComputer} 条不属于当前电脑`,
    held.sentOn > 0 && `${held.sentOn} 条已转送到这台电脑，请到电脑「手机资料核对」确认保存`,
    held.overdue > 0 && `${held.overdue} 条超过 1 天还没送到电脑`,
  ].filter(Boolean)
  return [
    unreadable > 0 && `有 ${unreadable} 条电脑返回的结果读不懂，记录仍在手机里，请稍后重试`,
    refused && `有 1 条记录电脑没收下：${refused.reason || '请到电脑上看一下再重试'}`,
    reasons.length > 0 && `有 ${sum(held)} 条记录存在手机里，需要你处理一下（${reasons.join('，')}）`,
  ]
    .filter(Boolean)
    .join('；')
}
