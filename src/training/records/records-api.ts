/*
 * Offers the calls for score records and helps to read their replies. New scores go to the outbox,
 * which stores them before it sends them, while deleting and reading go straight to the client. A
 * batch is checked first, so that a bad row fails before anything is stored. `scoreOutcome` and
 * `isDirectionUnknown` make sense of replies that leave fields out.
 */
import type { Clock } from '../../kit/env/env.ts'
import { DAY_MS } from '../../kit/time/cloud-days.ts'
import type { TrainingApiClient } from '../api/client.ts'
import type { ApiEnvelope } from '../api/envelope.ts'
import { apiPath, type Query } from '../api/paths.ts'
import { BATCH_PATH, type Receipt, SINGLE_PATH } from './intent.ts'
import type { RecordIntentOutbox, SubmitOptions } from './outbox.ts'
import { isRejectedBeforeCommit } from './record-failure.ts'
import type { ScoreRow } from './score-attempts.ts'

export interface ScoreRecord {
  id: number
  athleteId: string
  event: string
  score: number
  date: number
  groupId?: string | null
}

/** One athlete's scores in one item. */
export interface ScoreSeries {
  athleteId: string
  name: string
  className?: string | null
  event: string
  count?: number
  best?: number | null
  first?: number | null
  last?: number | null
  improvementPct?: number | null
  directionKnown?: boolean
  points?: { date: number; score: number }[]
}

interface BatchGuard extends Omit<SubmitOptions, 'discardNewIfRejected'> {
  /** A batch that the cloud refuses stays on the page only, not among the pending submissions. */
  discardRejected?: boolean
}

export type RecordsApi = ReturnType<typeof createRecordsApi>

/** Stands in place of a best value where nobody knows yet whether more or less is better. */
export const directionPendingLabel = '待确认项目方向'

export const EARLIEST_DATE = Date.UTC(2000, 0, 1)
const MOST_AHEAD_MS = 366 * DAY_MS

/** Writes go through the outbox, and give a complete receipt or fail. */
export function createRecordsApi(client: TrainingApiClient, outbox: RecordIntentOutbox, clock: Clock) {
  return {
    // Goes out without `assertScoreItems` and without options, so once stored it stays pending
    // even when the cloud refuses it.
    create: (payload: ScoreRow) => outbox.submitRecordIntent(SINGLE_PATH, payload),
    // Being async, it turns a failed check into a rejected promise, not a throw at the call.
    async batch(items: readonly ScoreRow[], applyPet = false, guard?: BatchGuard): Promise<Receipt> {
      assertScoreItems(items, clock.now())
      const { discardRejected, ...rest } = guard ?? {}
      // The outbox wants a test for final failures where the page gives a yes or no. Even with it,
      // a batch that was already waiting with the same content stays pending.
      const options = { ...rest, discardNewIfRejected: discardRejected ? isRejectedBeforeCommit : undefined }
      return outbox.submitRecordIntent(BATCH_PATH, { items, applyPet }, options)
    },
    remove: (id: number | string) => client.delete(apiPath`/records/${id}`),
    list: () => client.get<ApiEnvelope<ScoreRecord[]> & { truncated?: boolean }>('/records'),
    stats: (params?: Query) =>
      client.get<ApiEnvelope<{ series?: ScoreSeries[] }>>('/records/stats', { params }),
  }
}

/** A success without any count has saved everything. */
export function scoreOutcome(
  reply: Receipt,
  total: number,
): { saved: number; skipped: number; total: number } {
  // Missing or unreadable counts become 0. A count of 3 with 1 updated and 1 skipped gives 4
  // saved; a bare success for 5 rows gives 5; 5 skipped and nothing else gives 0 saved.
  const skipped = Number(reply.skipped) || 0
  const saved = (Number(reply.count) || 0) + (Number(reply.updated) || 0)
  return { saved: saved + skipped === 0 && reply.success ? total : saved, skipped, total }
}

/**
 * Scores without a best value mean that the direction is open. A row without scores has no best
 * value either, and does not count as unknown.
 */
export function isDirectionUnknown(row: Pick<ScoreSeries, 'directionKnown' | 'count' | 'best'>): boolean {
  return row.directionKnown === false || ((row.count ?? 0) > 0 && row.best == null)
}

function assertScoreItems(items: readonly ScoreRow[], now: number): void {
  if (items.length === 0) throw new Error('请至少录入一项成绩')
  for (const { athleteId, score, date } of items) {
    if (typeof athleteId !== 'string' || !athleteId) throw new Error('成绩缺少队员信息，请刷新名单后重试')
    // Unlike the global `isFinite`, this also refuses text such as "12.5".
    if (!Number.isFinite(score)) throw new Error('成绩不是有效数字')
    // A missing date is allowed. The lower bound also catches seconds passed as milliseconds:
    // 1700000000 lies far below `EARLIEST_DATE`. The upper bound moves with the clock.
    if (date != null && !(Number.isInteger(date) && date >= EARLIEST_DATE && date <= now + MOST_AHEAD_MS)) {
      throw new Error('测试日期不是有效的毫秒时间戳，请重新选择日期')
    }
  }
}
