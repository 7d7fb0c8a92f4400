import type { MHub } from '../../../hub/mhub-api.ts'
import type { QueueSummaryRow } from '../../../hub/records.ts'
import { SENT_ON } from '../../../hub/summary/queue-summary.ts'

/** What the phone holds for a computer that its outbox cannot deliver there. */
export interface HeldWork {
  /** What was made without a computer. */
  local?: LocalWork
  /** What was made for an earlier computer and can go to this one. */
  crossTitle?: string
  /** How many records can go back to the computer that they were made for. */
  points: number
  rollcalls: number
  scores: number
}

export interface LocalWork {
  /** Empty when all of it lies before the computer already. */
  title: string
  note: string
  button: string
  canSend: boolean
  /** Something lies before the computer, and the teacher has to save it there. */
  awaits: boolean
}

export const NOTHING_HELD: HeldWork = { points: 0, rollcalls: 0, scores: 0 }

type Source = Pick<
  MHub,
  | 'localRoster'
  | 'localTransferEntries'
  | 'crossComputerEntries'
  | 'crossComputerSentCount'
  | 'pointsRecoveryEntries'
  | 'rollcallRecoveryEntries'
  | 'scoreRecoveryEntries'
>

export function readHeldWork(
  hub: Source,
  queue: readonly QueueSummaryRow[],
  { connected, insideApp }: { connected: boolean; insideApp: boolean },
): HeldWork {
  const cross = connected ? countOf(hub.crossComputerEntries) : 0
  const crossSent = cross > 0 ? hub.crossComputerSentCount() : 0
  const local = connected && readLocalWork(hub, queue, { crossSent: crossSent > 0, insideApp })
  return {
    ...(local && { local }),
    ...(cross > 0 && { crossTitle: `旧电脑的记录 ${cross} 条${sentText(crossSent)}` }),
    points: countOf(hub.pointsRecoveryEntries),
    rollcalls: countOf(hub.rollcallRecoveryEntries),
    scores: countOf(hub.scoreRecoveryEntries),
  }
}

function readLocalWork(
  hub: Source,
  queue: readonly QueueSummaryRow[],
  { crossSent, insideApp }: { crossSent: boolean; insideApp: boolean },
): LocalWork | undefined {
  const students = insideApp ? countOf(hub.localRoster) : 0
  const records = countOf(hub.localTransferEntries)
  const sentOn = queue.filter(({ status }) => status === SENT_ON)
  // Of a record that its first computer has received, the status tells nothing of its transfer.
  const awaits =
    crossSent || sentOn.length > 0 || queue.some(({ status }) => status === '电脑已收到，等待业务入账')
  const canSend = students + records > 0
  if (!canSend && !awaits) return undefined
  const sent = sentOn.filter(({ target }) => target === 'local').length
  const allSaved = queue.length > 0 && queue.every(({ status }) => status.startsWith('已核对写入电脑'))
  const allSent = records > 0 && sent === records
  return {
    title: allSent ? '' : localTitle(students, records, sent),
    note: allSaved ? '这些记录已在电脑保存，无需重复登记。' : '',
    button: allSaved || allSent ? '再次检查可送资料（可选）' : '送到电脑',
    canSend,
    awaits,
  }
}

function localTitle(students: number, records: number, sent: number): string {
  if (sent > 0) return `手机里有 ${records} 条登记${sentText(sent)}`
  if (records > 0)
    return `手机里有 ${students > 0 ? `${students} 名学生、` : ''}${records} 条登记还没送到电脑`
  return students > 0 ? `手机里存着 ${students} 名学生的名单，可以送到电脑核对` : ''
}

function sentText(sent: number): string {
  return sent > 0 ? `（其中 ${sent} 条已转送，等电脑逐条确认）` : ''
}

/** A list that cannot be read now is not offered either. */
function countOf(read: () => readonly unknown[]): number {
  try {
    return read().length
  } catch {
    return 0
  }
}
