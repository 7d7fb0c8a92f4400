/*
 * Holds the state and actions behind the teams list: the new-team form, two ways of founding a
 * team, deleting and entering. Founding creates the team in the store first and then makes it the
 * current one. Long operations check `current` or go through `wait`, since the school or user may
 * change while they run.
 */
import { signal } from '@preact/signals'
import type { TrainingTeam } from '../../../api/endpoints/teams.ts'
import type { Current } from '../../../identity/people.ts'
import { createChanges } from '../../../page-kit/changes.ts'
import type { PageServices } from '../../../page-kit/services.ts'

export type TeamsSession = ReturnType<typeof createTeamsSession>

type Deps = Pick<PageServices, 'store' | 'overlays' | 'navigation'>

/**
 * Serves as both start and reset value. It stays unchanged because an edit spreads the form into a
 * new object.
 */
const EMPTY_FORM = { name: '', sport: '', description: '' }
const NOT_CREATED = '建队未完成，请重试'

export function createTeamsSession({ store, overlays, navigation }: Deps, current: Current) {
  const form = signal(EMPTY_FORM)
  const formOpen = signal(false)
  // Two separate runners give two busy flags, so founding the track team does not make the form's
  // button busy.
  const creation = createChanges(overlays, current)
  const trackCreation = createChanges(overlays, current)

  const create = () =>
    creation.run(NOT_CREATED, async (wait) => {
      const { name, sport, description } = form.peek()
      // A name of spaces alone is refused too. Throwing leaves the report to the runner and the
      // form open as typed.
      if (!name.trim()) throw new Error('请输入队名')
      if (!sport) throw new Error('请选择运动类别')
      const team = await wait(store.createTeam({ name: name.trim(), sport, description: description.trim() }))
      if (!team) return
      // The form closes once the team exists, but is emptied only after the selection; if that
      // throws, the typed values are still there.
      formOpen.value = false
      await wait(store.setCurrentTeam(team.id))
      form.value = EMPTY_FORM
    })

  const createTrackTeam = () =>
    trackCreation.run(NOT_CREATED, async (wait) => {
      const content = `将创建「田径队」并把本校当前全部在训学员入队（已加载 ${store.athletes.peek().length} 人）。之后可再单独建篮球队/足球队挑人。`
      if (!(await wait(overlays.confirm({ title: '一键建田径队', content, confirmText: '创建' })))) return
      const team = await wait(store.createTeam({ name: '田径队', sport: 'track', includeAllAthletes: true }))
      if (!team) return
      await wait(store.setCurrentTeam(team.id))
      overlays.toast(`田径队已建好，${team.memberCount ?? 0} 人入队`, 'success')
    })

  async function remove({ id, name }: TrainingTeam): Promise<void> {
    const content = `确定删除「${name}」吗？队员关系将一并移除（学生的成绩与考勤不受影响）。`
    const agreed = await overlays.confirm({ title: '删除队伍', content, confirmText: '删除', bad: true })
    // The question can stay open for long, so both the answer and the session are checked before
    // deleting.
    if (agreed && current()) await store.removeTeam(id)
  }

  async function enter({ id }: TrainingTeam): Promise<void> {
    // The team is made current before the detail page opens.
    await store.setCurrentTeam(id)
    if (current()) await navigation.navigateTraining(`/packages/teams/detail?id=${encodeURIComponent(id)}`)
  }

  return {
    form,
    formOpen,
    creating: creation.busy,
    creatingTrackTeam: trackCreation.busy,
    // Gives false without reading anything when the session is no longer current.
    load: () => current() && Promise.all([store.fetchMySchools(), store.fetchTeams(), store.fetchAthletes()]),
    edit(change: Partial<typeof EMPTY_FORM>) {
      form.value = { ...form.peek(), ...change }
    },
    showForm(open: boolean) {
      formOpen.value = open
    },
    create,
    createTrackTeam,
    remove,
    enter,
  }
}
