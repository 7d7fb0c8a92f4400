/*
 * Turns the typed form into the data for a new match, and a match record into the score, result
 * and heading that are shown. It also checks typed final scores. The functions are pure and keep
 * nothing between calls.
 */
import type { MatchKind, MatchRecord } from '../../../api/endpoints/matches.ts'

/** Both forms as typed; an empty `teamId` is the school's team. */
export interface MatchForm {
  title: string
  teamAName: string
  teamBName: string
  league: string
  opponent: string
  teamId: string
}

export const EMPTY_FORM: MatchForm = {
  title: '',
  teamAName: 'A队',
  teamBName: 'B队',
  league: '',
  opponent: '',
  teamId: '',
}

/**
 * An official match drops the title and the team names, and leaves `teamId` out when it is empty.
 * Names of spaces alone fall back to a default.
 */
export function newMatch(sport: string, kind: MatchKind, form: MatchForm): object {
  const { title, teamAName, teamBName, league, opponent, teamId } = form
  return kind === 'official'
    ? {
        sport,
        kind,
        league: league.trim(),
        ...(teamId && { teamId }),
        teamBName: opponent.trim() || '对手队',
      }
    : {
        sport,
        title: title.trim(),
        teamAName: teamAName.trim() || 'A队',
        teamBName: teamBName.trim() || 'B队',
      }
}

/**
 * Only a missing score falls through to the next source; a 0 stands.
 */
export const shownScore = (match: MatchRecord): [number, number] => [
  match.displayScoreA ?? match.scoreA ?? 0,
  match.displayScoreB ?? match.scoreB ?? 0,
]

export function resultOf(match: MatchRecord): 'W' | 'D' | 'L' {
  const [ours, theirs] = shownScore(match)
  // A recorded result wins over the comparison. Without one, 0 to 0 is a draw.
  return match.result ?? (ours === theirs ? 'D' : ours > theirs ? 'W' : 'L')
}

export const topLine = ({ date, league, memberCount = 0 }: MatchRecord): string =>
  [date, league || '教学赛', ...(memberCount > 0 ? [`${memberCount}人`] : [])].join(' · ')

/** Why these two texts are no final score; empty when they are one. */
export function scoreRefusal(texts: readonly string[]): string {
  // Blanks must be caught first, because `Number('')` is 0 and would pass as a score.
  if (texts.some((text) => text.trim() === '')) return '请填写双方比分'
  return texts.map(Number).every((score) => Number.isInteger(score) && score >= 0) ? '' : '比分须为非负整数'
}
