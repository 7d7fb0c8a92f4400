/*
 * Reads, generates, reorders and clears the training groups of the current team, and turns each
 * cloud reply into the store's own group shape. Two variables shared by these actions keep them
 * apart: `turns` numbers the newest read or change, and `changing` holds the team check of the
 * change under way. A read is turned away while a change runs for the present team, and a change
 * that starts makes earlier reads out of date.
 */
import { listOf } from '../../kit/plain-data.ts'
import type { GroupDto, GroupMove } from '../api/endpoints/groups.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { Current } from '../identity/people.ts'
import type { StoreCore, Wait } from './core.ts'
import { type Group, NO_GROUPS } from './state.ts'

export function groupActions(core: StoreCore, { groupsApi }: TrainingApiIndex) {
  const { groups, currentTeamId } = core.signals
  const { overlays } = core.env
  /** Of the change that is under way. */
  let changing: Current | undefined
  // Raised by a requested read and by an accepted change. A read is current only while its own
  // number is still the newest.
  let turns = 0

  async function fetchGroups(): Promise<boolean> {
    const turn = ++turns
    const sameTeam = core.watchTeam()
    // The number is taken before this check, so even a read turned away here outdates an earlier
    // one. `changing` is a team check itself: a change begun for a team since left does not block.
    if (changing?.()) return false
    return core.act<boolean>({ failed: false, current: () => sameTeam() && turn === turns }, async (wait) => {
      const { success, data } = await wait(groupsApi.list(currentTeamId.value))
      if (success) core.setState({ groups: listOf(data).map(groupOf), groupComposite: {} })
      return success === true
    })
  }

  /** One change at a time, and no read that began before it applies. */
  async function change(
    toast: string,
    work: (wait: Wait) => Promise<void>,
    afterFailure?: () => Promise<unknown>,
  ) {
    const current = core.watchTeam()
    if (!current() || changing?.()) return false
    turns++
    changing = current
    const done = await core.act<boolean>({ failed: false, toast, current }, (wait) =>
      work(wait).then(() => true),
    )
    // After a switch of team another change may have taken the place, so only the own entry is
    // cleared. This must come before the reread below, which `fetchGroups` would otherwise refuse.
    if (changing === current) changing = undefined
    if (!done && current()) await afterFailure?.()
    return done
  }

  async function moveAthlete(groupId: string, athleteId: string, direction: GroupMove['direction']) {
    const before = groups.peek()
    const at = before.findIndex(({ id }) => id === groupId)
    const source = before[at]
    // Moving up from index 0 looks at index -1 and finds no target. An unknown group gives no
    // source, so both cases end in false without a request.
    const target = before[direction === 'up' ? at - 1 : at + 1]
    if (!source?.athleteIds.includes(athleteId) || !target) return false
    const move: GroupMove = {
      sourceGroupId: source.id,
      targetGroupId: target.id,
      athleteId,
      direction,
      expectedSource: source.athleteIds,
      expectedTarget: target.athleteIds,
    }
    const work = async (wait: Wait) => {
      const { success, data } = await wait(groupsApi.move(move, currentTeamId.value))
      if (!success) throw new Error('分组调整未完成')
      const changed = listOf(data).map(groupOf)
      // Groups that the reply doesn't name stay as they were before the request, in the same
      // order. A group left without athletes disappears.
      groups.value = before
        .map((group) => changed.find(({ id }) => id === group.id) ?? group)
        .filter(({ athleteIds }) => athleteIds.length > 0)
    }
    return change('调整未确认，请刷新核对', work, fetchGroups)
  }

  return {
    fetchGroups,
    moveAthlete,
    generateGroups: (event: string, groupSize: number) =>
      change('分组失败', async (wait) => {
        const { success, data, composite } = await wait(
          groupsApi.generate(event, groupSize, currentTeamId.value),
        )
        if (!success) throw new Error('分组未生成，请重试')
        core.setState({ groups: listOf(data).map(groupOf), groupComposite: composite ?? {} })
        overlays.toast('分组完成', 'success')
      }),
    clearGroups: () =>
      change('清空失败', async (wait) => {
        const { success } = await wait(groupsApi.clear(currentTeamId.value))
        if (!success) throw new Error('清空未完成，请重试')
        core.setState(NO_GROUPS)
        overlays.toast('已清空分组', 'success')
      }),
  }
}

/**
 * The athlete ids may come as a list or as JSON text such as `["x1"]`; null becomes an empty list.
 */
function groupOf({ id, date, athleteIds, event }: GroupDto): Group {
  return {
    id,
    date,
    event,
    athleteIds: (typeof athleteIds === 'string' ? JSON.parse(athleteIds) : athleteIds) ?? [],
  }
}
