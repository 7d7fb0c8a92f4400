import { isMap } from '../../../../kit/plain-data.ts'
import type { BusinessReceipt } from '../../hub/records.ts'
import type { Message } from '../../recording/messages.ts'
import { type Outgoing, outgoingOf } from '../../recording/sending/outgoing.ts'
import { type Verdict, verdictOf } from '../../recording/sending/receipts.ts'
import type { MeetObject } from './tasks.ts'

/** Says that an object was submitted, and keeps it locked until the computer has answered and it was read anew. */
export interface MeetMarker {
  revision: unknown
  /** Empty in markers of earlier versions whose outcome is open. */
  qid: string
  uncertain: boolean
  /** The submission, until the outbox has it. */
  outgoing?: Outgoing | undefined
}

export const MARKER_ERROR = '无法核对当前教师与电脑的本机提交记录，请先到连接页确认身份和原电脑。'

/** Nothing without a marker. */
export type StoredMarker = MeetMarker | 'unreadable' | undefined

export function readMarker(text: string | null): StoredMarker {
  if (text === null) return undefined
  try {
    const stored: unknown = JSON.parse(text)
    if (!isMap(stored)) return 'unreadable'
    const { revision, qid, uncertain } = stored
    const outgoing = outgoingOf(stored)
    const number = typeof qid === 'string' ? qid : ''
    return {
      revision,
      qid: number,
      uncertain: uncertain === true || !number,
      outgoing: outgoing?.given ? undefined : outgoing,
    }
  } catch {
    return 'unreadable'
  }
}

export interface Standing {
  locked: boolean
  /** The number to ask the computer about. */
  qid: string
  /** Only the list of waiting records can tell more. */
  inDoubt: boolean
  guidance: Message
}

/** `receipt` is what the phone knows of the marker's record. */
export function standingOf(
  object: MeetObject,
  marker: StoredMarker,
  receipt: BusinessReceipt | null,
): Standing {
  const locked = (text: string, qid = '') =>
    ({ locked: true, qid, inDoubt: !object.error, guidance: { tone: 'warn', text } }) as const
  if (object.error) return locked(object.error)
  if (marker === 'unreadable') return locked(MARKER_ERROR)
  if (!marker) return { locked: false, qid: '', inDoubt: false, guidance: { text: '请核对旧值与待提交内容' } }
  const { revision, qid, uncertain } = marker
  // Booking a result raises the revision, so it must not read as a warning.
  if (receipt && verdictOn(receipt) === 'committed') {
    return { locked: true, qid, inDoubt: false, guidance: receiptWords(receipt) }
  }
  if (revision !== object.revision) {
    return locked(
      '此对象有旧修订号的手机提交，请核对原电脑与待传记录；当前输入是电脑新任务的旧值，不代表手机待传成绩。',
      qid,
    )
  }
  if (uncertain) return locked('此对象提交结果待核对，请查看待传记录与电脑原账；当前输入不是待传成绩。', qid)
  const text = '此对象已有提交编号，原结果保存在手机待传记录；当前输入显示电脑任务旧值，请先查回执。'
  return { locked: true, qid, inDoubt: false, guidance: { text } }
}

/** A marker knows only the number of its record; the receipt under that number tells the rest. */
const verdictOn = (receipt: BusinessReceipt): Verdict =>
  verdictOf({ qid: receipt.qid, type: receipt.type, destination: receipt.destination }, receipt)

/** Whether a re-read may free the object. Without a number only a new revision shows that the computer has moved on. */
export function isSettled(marker: MeetMarker, receipt: BusinessReceipt | null, fresh: MeetObject): boolean {
  if (!marker.qid) return fresh.revision !== marker.revision
  return receipt !== null && ['committed', 'failed'].includes(verdictOn(receipt))
}

export function receiptWords(receipt: BusinessReceipt | null): Message {
  if (!receipt) return { text: '暂无电脑回执，请核对原电脑与待传记录。' }
  switch (verdictOn(receipt)) {
    case 'received':
      return { text: '电脑已收到，仍在等待赛事原账确认。' }
    case 'committed':
      return { tone: 'ok', text: '已业务入账，并已从电脑赛事原账读回确认。请在电脑端复核后再公布。' }
    case 'unknown':
      return { tone: 'warn', text: '电脑回执缺少原账读回证明，请在电脑赛事页核对；手机原始登记仍保留。' }
    case 'failed':
      return {
        tone: 'warn',
        text: `电脑业务入账失败或旧版本冲突：${receipt.reason || '请到电脑赛事页核对'}。手机原始登记仍保留；请核对电脑原账和修订号，再决定是否重新读取任务更正。`,
      }
    default:
      return { text: '本机已保存，等待发送到原配对电脑。' }
  }
}
