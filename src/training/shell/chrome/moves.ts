import type { ReadonlySignal } from '@preact/signals'
import { ifStorageAllows } from '../../identity/app-storage.ts'
import type { PageServices } from '../../page-kit/services.ts'
import { isLocalTab } from '../../routes/local-tabs.ts'
import type { Place } from './place.ts'
import { RESUME_KEY, type TeamMemory } from './team-memory.ts'

/** The phone's home page takes from here, once, which of its tabs to open. */
const RETURN_TAB_KEY = 'pe-m-training-return-tab'
const HOME_PAGE = '/pe/m/index.html?tab=workbench'

/** One at a time, and none while a sheet or dialog is open. */
export interface Moves {
  /** Stays true once the page is being left. */
  leaving: ReadonlySignal<boolean>
  go(route: string): Promise<void>
  /** Saves, closes the vault and goes to the phone's home page, on this tab if one is named. */
  leave(homeTab?: string): Promise<void>
  /** From a sub-page to its tab or its match, and from a tab out. */
  back(): Promise<void>
}

interface Deps extends Pick<PageServices, 'env' | 'navigation' | 'host' | 'gate' | 'overlays' | 'device'> {
  place: Place
  teams: Pick<TeamMemory, 'settle'>
  hasOpenLayer(): boolean
}

export function createMoves(deps: Deps): Moves {
  const { env, navigation, host, overlays, device, place, teams, hasOpenLayer } = deps
  const { leaving } = deps.gate
  let navigating = false
  const isFree = () => !leaving.peek() && !navigating && !hasOpenLayer()

  async function whenFree(move: () => Promise<unknown>): Promise<void> {
    if (!isFree()) return
    navigating = true
    await move()
    navigating = false
  }

  const switchTo = (route: string) => whenFree(() => navigation.navigateTraining(route))

  async function saveAndClose(): Promise<boolean> {
    await navigation.saveTrainingChanges()
    navigation.writeTrainingView(place.backTo.peek(), isLocalTab(place.path.peek()) ? device.scrollTop() : 0)
    const viewKey = navigation.trainingScopedKey('view', 'navigation')
    if (viewKey) env.session.set(RESUME_KEY, viewKey)
    return host.prepareTrainingExit()
  }

  async function leave(homeTab?: string): Promise<void> {
    if (!isFree() || !teams.settle()) return
    leaving.value = true
    try {
      if (await saveAndClose()) {
        if (homeTab) ifStorageAllows(() => env.session.set(RETURN_TAB_KEY, homeTab))
        return env.page.open(HOME_PAGE, 'replace')
      }
      overlays.toast('退出未完成，请重试')
    } catch {
      overlays.toast('记录尚未保存，退出未完成，请重试')
    }
    leaving.value = false
  }

  return {
    leaving,
    go: async (route) => (place.active.peek() ? switchTo(route) : undefined),
    leave,
    back() {
      if (!place.ready.peek() || isLocalTab(place.path.peek())) return leave()
      return place.overMatch.peek() ? whenFree(navigation.navigateBack) : switchTo(place.backTo.peek())
    },
  }
}
