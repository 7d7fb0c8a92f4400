/*
 * Derives the current team's members, roster and sub-events from the training store, and sees to
 * it that the store has what this needs. `useTeamSelection` starts the missing fetches and picks a
 * team; their results come back through the store's signals, which redraw the caller.
 */
import { useEffect, useMemo } from 'preact/hooks'
import type { SubEvent } from '../catalogue/sub-events.ts'
import type { Scope } from '../page-kit/scope.ts'
import { useTrainingStore } from '../use-training.ts'
import { type DeskMember, desktopSubEvents, type MemberMap, memberMapOf, sortedMembers } from './team.ts'

/** The current team, as all views need it. */
export interface DeskTeam {
  id: string | undefined
  name: string | undefined
  sport: string
  /** Whether its roster has been read. */
  ready: boolean
  memberIds: readonly string[]
  members: MemberMap
  /** By class and name. */
  roster: readonly DeskMember[]
  subEvents: readonly SubEvent[]
}

export function useDeskTeam(scope: Scope): DeskTeam {
  useTeamSelection(scope)
  const store = useTrainingStore()
  const [team, storedIds] = [store.currentTeam.value, store.teamMemberIds.value]
  // Keeps the same objects until the team or stored ids change; the memo over the team's records
  // depends on that.
  const people = useMemo(() => {
    const members = memberMapOf(team)
    // The stored ids win when there are some; with none, the ids of the team's own member map
    // serve. Without a team, stored ids are ignored.
    const memberIds = team && storedIds.length > 0 ? storedIds : [...members.keys()]
    return { members, memberIds, roster: sortedMembers(members) }
  }, [team, storedIds])
  const sport = team?.sport || 'track'
  return {
    ...people,
    id: store.currentTeamId.value ?? undefined,
    name: team?.name,
    sport,
    ready: Boolean(team) && store.teamStatus.value === 'ready',
    subEvents: desktopSubEvents(sport),
  }
}

/** The desk always has a team where the school has one: the one chosen last, else the first. */
function useTeamSelection(scope: Scope): void {
  const store = useTrainingStore()
  const [teamsStatus, teamStatus] = [store.teamsStatus.value, store.teamStatus.value]
  const hasAthletes = store.athletes.value.length > 0
  const teamId = store.currentTeamId.value
  // Stays undefined until the list of teams is ready, so no first team is picked from an
  // unfinished list.
  const firstId = teamsStatus === 'ready' ? store.teams.value[0]?.id : undefined

  useEffect(() => void store.fetchEventUniverse(), [scope])
  useEffect(() => {
    if (teamsStatus === 'idle') void store.fetchTeams()
    if (!hasAthletes) void store.fetchAthletes()
  }, [scope, teamsStatus, hasAthletes])
  useEffect(() => {
    // A chosen team is set again only while its status is idle, which starts its loading. With
    // none chosen and `t1` first, `t1` is set; with neither, nothing happens.
    if (teamId ? teamStatus === 'idle' : firstId) void store.setCurrentTeam(teamId ?? firstId ?? null)
  }, [scope, teamId, teamStatus, firstId])
}
