/*
 * Turns the newest entries of the hub's log into rows for the 记录 panel. Each entry is paired with
 * the receipt kept under its number, if that receipt fits, and the two together decide state and
 * wording. Nothing is stored here: the rows are worked out from the hub at each call.
 */
import { clockTime } from '../../../../../kit/time/local-date.ts'
import type { RecordState } from '../../../../../kit/ui/scores/score-row.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { BusinessReceipt, LogEntry } from '../../../hub/records.ts'
import { recordPage } from '../../../shell/todo/flow.ts'

/**
 * The log is cut to this length before the rows are made, so receipts are looked up for eight
 * entries at most.
 */
const SHOWN = 8

/**
 * A type that is not listed, such as `team_attend`, is titled 登记记录.
 */
const LABELS: ReadonlyMap<string, string> = new Map([
  ['rollcall', '点名签到'],
  ['classscore', '随堂测试'],
  ['fitness', '体质健康'],
  ['entrance', '体育中考'],
  ['points', '积分记录'],
  ['queueview', '队列签到'],
  ['todo', '随手待办'],
  ['snap', '随手拍'],
  ['final', '期末成绩'],
])

/** What the cloud has taken is logged under these types, and without a number of the outbox. */
const CLOUD_TYPES: readonly string[] = ['team_attend', 'team_record']

export interface RecentRecord {
  key: string
  title: string
  note: string
  state: RecordState
  status: string
  address: string
}

type Hub = Pick<MHub, 'crossComputerSent' | 'localDate' | 'receipt' | 'weekLog'>

/** What the teacher recorded lately, newest first, each with how far it has come. */
export function recentRecords(hub: Hub): RecentRecord[] {
  return hub
    .weekLog()
    .slice(0, SHOWN)
    .map((entry) => ({
      key: `${entry.at} ${entry.qid}`,
      title: [LABELS.get(entry.type) ?? '登记记录', entry.cls].filter(Boolean).join(' · '),
      note: [timeOf(entry.at, hub), entry.label].filter(Boolean).join(' · '),
      ...standing(entry, receiptOf(entry, hub), hub),
      address: recordPage(entry.qid),
    }))
}

/** A receipt under the record's number that speaks of something else says nothing of it. */
function receiptOf({ qid, destination, type }: LogEntry, hub: Hub): BusinessReceipt | undefined {
  // An entry without a number has no receipt to look up. Destination and type must both agree with
  // the entry.
  const receipt = qid ? hub.receipt(qid) : null
  return receipt?.destination === destination && receipt.type === type ? receipt : undefined
}

function standing(
  { qid, destination, type }: LogEntry,
  receipt: BusinessReceipt | undefined,
  hub: Hub,
): Pick<RecentRecord, 'state' | 'status'> {
  // The order of these checks decides the wording. Saved needs all three: committed, read back,
  // and a number that is not blank. With `businessId: ' '` the trimmed text is empty, so the
  // record falls through and, unless an earlier rule takes it, reads as not yet sent.
  const proven = receipt?.state === 'committed' && receipt.readback === true && receipt.businessId?.trim()
  if (proven) return { state: 'committed', status: '已存到电脑' }
  if (receipt?.state === 'failed') return { state: 'failed', status: '电脑未保存，请查看' }
  if (qid && hub.crossComputerSent(qid)) return { state: 'received', status: '已转送，等电脑确认' }
  if (!qid && CLOUD_TYPES.includes(type)) return { state: 'committed', status: '已同步青禾练伴' }
  // Comes after the cloud types, which have no number either and would otherwise read as kept on
  // the phone.
  if (!qid || destination === 'local') return { state: 'local', status: '已保存在手机里' }
  return receipt?.state === 'hub_received'
    ? { state: 'received', status: '电脑已收到，等待保存' }
    : { state: 'queued', status: '还没发到电脑' }
}

function timeOf(at: string, { localDate }: Hub): string {
  // A time that cannot be parsed gets words of its own instead of being formatted. `localDate` is
  // taken off the hub and called bare, so it must not rely on `this`.
  const time = new Date(at)
  if (Number.isNaN(time.getTime())) return '时间待核对'
  return `${localDate(at)} ${clockTime(time)}`
}
