/*
 * Reads the matches, counts what waits in the outbox, and folds both into the plain view that the
 * section draws. Neither read throws for an expected failure: a failed list becomes null and an
 * unreadable outbox becomes a count of 0 with a sentence, so seasonView can describe each case
 * without a catch of its own.
 */
import { failureText } from '../../../../kit/text/failure-text.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import type { MatchRecord } from '../../../api/endpoints/matches.ts'
import type { Training } from '../../../create-training.ts'

/** How many submissions wait on this phone, or why that is not known. */
export type Unsent = { count: number; error?: undefined } | { count: 0; error: string }

export interface SeasonMatchView {
  state: 'ready' | 'error'
  status: string
  rows: { id: string; line: string }[]
  unsent: Unsent
}

/**
 * Taken from the front of the reply as it came; nothing here sorts by date.
 */
const LISTED_MATCHES = 5

/** The team's matches, or the school's without a team; null when they could not be read. */
export async function readMatches(
  { matchesApi }: Pick<Training, 'matchesApi'>,
  teamId: string | null,
): Promise<MatchRecord[] | null> {
  // A rejected call and an unsuccessful reply both end as null, while a school without matches
  // gives an empty array, which is not an error.
  const reply = await matchesApi.list().catch(() => undefined)
  if (!reply?.success || !Array.isArray(reply.data)) return null
  // With a team chosen, matches that carry no team id drop out as well.
  return reply.data.filter((match) => !teamId || match.teamId === teamId)
}

export function countUnsent({ outbox }: Pick<Training, 'outbox'>): Unsent {
  try {
    return { count: outbox.pendingRecordIntents().length }
  } catch (error) {
    return { count: 0, error: failureText(error, '本机待确认记录无法读取，原资料已保留，请核对') }
  }
}

export function seasonView(matches: readonly MatchRecord[] | null, unsent: Unsent): SeasonMatchView {
  if (!matches) return { state: 'error', status: '比赛数据加载失败', rows: [], unsent }
  return {
    state: 'ready',
    status: unsent.error ?? (unsent.count > 0 ? '有待确认提交' : '已同步'),
    rows: matches.slice(0, LISTED_MATCHES).map((match) => ({ id: match.id, line: matchLine(match) })),
    unsent,
  }
}

function matchLine(match: MatchRecord): string {
  const { title, teamAName, teamBName, date, status, displayScoreA, displayScoreB } = match
  const name = title || (teamAName && teamBName ? `${teamAName} vs ${teamBName}` : '比赛')
  // Compared with null so that a score of 0 counts: 0 and 2 give " 0:2", and one missing side
  // leaves out the whole score.
  const score = displayScoreA != null && displayScoreB != null ? ` ${displayScoreA}:${displayScoreB}` : ''
  const day = typeof date === 'number' ? cloudDay(date) : date
  // Empty parts vanish with their separator. The score hangs on the ended mark, so a running match
  // shows none.
  return [name, day, status === 'ended' && `已结束${score}`].filter(Boolean).join(' · ')
}
