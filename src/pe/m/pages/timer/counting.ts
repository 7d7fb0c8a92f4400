import { batch, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../kit/env/env.ts'
import type { TimerAction, TimerMode, TimerState } from '../../timing/timer/state.ts'
import { createTimer, type Timer, type TimerSnapshot } from '../../timing/timer/timer.ts'
import { configOf, firstConfig, settingsOf, type TimerConfig } from './timer-config.ts'

/** The page's own countdown or interval practice. It outlives a reload. */
export interface Counting {
  readonly mode: ReadonlySignal<TimerMode>
  /** Moves while the timer runs. The rest changes with what the teacher does. */
  readonly now: ReadonlySignal<TimerSnapshot>
  readonly config: ReadonlySignal<TimerConfig>
  readonly actions: ReadonlySignal<readonly TimerAction[]>
  readonly unsaved: ReadonlySignal<boolean>
  /** `stopwatch` puts the timer away. */
  choose(mode: TimerMode): void
  set(config: TimerConfig): void
  run(): void
  /** A new round of the same. */
  reset(): void
  skip(): void
  extend(): void
}

interface Deps {
  env: Pick<Env, 'clock' | 'local' | 'page'>
  /** A zero was reached under the teacher's eyes. */
  onZero: () => void
  whileRunning: (running: boolean) => void
}

const KEY = 'pe-m-training-timer-v2'
const TICK_MS = 50
const SAVE_MS = 1000
const MORE_MS = 30_000

/** `wanted`: what the address asks for; a timer from before goes on only when it leaves that open. */
export function createCounting(
  { env: { clock, local, page }, onZero, whileRunning }: Deps,
  wanted: TimerMode | undefined,
): Counting {
  const idle = createTimer({ mode: 'stopwatch' }, clock)
  let timer: Timer = idle
  let stopTicking: (() => void) | undefined
  let savedAt = 0
  /** The timer as it was when the teacher looked away. */
  let left: TimerState | undefined

  const mode = signal<TimerMode>('stopwatch')
  const now = signal(timer.snapshot())
  const config = signal<TimerConfig>(firstConfig.countdown)
  const actions = signal<readonly TimerAction[]>([])
  const unsaved = signal(false)

  function save(): void {
    const text = JSON.stringify(timer.serialize())
    try {
      if (timer === idle) local.remove(KEY)
      else local.withRoom(() => local.set(KEY, text))
      unsaved.value = timer !== idle && local.get(KEY) !== text
    } catch {
      unsaved.value = true
    }
    savedAt = clock.monotonic()
  }

  function read(): TimerState | undefined {
    try {
      const stored = JSON.parse(local.get(KEY) ?? 'null') as TimerState | null
      return stored?.mode === 'countdown' || stored?.mode === 'interval' ? stored : undefined
    } catch {
      return undefined
    }
  }

  /** A countdown of nothing never gets to its zero. */
  const isSet = () => timer.limit() > 0

  function tick(): void {
    const before = { phase: now.value.phase, zero: timer.state.zeroFired }
    const next = isSet() ? timer.advance() : timer.snapshot()
    const isZero = timer.state.zeroFired && !before.zero
    now.value = next
    if (isZero || next.phase !== before.phase) show()
    else if (clock.monotonic() - savedAt >= SAVE_MS) save()
    if (isZero) onZero()
  }

  /** Draws and stores everything, after each step. */
  function show(): void {
    batch(() => {
      const { state } = timer
      mode.value = state.mode
      now.value = timer.snapshot()
      if (timer !== idle) config.value = configOf(state)
      actions.value = [...state.actions]
      save()
    })
    const running = timer.state.running && page.visible()
    if (running) stopTicking ??= clock.every(TICK_MS, tick)
    else rest()
    whileRunning(running)
  }

  function rest(): void {
    stopTicking?.()
    stopTicking = undefined
  }

  function use(next: Timer): void {
    timer = next
    left = undefined
    show()
  }

  const begin = (next: TimerConfig) => use(createTimer(settingsOf(next), clock))

  function leave(): void {
    if (left || !timer.state.running) return
    save()
    left = timer.serialize()
    rest()
  }

  function comeBack(): void {
    if (!left) return
    // What could not be stored is newer than what is.
    const state = (!unsaved.value && read()) || left
    use(createTimer({ state }, clock))
  }

  page.on('visibilitychange', () => (page.visible() ? comeBack() : leave()))
  page.on('pagehide', leave)
  page.on('pageshow', comeBack)

  const stored = wanted ? undefined : read()
  if (stored) use(createTimer({ state: stored }, clock))
  else if (wanted === 'countdown' || wanted === 'interval') begin(firstConfig[wanted])

  return {
    mode,
    now,
    config,
    actions,
    unsaved,
    choose: (next) => (next === 'stopwatch' ? use(idle) : begin(firstConfig[next])),
    set: begin,
    run() {
      if (timer === idle || now.value.ended) return
      if (timer.state.running) timer.pause()
      else timer.start()
      show()
    },
    reset: () => begin(config.value),
    skip() {
      timer.skip()
      show()
    },
    extend() {
      timer.extend(MORE_MS)
      show()
    },
  }
}
