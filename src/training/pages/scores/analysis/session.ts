/*
 * Reads the two sources of the score analysis page: the honour board straight from the API, and
 * the score series through the store. Both reject on failure, which the page turns into its retry
 * buttons.
 */
import { listOf } from '../../../../kit/plain-data.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import type { Training } from '../../../create-training.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { ScoreSeries } from '../../../records/records-api.ts'

export interface HonourBoard {
  topRunners: readonly { name: string; event: string; pb?: number | null }[]
  comboRunners: readonly { name: string; combo: number }[]
}

export type ScoreFilters = Record<'className' | 'event' | 'subEvent', string>

export async function readHonourBoard({ client }: Pick<Training, 'client'>): Promise<HonourBoard> {
  const reply = await client.get<ApiEnvelope<Partial<HonourBoard>>>('/honor-board')
  const { data } = succeeded(reply, '光荣榜加载失败')
  // The reply may lack either list, and HonourCard reads the length of both, so each passes
  // through listOf.
  return { topRunners: listOf(data?.topRunners), comboRunners: listOf(data?.comboRunners) }
}

/** The whole school's rows that have a test. */
export async function readSeries(
  { store }: Pick<Training, 'store'>,
  filters: ScoreFilters,
): Promise<ScoreSeries[]> {
  const series = await store.fetchScoreStats(filters)
  // The store reports failure by returning nothing, which becomes an error here. An empty list is
  // a valid answer and passes.
  if (!series) throw new Error('成绩读取失败')
  // A row without a count is treated as having no test and is dropped.
  return series.filter(({ count = 0 }) => count > 0)
}
