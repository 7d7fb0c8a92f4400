import type { Env } from '../../../../kit/env/env.ts'
import { type Instant, instantNow } from '../tap-instant.ts'
import type { MountedStopwatch } from './mounted.tsx'
import type { StopwatchLap } from './record.ts'
import type { SharedStopwatch } from './shared.ts'

export type VolumeKey = 'down' | 'up'

/** What stands between a key and the stopwatch on the screen. */
export interface ScreenState {
  /** The element can be seen and used. */
  inUse(element: Element): boolean
  /** A sheet or dialog is open, or somebody is typing. */
  busy(): boolean
}

/** Keys that stand in for the panel: the volume keys of the phone, and the J key of a keyboard. */
export interface StopwatchRemote {
  /** A lap while the timing of this page runs, else false. */
  remoteTap(at?: Instant): StopwatchLap | false
  volumeReady(key: string): boolean
  /** Whether the key was used. No key ever ends a timing. */
  remoteVolume(key: VolumeKey): boolean
}

/** After an end, keys pressed in the heat of the moment start nothing. */
const COOL_DOWN_MS = 1500
const ROLE_KEY = 'pe-app-active-role'

export function createStopwatchRemote(
  { clock, local, page }: Pick<Env, 'clock' | 'local' | 'page'>,
  stopwatch: SharedStopwatch,
  panel: MountedStopwatch,
  screen: ScreenState,
): StopwatchRemote {
  function teacherActs(): boolean {
    try {
      return !['parent', 'locked'].includes(local.get(ROLE_KEY) ?? '')
    } catch {
      return false
    }
  }

  function justEnded(key: string): boolean {
    const last = stopwatch.lastStop()
    return last?.key === key && clock.monotonic() - last.at < COOL_DOWN_MS
  }

  const remote: StopwatchRemote = {
    remoteTap(at) {
      const view = panel.view()
      if (view.kind !== 'stage' || view.phase !== 'running') return false
      return stopwatch.lap(at) ?? false
    },
    volumeReady(key) {
      const { host, options } = panel
      if (!host || options.key !== key || !page.visible() || !teacherActs()) return false
      if (!screen.inUse(host) || screen.busy()) return false
      const view = panel.view()
      if (view.kind !== 'stage') return false
      if (view.phase === 'idle') return stopwatch.canStart() && !justEnded(key)
      const timing = stopwatch.running()
      return !timing?.foreignScope && timing?.key === key
    },
    remoteVolume(key) {
      if ((key !== 'down' && key !== 'up') || !remote.volumeReady(panel.options.key ?? '')) return false
      const view = panel.view()
      const now = instantNow(clock)
      if (key === 'up' && view.kind === 'stage' && view.phase === 'running') panel.pause(now)
      else panel.left(now)
      return true
    },
  }
  return remote
}
