import type { Stop } from '../../../kit/env/env.ts'
import { failureText } from '../../../kit/text/failure-text.ts'
import type { Training } from '../../create-training.ts'
import type { Device } from '../../runtime/device/device.ts'
import type { Router } from '../../runtime/router/router.ts'
import { createViewState, type ViewState } from './view-state.ts'
import { WATCHDOG_MS, withWatchdog } from './watchdog.ts'

/** Moves that lose no input. Each gives true when it happened; otherwise the coach has stayed, and knows why. */
export interface TrainingNavigation extends ViewState {
  /** Inside the phone app or the desktop workbench. */
  isIntegratedTraining(): boolean
  registerTrainingDraft(save: () => void): Stop
  /** Runs the draft savers and waits for the vault; fails when either does, or takes too long. */
  saveTrainingChanges(): Promise<void>
  /** The savers alone, for a moment that nothing can put off. Never fails. */
  saveDraftsNow(): void
  /** Switches to a tab page, and opens any other on top. */
  navigateTraining(route: string): Promise<boolean>
  replaceTraining(route: string): Promise<boolean>
  navigateBack(): Promise<boolean>
  /** Any other move, made as safe as these. */
  saveAndMove(move: () => Promise<void>): Promise<boolean>
}

interface Deps extends Pick<Training, 'env' | 'vault' | 'store' | 'host' | 'desktop'> {
  router: Router
  device: Pick<Device, 'scrollTop' | 'scrollTo'>
}

/** Where a full vault is emptied. A draft that has no room in it must not keep the coach from here. */
const MAKING_ROOM = '/packages/pendingRecords/index'

export function createNavigation(deps: Deps): TrainingNavigation {
  const { env, vault, host, desktop, router, device } = deps
  const view = createViewState(deps)
  const savers = new Set<() => void>()
  const scrolls = new Map<string, number>()
  const scrollKey = () => (view.trainingScopedKey('view', 'scroll') ?? '') + router.top.peek().path
  let moving = false

  async function saveTrainingChanges(): Promise<void> {
    for (const save of savers) save()
    await withWatchdog(
      env.clock,
      vault.flushTrainingStorage(),
      WATCHDOG_MS,
      '本机记录保存超时，原输入已保留，请重试',
    )
  }

  /** What to do once all is saved. What cannot be saved may still go to `MAKING_ROOM`, and from there only back. */
  async function onceSaved(move: () => Promise<void>, route?: string): Promise<() => Promise<void>> {
    try {
      await saveTrainingChanges()
    } catch (error) {
      if (router.top.peek().path === MAKING_ROOM) return router.back
      if (route !== MAKING_ROOM) throw error
    }
    return move
  }

  async function saveAndMove(wanted: () => Promise<void>, route?: string): Promise<boolean> {
    if (moving) return false
    moving = true
    try {
      const move = await onceSaved(wanted, route)
      scrolls.set(scrollKey(), device.scrollTop())
      const moved = move()
      const top = scrolls.get(scrollKey()) ?? 0
      env.clock.frame(() => device.scrollTo(top))
      await withWatchdog(env.clock, moved, WATCHDOG_MS, '页面切换没有响应，原输入已保留，请重试')
      return true
    } catch (error) {
      const said = failureText(error, '')
      env.overlays.toast(/超时|没有响应/.test(said) ? said : '本机记录尚未保存，原输入保留，请重试')
      return false
    } finally {
      moving = false
    }
  }

  return {
    ...view,
    isIntegratedTraining: () =>
      env.page.address().pathname === '/training/index.html' &&
      (host.hasHostAccountBridge() || desktop.desktopTrainingHost() !== undefined),
    registerTrainingDraft(save) {
      savers.add(save)
      return () => void savers.delete(save)
    },
    saveTrainingChanges,
    saveDraftsNow() {
      if (!vault.trainingStorageReady()) return
      for (const save of savers) {
        try {
          save()
        } catch (error) {
          console.warn('A draft could not be saved:', error)
        }
      }
    },
    navigateTraining: (route) => saveAndMove(() => router.open(route), route),
    replaceTraining: (route) => saveAndMove(() => router.replace(route)),
    navigateBack: () => saveAndMove(router.back),
    saveAndMove,
  }
}
