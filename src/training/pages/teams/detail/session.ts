/*
 * Holds the state and the actions of one team's detail page. A member change is sent, checked,
 * announced with a toast and followed by a refresh of the team and the store; adding members does
 * the same in slices. `current` tells whether the page still counts, and it is asked again between
 * the steps that wait. Views read the signals and call the actions that the factory returns.
 */
import { signal } from '@preact/signals'
import type { TeamMember, TrainingTeam } from '../../../api/endpoints/teams.ts'
import type { ApiEnvelope } from '../../../api/envelope.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import { succeeded } from '../../../page-kit/replies.ts'
import type { PageServices } from '../../../page-kit/services.ts'
import { createLoadSlot } from '../../../page-kit/slots.ts'
import { jerseyOf } from './members.ts'

export type TeamWithMembers = TrainingTeam & { members: TeamMember[] }

export type TeamSession = ReturnType<typeof createTeamSession>

type Deps = Pick<PageServices, 'store' | 'teamsApi' | 'overlays' | 'navigation'>

const MEMBERS_A_CALL = 200
const NOT_SAVED = '保存失败，请重试'

export function createTeamSession(deps: Deps, teamId: string, current: Current) {
  const { store, teamsApi, overlays, navigation } = deps
  const team = createLoadSlot<TeamWithMembers>(() => teamId !== '' && current())
  const changes = createChanges(overlays, current)
  const adding = signal(false)
  /** In the order of ticking. */
  const ticked = signal<ReadonlySet<string>>(new Set())
  const jersey = signal<{ member: TeamMember; text: string }>()

  const reload = () =>
    team.load(async () => {
      const { success, data } = await teamsApi.detail(teamId)
      // The school may have been switched while the call ran. A reply for another team or school
      // fails the load instead of being shown.
      const isOurs = data?.id === teamId && data.schoolId === store.currentSchoolId.peek()
      if (!success || !isOurs || !Array.isArray(data.members)) throw new Error('加载队伍失败，请重试')
      // A team without a sport is taken as track, which has no named positions.
      return { ...data, sport: data.sport || 'track', members: data.members }
    })

  /** The counts on the list, and the names that check-in and score entry offer, follow too. */
  async function refreshMembers(): Promise<void> {
    await reload()
    if (current()) await store.fetchTeams()
    // Only when this team is already the chosen one, so that an edit here does not change the
    // coach's choice.
    if (current() && store.currentTeamId.peek() === teamId) await store.setCurrentTeam(teamId)
  }

  // A refused reply throws in `succeeded`, so `then`, the toast and the refresh follow only a
  // change that went through.
  const mutate = (send: () => Promise<ApiEnvelope>, done: string, then?: () => void) =>
    changes.run(NOT_SAVED, async (wait) => {
      succeeded(await wait(send()), '操作未完成，请重试')
      then?.()
      overlays.toast(done, 'success')
      await refreshMembers()
    })

  async function remove({ athleteId, name }: TeamMember): Promise<void> {
    const content = `确定把「${name}」移出${team.state.peek().value?.name || '该队'}吗？（学生的成绩与考勤不受影响）`
    if (await overlays.confirm({ title: '移出队伍', content, confirmText: '移出', bad: true })) {
      await mutate(() => teamsApi.removeMember(teamId, athleteId), '已移出')
    }
  }

  function togglePosition(member: TeamMember, tapped: string): Promise<void> {
    // Tapping the position that the member already has clears it: 前锋 on 前锋 sends an empty text.
    const position = member.position === tapped ? '' : tapped
    return mutate(() => teamsApi.updateMember(teamId, member.athleteId, { position }), '位置已保存')
  }

  function saveJersey(member: TeamMember, text: string): Promise<void> {
    const send = () => teamsApi.updateMember(teamId, member.athleteId, { jerseyNo: text.trim() })
    return mutate(send, '球衣号已保存', () => {
      // Closes the editor only if it is still open for this very member object; one opened for
      // another member stays.
      if (jersey.peek()?.member === member) jersey.value = undefined
    })
  }

  function tick(ids: readonly string[], on: boolean): void {
    // A new set each time, because a signal tells its readers only of a new value, not of a change
    // inside the old one.
    const next = new Set(ticked.peek())
    for (const id of ids) next[on ? 'add' : 'delete'](id)
    ticked.value = next
  }

  /** How many the cloud took before the first slice that failed. */
  async function enrol(ids: readonly string[]): Promise<number> {
    // With 450 ids the slices start at 0, 200 and 400. If the third is refused, the answer is 400,
    // and 50 ids stay ticked.
    for (let from = 0; from < ids.length; from += MEMBERS_A_CALL) {
      const slice = ids.slice(from, from + MEMBERS_A_CALL)
      // A call that fails outright is treated like a refused reply, so the count so far is not
      // lost.
      const reply = await teamsApi.addMembers(teamId, slice).catch(() => undefined)
      if (!reply?.success || !current()) return from
      // Unticked slice by slice, so that another try sends only the rest.
      tick(slice, false)
    }
    return ids.length
  }

  const addTicked = () =>
    changes.run(NOT_SAVED, async (wait) => {
      // A copy, since the ticks shrink while slices go through and the total is compared below.
      const ids = [...ticked.peek()]
      if (ids.length === 0) throw new Error('请先勾选学员')
      const confirmed = await wait(enrol(ids))
      // Not waited for: after a failure the coach may try again at once.
      void refreshMembers()
      // The refresh has begun by now, so members who were taken appear even if the rest failed.
      // The adding view stays open with the remaining ticks.
      if (confirmed < ids.length) throw new Error(`已确认 ${confirmed} 人，剩余勾选保留，请重试`)
      adding.value = false
      overlays.toast(`已确认入队 ${confirmed} 人`, 'success')
    })

  return {
    team: team.state,
    saving: changes.busy,
    adding,
    ticked,
    jersey,
    reload,
    // Does nothing for a page that was left or an empty id. Otherwise the three loads run side by
    // side.
    load: () => current() && teamId && Promise.all([reload(), store.fetchAthletes(), store.fetchMySchools()]),
    remove,
    togglePosition,
    saveJersey,
    tick,
    addTicked,
    openAdding() {
      if (!changes.busy.peek()) adding.value = true
    },
    openJersey(member: TeamMember) {
      // Not while a change is running. The text starts from the stored number and is edited apart
      // from the member.
      if (!changes.busy.peek()) jersey.value = { member, text: jerseyOf(member) }
    },
    addNewAthlete() {
      adding.value = false
      void navigation.navigateTraining('/pages/roster/index?add=1')
    },
    /** Opens a field page with this team as the current one. */
    async enterTeamContext(route: string) {
      // The team is set before the page opens, so that the page finds it as the current one. The
      // coach may leave during that wait, hence the second check.
      if (current()) await store.setCurrentTeam(teamId)
      if (current()) await navigation.navigateTraining(route)
    },
  }
}
