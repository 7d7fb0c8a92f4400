import { listOf } from '../../kit/plain-data.ts'
import { failureText } from '../../kit/text/failure-text.ts'
import { pause } from '../../kit/time/pause.ts'
import type { TrainingApiClient } from '../api/client.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { NewTeam, TrainingTeam } from '../api/endpoints/teams.ts'
import { isApiError, isUnanswered } from '../api/errors.ts'
import { ifStorageAllows } from '../identity/app-storage.ts'
import type { Current } from '../identity/people.ts'
import type { StoreCore, Wait } from './core.ts'
import { createSharedLoad } from './shared-load.ts'
import { NO_GROUPS, NO_TEAM, type SchoolState } from './state.ts'

const RETRY_MS = 700
const PATIENCE_MS = 3000
const NO_ROSTER = '名单读取失败，请重试'

export function teamActions(core: StoreCore, { teamsApi }: TrainingApiIndex, client: TrainingApiClient) {
  const { teams, teamsStatus, currentTeam, currentTeamId, currentSchoolId, teamStatus, user } = core.signals
  const { clock, overlays } = core.env
  const { appStorage } = core.identity
  /** As each was last read. On the sports field a team is chosen again without a network. */
  const rosters = new Map<string, TrainingTeam>()

  // Takes a function, not a promise, so that the request can be sent a second time. A failure of
  // the second try goes to the caller as it is.
  async function withOneRetry<Reply>(read: () => Promise<Reply>, current: Current): Promise<Reply> {
    try {
      return await read()
    } catch (error) {
      if (!isApiError(error) || !error.retryable || !current()) throw error
      await pause(clock, RETRY_MS)
      // The choice may have moved on during the pause; then no second request leaves and the first
      // error is passed on.
      if (!current()) throw error
      return read()
    }
  }

  const readList = (current: Current, told: { toast?: string } = {}) =>
    core.act<boolean>({ failed: false, current, ...told }, async (wait) => {
      teamsStatus.value = 'loading'
      try {
        const { success, data, sportAthleteCounts } = await wait(withOneRetry(teamsApi.list, current))
        if (!success || !Array.isArray(data)) throw new Error('队伍列表读取失败')
        // `choiceIn` runs after the reply, so it judges the team chosen by now, not the one chosen
        // when the request left.
        core.setState({
          ...choiceIn(data),
          teams: data,
          sportAthleteCounts: sportAthleteCounts ?? {},
          teamsStatus: 'ready',
        })
        return true
      } catch (error) {
        if (current()) teamsStatus.value = 'error'
        throw error
      }
    })
  const list = createSharedLoad(core, 0, (current) => readList(current, { toast: '获取队伍失败' }))
  let writesBefore = 0

  /** Page and header ask at the same time. Whoever has changed a team meanwhile needs a new answer. */
  function fetchTeams(): Promise<void> {
    if (client.writes() !== writesBefore) list.forget()
    writesBefore = client.writes()
    return list.run()
  }

  /** A change without an answer may have been made: nobody is to make it twice. */
  async function changeTeams<Result>(failed: Result, toast: string, work: (wait: Wait) => Promise<Result>) {
    const current = core.watchSchool()
    const result = await core.act<Result>({ failed, toast, current }, work)
    // `failed` doubles as the sign of failure: null for `createTeam`, false for `removeTeam`, and
    // neither returns that value on success.
    if (result === failed && current()) {
      list.forget()
      await readList(current)
    }
    return result
  }

  /** An entry of the list has no members: those of the detail stay. */
  function choiceIn(list: readonly TrainingTeam[]): Partial<SchoolState> {
    if (!currentTeamId.value) return {}
    const entry = list.find(({ id }) => id === currentTeamId.value)
    if (entry) return { currentTeam: { ...currentTeam.value, ...entry } }
    return {
      currentTeam: null,
      teamMemberIds: [],
      teamStatus: 'error',
      teamError: '原队伍已不可用，请重新选择队伍',
    }
  }

  function dropChoice(change: Partial<SchoolState>): void {
    // `change` is spread last so that its fields win, such as a `teamError` that must outlast the
    // reset.
    core.setState({ ...NO_TEAM, ...change })
    ifStorageAllows(() => appStorage.remove('currentTeamId'))
  }

  /** Without a team the whole school is chosen. Only the newest choice applies. */
  async function setCurrentTeam(teamId?: string | null): Promise<void> {
    core.beginTeamChoice()
    if (!core.watchSchool()()) return
    // With no team chosen before, the groups stay as they are.
    if (!teamId) return dropChoice(currentTeamId.peek() ? NO_GROUPS : {})
    const entry = teams.peek().find(({ id }) => id === teamId) ?? null
    core.setState({
      ...NO_TEAM,
      ...NO_GROUPS,
      currentTeamId: teamId,
      currentTeam: entry,
      teamStatus: 'loading',
    })
    await readRoster(teamId, core.watchTeam())
  }

  async function readRoster(teamId: string, current: Current): Promise<void> {
    const schoolId = currentSchoolId.peek()
    // The key names user, school and team, so a roster read under one account or school is not
    // shown under another.
    const place = JSON.stringify([user.peek()?.id, schoolId, teamId])
    const known = rosters.get(place)

    function show(team: TrainingTeam): void {
      if (!current()) return
      // Archived members stay in `currentTeam` but not among the ids: an active `a` and an
      // archived `b` give `['a']`.
      const teamMemberIds = listOf(team.members)
        .filter(({ status }) => status !== 'archived')
        .map(({ athleteId }) => athleteId)
      core.setState({ currentTeam: team, teamMemberIds, teamStatus: 'ready', teamError: '' })
      // The id is stored only once a roster is shown, so a choice that fails to load does not
      // replace the stored one.
      ifStorageAllows(() => appStorage.set('currentTeamId', teamId))
    }

    async function read(): Promise<void> {
      try {
        const { success, data } = await withOneRetry(() => teamsApi.detail(teamId), current)
        if (!success || data?.id !== teamId || data.schoolId !== schoolId || !Array.isArray(data.members)) {
          throw new Error(NO_ROSTER)
        }
        // Kept even when the choice has moved on, because the key still fits; `show` makes the
        // check for the state.
        rosters.set(place, data)
        show(data)
      } catch (error) {
        if (!current()) return
        if (known && isUnanswered(error)) show(known)
        else if (isApiError(error) && (error.kind === 'not_found' || error.kind === 'gone')) {
          // Otherwise the next choice of this id could bring the lost team back from memory.
          rosters.delete(place)
          dropChoice({ ...NO_GROUPS, teamError: '原队伍已被删除或你已无权访问，请重新选择队伍' })
        } else {
          core.setState({ teamStatus: 'error', teamError: failureText(error, NO_ROSTER), teamMemberIds: [] })
        }
      }
    }

    if (!known) return read()
    // A network that hangs would lock the team for twenty seconds. An answer that comes later still counts.
    const waited = pause(clock, PATIENCE_MS).then(() => {
      // Any other status means that `read` has finished, and the older roster must not cover its
      // result. If the first try fails after 100 ms, the second leaves at 800 ms; should that one
      // hang, the known roster appears at 3000 ms.
      if (current() && teamStatus.peek() === 'loading') show(known)
    })
    // The slower one runs on: an answer after 5000 ms still replaces the roster shown at 3000 ms
    // while the choice is current.
    return Promise.race([read(), waited])
  }

  return {
    fetchTeams,
    setCurrentTeam,
    createTeam: (payload: NewTeam) =>
      changeTeams<TrainingTeam | null>(null, '建队失败', async (wait) => {
        const { success, data, message } = await wait(teamsApi.create(payload))
        if (!success || !data) throw new Error(message || '建队失败')
        // The filter keeps the team from standing twice if a list read has already brought it in.
        teams.value = [data, ...teams.value.filter(({ id }) => id !== data.id)]
        overlays.toast('建队成功', 'success')
        return data
      }),
    removeTeam: (id: string) =>
      changeTeams(false, '删除失败', async (wait) => {
        const { success } = await wait(teamsApi.remove(id))
        if (!success) throw new Error('删除失败')
        teams.value = teams.value.filter((team) => team.id !== id)
        overlays.toast('已删除', 'success')
        return true
      }),
  }
}
