import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals'
import type { Stop } from '../../../../kit/env/env.ts'
import type { StopwatchRound } from '../../../records/stopwatch-round.ts'
import type { Keeper, StopwatchServices } from './keeper.ts'
import { hasBegun } from './round.ts'
import { distanceLabel } from './words.ts'

export interface Runner {
  id: string
  name: string
  className: string
}

/** Who runs in the round: planned until it begins, then fixed in the round itself. */
export interface Roster {
  /**
   * Names can be given: to a round that has them also during a reload. Where nothing can be read, the team as it was
   * read before will do, but no group.
   */
  ready: ReadonlySignal<boolean>
  /** The last reload that ended has failed. */
  unread: ReadonlySignal<boolean>
  ids: ReadonlySignal<readonly string[]>
  /** Those of `ids` whose names are known. */
  runners: ReadonlySignal<readonly Runner[]>
  /** In training, and in the chosen team. */
  isInScope(athleteId: string): boolean
  /** Somebody of the planned roster is no longer in scope. */
  planOutdated(): boolean
  /**
   * The round with its roster and their names, where these can be had. One whose group can't be read when it begins, or
   * turns out to be unreadable then, is for everybody.
   */
  fixedIn(round: StopwatchRound): StopwatchRound
  reload(): Promise<void>
  /** Fixes the roster of a round that began without one, as soon as it is known. */
  fixWhenKnown(): Stop
}

const NO_GROUPS = '名单或分组读取失败，请重新读取'
const NO_ROSTER = '名单读取失败，请重新读取'

export function createRoster({ store }: Pick<StopwatchServices, 'store'>, keeper: Keeper): Roster {
  const { round, offline } = keeper
  const fresh = signal(false)
  const unread = signal(false)
  let reloads = 0

  const inScope = computed(() => {
    const members = store.currentTeamId.value ? store.teamMemberIds.value : undefined
    const training = store.athletes.value.filter(({ status }) => status === 'active')
    return training.map(({ id }) => id).filter((id) => members?.includes(id) ?? true)
  })
  const groupOf = ({ groupId }: StopwatchRound) => store.groups.value.find(({ id }) => id === groupId)
  const planned = computed(() =>
    round.value.groupId ? (groupOf(round.value)?.athleteIds ?? []) : inScope.value,
  )
  const ids = computed(() => {
    const { prepared, rosterIds } = round.value
    if (offline && !prepared) return []
    return hasBegun(round.value) && (prepared || rosterIds.length > 0) ? rosterIds : planned.value
  })
  const isTeamKnown = computed(
    () => inScope.value.length > 0 && (!store.currentTeamId.value || store.teamStatus.value === 'ready'),
  )
  const ready = computed(() => {
    const { groupId, rosterIds } = round.value
    return fresh.value || (isTeamKnown.value && (rosterIds.length > 0 || (unread.value && !groupId)))
  })
  const isInScope = (athleteId: string) => inScope.value.includes(athleteId)
  const planOutdated = () => ready.value && !planned.value.every(isInScope)

  function runnersOf(athleteIds: readonly string[]): Runner[] {
    const known = [...(round.value.prepared?.roster ?? []), ...store.athletes.value]
    return athleteIds
      .flatMap((athleteId) => known.find(({ id }) => id === athleteId) ?? [])
      .map(({ id, name, className }) => ({ id, name, className }))
  }

  // Laps are bound to the roster that the round has: with another one it could not be read again.
  function fixedIn(open: StopwatchRound): StopwatchRound {
    // The names of its group would come during the race, and could keep out who has run.
    const isGroupMissing = unread.value || (!hasBegun(open) && !groupOf(open))
    if (open.rosterIds.length === 0 && open.groupId && isGroupMissing) return { ...open, groupId: null }
    const teamId = store.currentTeamId.value
    const team = store.currentTeam.value
    if (open.prepared || !ready.value || (teamId && !team)) return open
    const rosterIds = open.rosterIds.length > 0 ? open.rosterIds : planned.value
    const roster = runnersOf(rosterIds).filter(({ name }) => name.trim() !== '')
    if (roster.length === 0 || roster.length < rosterIds.length) return open
    const teamName = team?.name ?? '全校队员'
    return {
      ...open,
      rosterIds: [...rosterIds],
      prepared: { teamId, teamName, eventLabel: distanceLabel(open.event), roster },
    }
  }

  async function reload(): Promise<void> {
    if (offline || !keeper.current()) return
    const own = ++reloads
    fresh.value = false
    const failure = await Promise.all([
      store.fetchGroups(),
      store.fetchAthletes(true),
      store.fetchEventUniverse(),
    ]).then(
      ([groupsRead]) => (groupsRead ? '' : NO_GROUPS),
      () => NO_ROSTER,
    )
    if (own !== reloads || !keeper.current()) return
    unread.value = failure !== ''
    fresh.value = !unread.peek()
    if (failure || [NO_GROUPS, NO_ROSTER].includes(keeper.message.peek().text)) keeper.say(failure)
  }

  return {
    ready,
    unread,
    ids,
    runners: computed(() => runnersOf(ids.value)),
    isInScope,
    planOutdated,
    fixedIn,
    reload,
    fixWhenKnown: () =>
      effect(() => {
        const open = round.value
        if (!keeper.restored.value || !hasBegun(open) || open.rosterIds.length > 0 || planOutdated()) return
        const fixed = fixedIn(open)
        if (fixed !== open) untracked(() => keeper.write(fixed))
      }),
  }
}
