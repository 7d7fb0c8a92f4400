/*
 * Two effects run between `start` and its stop. One writes the chosen team through `navigation`
 * and puts it back when a new link has emptied it; the other reads the stored view once the vault
 * is open and leads back to its tab. Both act on the store's current team, which the first one
 * follows. Teams that failed to load are asked for again when the page comes online or into view.
 */
import type { Stop } from '../../../kit/env/env.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { isLocalTab } from '../../routes/local-tabs.ts'
import { FIRST_ROUTE } from '../../routes/routes.ts'
import { onChange, stopAll } from '../on-change.ts'
import type { Place } from './place.ts'

/** Holds, for this browsing session, the view key of the coach who left by the chrome's way out. */
export const RESUME_KEY = 'pe-training-resume'

/** Keeps the coach's team through new links and visits, and brings them back to the tab that they left. */
export interface TeamMemory {
  start(): Stop
  /** Takes a team that is no longer chosen out of the vault. False, and the coach is told, when that failed. */
  settle(): boolean
}

type Deps = Pick<PageServices, 'env' | 'store' | 'navigation' | 'overlays' | 'device'>

export function createTeamMemory(
  { env, store, navigation, overlays, device }: Deps,
  place: Place,
): TeamMemory {
  let last = { owner: '', teamId: '' }
  // The owner whose stored team still has to be removed. It stays set after a failed removal, so
  // that the next `settle` tries again.
  let forgetFor: string | undefined
  let resumed = false

  function keep(write: () => void): boolean {
    try {
      write()
      return true
    } catch {
      overlays.toast('队伍选择未保存，请重试')
      return false
    }
  }

  const settle = () =>
    forgetFor !== place.owner.peek() ||
    keep(() => {
      navigation.forgetTrainingTeam()
      forgetFor = undefined
    })

  const followChoice = () =>
    onChange(
      () => ({
        ready: place.ready.value,
        active: place.active.value,
        owner: place.owner.value,
        token: store.token.value,
        teamId: store.currentTeamId.value,
        teamRead: store.teamStatus.value === 'ready',
      }),
      ({ ready, active, owner, token, teamId, teamRead }, before) => {
        if (teamId && owner) last = { owner, teamId }
        // Only under the same owner and token does an emptied team mean that the coach gave it up.
        // If 't1' vanishes while `ready` falls, `last` still holds it, and the next ready run
        // chooses it again.
        const sameLink = ready && before?.ready && before.owner === owner && before.token === token
        if (sameLink && before.teamId && !teamId) {
          last = { owner, teamId: '' }
          forgetFor = owner
        }
        // The owed removal goes first; done later, it would wipe the team that is written here.
        if (active && settle() && teamId && teamRead) keep(() => navigation.rememberTrainingTeam(teamId))
        const lostByLink = ready && !before?.ready && !teamId && last.owner === owner
        if (lostByLink && last.teamId) void store.setCurrentTeam(last.teamId)
      },
    )

  const restoreView = () =>
    onChange(
      () => ({ active: place.active.value, owner: place.owner.value, token: store.token.value }),
      ({ active }) => {
        if (!active) return
        const { teamId, route = '', scroll = 0 } = navigation.readTrainingView()
        if (teamId && !store.currentTeamId.peek()) void store.setCurrentTeam(teamId)
        if (!resumed) void resume(route, scroll)
        // Set on the first opening even if `resume` led nowhere, so that a later link does not
        // move the page.
        resumed = true
      },
    )

  async function resume(route: string, scroll: number): Promise<void> {
    const left = env.session.get(RESUME_KEY) === navigation.trainingScopedKey('view', 'navigation')
    if (!left || place.path.peek() !== FIRST_ROUTE || !isLocalTab(route)) return
    if (await navigation.navigateTraining(route)) env.clock.frame(() => device.scrollTo(scroll))
  }

  function readWhatFailed(): void {
    if (!store.token.peek() || !store.currentSchoolId.peek()) return
    const teamId = store.currentTeamId.peek()
    if (store.teamsStatus.peek() === 'error') void store.fetchTeams()
    if (teamId && store.teamStatus.peek() === 'error') void store.setCurrentTeam(teamId)
  }

  return {
    settle,
    start: () =>
      stopAll(
        followChoice(),
        restoreView(),
        env.page.on('online', readWhatFailed),
        env.page.on('visibilitychange', () => env.page.visible() && readWhatFailed()),
      ),
  }
}
