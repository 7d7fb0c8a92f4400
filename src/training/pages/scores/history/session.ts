import { formatScore } from '../../../catalogue/scores.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import type { Training } from '../../../create-training.ts'
import type { ScoreRecord } from '../../../records/records-api.ts'
import type { Athlete } from '../../../store/state.ts'

export type HistoryRecord = ScoreRecord & { name?: string | null }

export interface HistoryLine {
  who: string
  item: string
  score: string
  when: string
}

/** The scores of whoever is in the team now, also those from before they joined; in the cloud's order. */
export async function readHistory(
  { recordsApi, store }: Pick<Training, 'recordsApi' | 'store'>,
  memberIds: readonly string[],
): Promise<HistoryRecord[]> {
  // The page may be the first of this launch, and not every record carries a name.
  const [{ success, data }] = await Promise.all([recordsApi.list(), store.fetchAthletes()])
  if (!success || !Array.isArray(data)) throw new Error('成绩历史读取失败')
  const members = new Set(memberIds)
  return data.filter(({ athleteId }) => members.has(athleteId))
}

export function lineOf(record: HistoryRecord, athletes: readonly Athlete[]): HistoryLine {
  const athlete = athletes.find(({ id }) => id === record.athleteId)
  const item = findSubEvent(record.event)
  return {
    who: [record.name || athlete?.name || '队员', athlete?.className].filter(Boolean).join(' · '),
    item: item?.label ?? record.event,
    score: formatScore(record.score, item?.unit ?? ''),
    when: new Date(record.date).toLocaleString('zh-CN', { timeZone: 'Asia/Shanghai' }),
  }
}
