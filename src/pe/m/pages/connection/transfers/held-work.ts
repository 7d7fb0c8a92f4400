import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { QueueSummaryRow } from '../../../hub/records.ts'
import { SENT_ON } from '../../../hub/summary/queue-summary.ts'
import { isMarkedElsewhere } from '../../../hub/transfer/marks.ts'

/** What the phone holds for a computer that its outbox cannot deliver there. */
export interface HeldWork {
  /** What was made without a computer. */
  local?: LocalWork
  /** What was made for an earlier computer and can go to this one. */
  crossTitle?: string
  /** Something that was transferred lies before this computer, and is not known as saved. */
  sentHere: boolean
  /** How many records can go back to the computer that they were made for. */
  points: number
  rollcalls: number
  scores: number
}

export interface LocalWork {
  /** Empty when all of it lies before the computer already. */
  title: string
  note: string
  /** The note tells of records that may end in the books of two computers. */
  isWarning: boolean
  button: string
  canSend: boolean
  /** Something lies before the computer, and the teacher has to save it there. */
  awaits: boolean
}

export const NOTHING_HELD: HeldWork = { sentHere: false, points: 0, rollcalls: 0, scores: 0 }

type Source = Pick<
  MHub,
  | 'localRoster'
  | 'localTransferEntries'
  | 'submissionBinding'
  | 'crossComputerEntries'
  | 'crossComputerSentCount'
  | 'pointsRecoveryEntries'
  | 'rollcallRecoveryEntries'
  | 'scoreRecoveryEntries'
>

export function readHeldWork(
  env: Pick<Env, 'local'>,
  hub: Source,
  queue: readonly QueueSummaryRow[],
  { connected, insideApp }: { connected: boolean; insideApp: boolean },
): HeldWork {
  const cross = connected ? countOf(hub.crossComputerEntries) : 0
  const crossSent = cross > 0 ? hub.crossComputerSentCount() : 0
  // Of a record that its first computer has received, the status tells nothing of its transfer.
  const sentHere = connected && (crossSent > 0 || queue.some(({ status }) => status === SENT_ON))
  const local = connected && readLocalWork(env, hub, queue, { sentHere, insideApp })
  return {
    ...(local && { local }),
    ...(cross > 0 && { crossTitle: `旧电脑的记录 ${cross} 条${sentText(crossSent)}` }),
    sentHere,
    points: countOf(hub.pointsRecoveryEntries),
    rollcalls: countOf(hub.rollcallRecoveryEntries),
    scores: countOf(hub.scoreRecoveryEntries),
  }
}

function readLocalWork(
  env: Pick<Env, 'local'>,
  hub: Source,
  queue: readonly QueueSummaryRow[],
  { sentHere, insideApp }: { sentHere: boolean; insideApp: boolean },
): LocalWork | undefined {
  const students = insideApp ? countOf(hub.localRoster) : 0
  const entries = listOf(hub.localTransferEntries)
  const records = entries.length
  const awaits = sentHere || queue.some(({ status }) => status === '电脑已收到，等待业务入账')
  const canSend = students + records > 0
  if (!canSend && !awaits) return undefined
  const sent = queue.filter(({ status, target }) => status === SENT_ON && target === 'local').length
  const allSaved = queue.length > 0 && queue.every(({ status }) => status.startsWith('已核对写入电脑'))
  const allSent = records > 0 && sent === records
  const present = hub.submissionBinding()
  const elsewhere = allSent ? 0 : entries.filter(({ qid }) => isMarkedElsewhere(env, qid, present)).length
  return {
    title: allSent ? '' : localTitle(students, records, sent),
    note: allSaved ? '这些记录已在电脑保存，无需重复登记。' : elsewhereText(elsewhere),
    isWarning: elsewhere > 0,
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

function elsewhereText(elsewhere: number): string {
  if (elsewhere === 0) return ''
  return `其中 ${elsewhere} 条已送到另一台电脑。送到这台后两台电脑可能各记一次，请先到那台电脑核对。`
}

function sentText(sent: number): string {
  return sent > 0 ? `（其中 ${sent} 条已转送，等电脑逐条确认）` : ''
}

/** A list that cannot be read now is not offered either. */
function listOf<T>(read: () => readonly T[]): readonly T[] {
  try {
    return read()
  } catch {
    return []
  }
}

const countOf = (read: () => readonly unknown[]) => listOf(read).length
