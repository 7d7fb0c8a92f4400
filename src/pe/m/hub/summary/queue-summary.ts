import type { HubServices } from '../hub-services.ts'
import { isProven, RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import { contextOf, detailsOf, isForThisComputer } from '../outbox/record-context.ts'
import type { RecordBasis } from '../outbox/services.ts'
import type {
  BusinessReceipt,
  QueueItem,
  QueueSummaryRow,
  ReceiptState,
  RecordState,
  RecordTarget,
} from '../records.ts'
import { isTeachersOwn } from '../sync/stored-boxes.ts'
import { isTransferable } from '../transfer/recoverable.ts'
import { navigationOf } from './record-navigation.ts'

/** The status of a record that was handed to the present computer as a transfer. */
export const SENT_ON = '已转送当前电脑，等待电脑逐条确认'
/** How the status of a record that the computer has refused begins. */
export const REFUSED = '电脑业务入账失败：'

type Deps = Pick<
  HubServices,
  'surroundings' | 'scope' | 'pairs' | 'contexts' | 'outbox' | 'receipts' | 'transfers' | 'changes'
>

/** What the phone knows of a queued record beside the record itself. */
export interface ItemFacts {
  receipt: BusinessReceipt | null
  /** It still waits to be delivered. */
  pending: boolean
  /** The computer that took it over as a transfer has it in its books as it stands now. */
  transferred: boolean
  /** It lies before the present computer as a transfer, and a teacher has to save it there. */
  sentOn: boolean
  /** The computer confirmed that the teacher gave this refused score up. */
  givenUp: boolean
  /** It can go to the present computer as a transfer. */
  transferable?: boolean
}

/** What became of each record in the outbox, in its order. */
export function queueSummary(hub: Deps): QueueSummaryRow[] {
  if (hub.scope.restrictedRole()) return []
  const basis = hub.contexts.basis()
  const own = hub.outbox.read().filter(isTeachersOwn)
  return own.map((item) => {
    const receipt = hub.receipts.peek(item.qid)
    return queueRow(item, basis, {
      receipt,
      pending: hub.transfers.pending(item),
      transferred: receipt?.localTransfer === true && hub.transfers.confirmed(item),
      sentOn:
        item.destination !== basis.destination && hub.transfers.staged(item, basis.scope, basis.destination),
      givenUp:
        receipt?.state === 'failed' &&
        item.type === 'classscore' &&
        hub.changes.cancelledClassscore(item.qid) !== null,
      transferable: isTransferable(hub, item),
    })
  })
}

export function queueRow(item: QueueItem, basis: RecordBasis, facts: ItemFacts): QueueSummaryRow {
  const details = detailsOf(item, basis)
  const answer = answerTo(item, basis, facts)
  const isCurrent = details.target === 'current'
  const sourceClear = isCurrent && isForThisComputer(item, basis)
  const unclear = isCurrent && !sourceClear
  const context = answer === 'unclear' ? null : contextOf(item, basis)
  return {
    type: String(item.type ?? ''),
    at: String(item.at ?? ''),
    status: statusOf(answer, unclear, details.target, facts),
    qid: typeof item.qid === 'string' ? item.qid : '',
    state: unclear ? 'needs' : stateOf(answer, details.target),
    retryMode: sourceClear ? retryMode(item, answer, facts) : '',
    pendingSend: isCurrent && facts.pending,
    ...(details.target === 'other' && facts.transferable && { transferable: true }),
    ...details,
    ...(context && {
      peClassId: context.peClassId,
      businessDate: context.businessDate,
      originalQid: context.originalQid,
    }),
    ...navigationOf(sourceClear ? context : null, item.type, basis),
  }
}

/** The computer's word on a record; `unclear` when it may be about something else. */
type Answer = ReceiptState | 'none' | 'unclear'

function answerTo(item: QueueItem, basis: RecordBasis, { receipt, transferred }: ItemFacts): Answer {
  // A refusal before the computer has acknowledged this phone's own post may answer another phone.
  if (!receipt || receipt.awaitingLocalAck) return 'none'
  if (receipt.type !== item.type || receipt.destination !== item.destination) return 'unclear'
  if (receipt.localTransfer) return transferred ? 'committed' : 'none'
  const valid =
    isForThisComputer(receipt, basis) &&
    RECEIPT_STATES.includes(receipt.state) &&
    (receipt.state !== 'committed' || isProven(receipt))
  return valid ? receipt.state : 'unclear'
}

function stateOf(answer: Answer, target: RecordTarget): RecordState {
  if (answer === 'committed') return 'committed'
  if (answer === 'hub_received') return 'received'
  if (answer !== 'none' || target === 'other') return 'needs'
  return target === 'local' ? 'local' : 'queued'
}

function retryMode(item: QueueItem, answer: Answer, { givenUp }: ItemFacts): QueueSummaryRow['retryMode'] {
  if (answer === 'none') return 'queue'
  return answer === 'failed' && item.type === 'classscore' && !givenUp ? 'classscore' : ''
}

function statusOf(
  answer: Answer,
  sourceUnclear: boolean,
  target: RecordTarget,
  { receipt, transferred, sentOn, givenUp }: ItemFacts,
): string {
  if (answer === 'unclear') return '电脑回执与原记录无法核对，请在原电脑检查；原件仍保留'
  if (sourceUnclear) return '原账号或电脑来源暂不能核对，请回原环境查看'
  if (answer !== 'none' && givenUp) return '电脑已确认放弃这次修改，手机原件保留'
  if (answer === 'failed') return `${REFUSED}${receipt?.reason || '请在电脑端核对'}`
  if (answer === 'hub_received') return '电脑已收到，等待业务入账'
  if (answer === 'committed' && transferred) return '已核对写入电脑，手机原件保留'
  if (target === 'current') return '等待补传到当前电脑'
  if (sentOn) return SENT_ON
  return target === 'local' ? '本机记录，待核对传送' : '等待连接原配对电脑'
}
