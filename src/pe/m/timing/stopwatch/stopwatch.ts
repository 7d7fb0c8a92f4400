import { computed, type ReadonlySignal, signal } from '@preact/signals'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish, published } from '../../../../kit/publish.ts'
import type { SheetSource } from '../action-sheet.ts'
import { clockText } from '../clock-text.ts'
import { createHaptic } from '../device/haptic.ts'
import { createKeepAwake, requestWakeLock } from '../device/keep-awake.ts'
import { screenState } from '../device/screen-state.ts'
import { statusBar } from '../device/status-bar.ts'
import { createLapFab } from '../lap-button/floating.tsx'
import type { Instant } from '../tap-instant.ts'
import { PE_TIMING } from '../timing-core.ts'
import { createMountedStopwatch } from './mounted.tsx'
import type { FormScopeSource } from './owner.ts'
import type { StopwatchLap, StopwatchState } from './record.ts'
import { createStopwatchRemote } from './remote.ts'
import { createSharedStopwatch } from './shared.ts'

/** A number stands for both clocks; whoever hands one in does so with every call of a timing. */
type Now = Instant | number | undefined

const env = browserEnv()
const hub = () => published<FormScopeSource & SheetSource>('MHUB')
const vibrate =
  typeof navigator.vibrate === 'function'
    ? (pattern: number | number[]) => navigator.vibrate(pattern)
    : undefined
const keepAwake = createKeepAwake(requestWakeLock)

const stopwatch = createSharedStopwatch({ env, hub, haptic: createHaptic(env, vibrate) })
const fab = createLapFab({
  clock: env.clock,
  settings: env.local,
  lap: (at) => panel.left(at),
  holdLap: (at) => panel.holdLap(at),
})
const panel = createMountedStopwatch({
  clock: env.clock,
  page: env.page,
  stopwatch,
  hub,
  ask: (question) => window.confirm(question),
  whileRunning(running) {
    fab.show(running)
    keepAwake(running)
  },
})
const remote = createStopwatchRemote(env, stopwatch, panel, screenState)

/** The phone's one stopwatch, shared by every page that times. */
export const PE_SW = publish('PE_SW', {
  TIMING: PE_TIMING,
  mount,
  mountAPI: mount,
  running: stopwatch.running,
  start: (label?: string, key?: string, now?: Now) => stopwatch.start(label, key, instantOf(now)),
  pause: (now?: Now) => stopwatch.pause(instantOf(now)),
  resume: (now?: Now) => stopwatch.resume(instantOf(now)),
  lap: (now?: Now, meta?: StopwatchLap['meta']) => stopwatch.lap(instantOf(now), meta),
  captureLane: (lane: number, now?: Now) => stopwatch.lap(instantOf(now), { lane: Number(lane) }),
  stop: (now?: Now) => stopwatch.stop(instantOf(now)),
  discard: stopwatch.discard,
  archiveUnowned: () => stopwatch.archive('unowned'),
  archiveDetached: () => stopwatch.archive('detached'),
  elapsed: (_record?: unknown, now?: Now) => stopwatch.elapsed(instantOf(now)),
  lastResult: stopwatch.lastResult,
  fmtClock: clockText,
  remoteTap: (now?: Now) => remote.remoteTap(instantOf(now)),
  remoteVolume: remote.remoteVolume,
  volumeReady: remote.volumeReady,
  bar: () => statusBar(stopwatch.running()),
})

/** For a view that closes while its page stays. */
export const unmountStopwatch = panel.unmount

const changes = signal(0)
stopwatch.onChange(() => changes.value++)

/** `PE_SW.running()` for drawing: it follows every start, lap, pause and end, but not the clock. */
export const openTiming: ReadonlySignal<StopwatchState | null> = computed(() => {
  changes.value
  return stopwatch.running()
})

/** Shows the floating lap button while the panel in `host` runs, and finds its place anew. */
export const SW_MOUNT_FAB = publish('SW_MOUNT_FAB', (host: Element, active: boolean) => {
  const view = panel.view()
  fab.show(active && host === panel.host && view.kind === 'stage' && view.phase === 'running')
  fab.place()
})

/** Whose the open timing is depends on what the stopwatch is mounted for. */
function mount(...given: Parameters<typeof panel.mount>): void {
  const before = stopwatch.whose()
  panel.mount(...given)
  if (stopwatch.whose() !== before) changes.value++
}

function instantOf(now: Now): Instant | undefined {
  return typeof now === 'number' ? { m: now, w: now } : now
}
