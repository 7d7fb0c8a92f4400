import type { Stop } from '../../kit/env/env.ts'
import type { PageServices } from '../page-kit/services.ts'
import { onChange, stopAll } from './on-change.ts'

const SYNC_MS = 60_000

/** Keeps the coach's presets as the cloud has them. A reason to ask that comes during a pull is dropped. */
export function startWorkSettingsAutoSync({
  env,
  store,
  presets,
}: Pick<PageServices, 'env' | 'store' | 'presets'>): Stop {
  let running = false

  async function sync(): Promise<void> {
    if (running || !presets.settingsIdentity()) return
    running = true
    await Promise.allSettled([presets.timerPresetSync.pull(), presets.rulePresetSync.pull()])
    running = false
  }

  return stopAll(
    onChange(
      () => ({ token: store.token.value, school: store.currentSchoolId.value, user: store.user.value?.id }),
      sync,
    ),
    env.clock.every(SYNC_MS, sync),
    env.page.on('online', sync),
    env.page.on('visibilitychange', () => env.page.visible() && sync()),
  )
}
