/*
 * Reads a team's matches and creates new ones through the matches API, turning an unsuccessful or
 * malformed answer into an error with words for the coach. The workspace calls both functions,
 * uses the messages as fallbacks and opens a match by its route.
 */
import type { MatchRecord } from '../../../../api/endpoints/matches.ts'
import type { Training } from '../../../../create-training.ts'
import { isDateText } from '../../record-date.ts'

export interface MatchTeam {
  teamId: string
  teamSport: string
  teamName: string
}

export interface NewMatchForm {
  opponent: string
  date: string
  kind: string
}

type Services = Pick<Training, 'matchesApi'>

export const LIST_FAILED = '比赛列表读取失败，请重试'
export const NOT_CREATED = '比赛创建失败，请重试'

export const matchDetailRoute = (id: string): string =>
  `/packages/matches/detail?id=${encodeURIComponent(id)}&mode=match`

export async function readTeamMatches({ matchesApi }: Services, team: MatchTeam): Promise<MatchRecord[]> {
  const { success, data } = await matchesApi.list(team.teamSport)
  if (!success || !Array.isArray(data)) throw new Error(LIST_FAILED)
  // The request names only the sport, so matches of other teams in that sport are dropped here.
  return data.filter(({ teamId }) => teamId === team.teamId)
}

/** Gives the new match's id. */
export async function createMatch({ matchesApi }: Services, team: MatchTeam, form: NewMatchForm) {
  const teamBName = form.opponent.trim()
  if (!teamBName) throw new Error('请填写对手')
  if (!isDateText(form.date)) throw new Error('请选择比赛日期')
  const { success, data } = await matchesApi.create({
    teamId: team.teamId,
    sport: team.teamSport,
    kind: form.kind,
    teamAName: team.teamName || '本校队',
    teamBName,
    date: form.date,
  })
  // Success without an id also counts as failure, since the caller opens the match by it.
  if (!success || !data?.id) throw new Error(NOT_CREATED)
  return data.id
}
