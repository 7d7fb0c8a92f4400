import { listOf } from '../../../../kit/plain-data.ts'
import type { Current } from '../../../identity/people.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { BATCH_PATH, type RecordIntent, SINGLE_PATH } from '../../../records/intent.ts'
import type { LapReceipt } from '../../../records/stopwatch-rounds.ts'
import { settleWithDrafts } from '../booked-drafts.ts'

export interface Message {
  tone: 'ok' | 'warn' | 'bad'
  text: string
}

type Deps = Pick<PageServices, 'outbox' | 'stopwatches' | 'vault' | 'navigation' | 'store'>

const CONFIRMED = '已确认保存，同一提交只记一次。'

export function titleOf({ path, payload }: RecordIntent): string {
  if (path.endsWith('/play-time')) return `比赛出场时间 · ${payload['deltaSeconds']} 秒`
  return path === BATCH_PATH ? `批量成绩 · ${listOf(payload['items']).length} 条` : '单项训练成绩'
}

/** Sends it as it was stored, under its own operation id. */
export async function resend(
  deps: Deps,
  intent: RecordIntent,
  current: Current,
): Promise<Message | undefined> {
  const items = listOf(intent.payload['items'])
  const { id } = await deps.outbox.retryRecordIntent(intent, undefined, settleWithDrafts(deps, items))
  if (!current()) return undefined
  const recordId = intent.path === SINGLE_PATH ? id : undefined
  const trouble = await settleRound(deps, { operationId: intent.operationId, recordId })
  return trouble ? { tone: 'warn', text: `${CONFIRMED}（${trouble}）` } : { tone: 'ok', text: CONFIRMED }
}

/** For one that the coach has found in the cloud. */
export async function forget(deps: Deps, intent: RecordIntent): Promise<Message | undefined> {
  deps.outbox.forgetRecordIntent(intent)
  const trouble = await settleRound(deps, { operationId: intent.operationId })
  return trouble ? { tone: 'warn', text: trouble } : undefined
}

/** A stopwatch lap with this id counts as confirmed from now on. Gives what went wrong, or the empty text. */
async function settleRound({ stopwatches, vault }: Deps, receipt: LapReceipt): Promise<string> {
  try {
    stopwatches.reconcileStopwatchRounds([receipt])
  } catch {
    return '本轮计次回写失败，请回到计时页核对该笔后再开始下一轮'
  }
  return vault.flushTrainingStorage().then(
    () => '',
    () => '本轮对账尚未写盘，请回到计时页核对该笔后再开始下一轮',
  )
}
