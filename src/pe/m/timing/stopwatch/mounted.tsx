import { signal } from '@preact/signals'
import { render } from 'preact'
import type { Clock, PageWorld, Stop } from '../../../../kit/env/env.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { SheetSource } from '../action-sheet.ts'
import { lapText } from '../clock-text.ts'
import { createSwipes } from '../swipe.ts'
import { createTapReader, type Instant, instantNow } from '../tap-instant.ts'
import { StopwatchPanel } from './panel.tsx'
import { type HeldLap, SAVE_FAILED, type SharedStopwatch } from './shared.ts'
import { createStagePresses } from './stage-presses.ts'
import { type StopwatchMountOptions, type StopwatchView, viewOf } from './view.ts'

/** The stopwatch on the page's screen: one panel a page. */
export interface MountedStopwatch {
  /** Draws the stopwatch into the element, or into the first that the selector finds, and serves that page. */
  mount(target: Element | string, options?: StopwatchMountOptions): void
  /** Takes it out of that element, with its floating button. A timing runs on. */
  unmount(element: Element): void
  readonly host: Element | undefined
  readonly options: StopwatchMountOptions
  /** What the panel would show at this moment. */
  view(): StopwatchView
  /** Takes a lap, starts or goes on, as a touch on the left half does. */
  left(at: Instant): void
  pause(at: Instant): void
  /** A lap from a finger that is still down. Failures stand in the panel. */
  holdLap(at: Instant): HeldLap
}

interface Deps {
  clock: Clock
  page: PageWorld
  stopwatch: SharedStopwatch
  hub: () => SheetSource | undefined
  ask: (question: string) => boolean
  /** Shows or removes what is there only while a timing runs. */
  whileRunning: (running: boolean) => void
}

const PAINT_MS = 50
const AUTOSAVE_MS = 5000
const FLASH_MS = 1200
/** A second tap this soon belongs to the start. */
const START_GUARD_MS = 180
const UNSETTLED_RETRY_MS = 1000

export function createMountedStopwatch(deps: Deps): MountedStopwatch {
  const { clock, page, stopwatch, ask } = deps
  const elapsedMs = signal(0)
  const needsReview = signal(false)
  const flash = signal('')
  let host: Element | undefined
  let options: StopwatchMountOptions = {}
  let error = ''
  let drawnUnsaved = false
  let startedAt = Number.NEGATIVE_INFINITY
  let asking = false
  let stopPainting: Stop = () => {}
  let stopFlash: Stop = () => {}
  let stopFollowing: Stop = () => {}

  const view = () =>
    viewOf({
      whose: stopwatch.whose(),
      state: stopwatch.running(),
      detached: stopwatch.detached,
      options,
      here: page.address,
      stoppedHere: stopwatch.lastStop() !== undefined,
    })

  const phase = () => {
    const shown = view()
    return shown.kind === 'stage' ? shown.phase : 'idle'
  }

  function draw(): void {
    stopPainting()
    if (!host) return
    const shown = view()
    const timing = shown.kind === 'stage' ? stopwatch.glance() : undefined
    elapsedMs.value = timing?.elapsedMs ?? 0
    needsReview.value = timing?.needsReview ?? false
    drawnUnsaved = stopwatch.unsaved()
    render(
      <StopwatchPanel
        view={shown}
        stage={{
          motion: options.motion === true && !options.simpleRing,
          elapsedMs,
          flash,
          presses,
          taps,
          swipes,
          onEnd: (at) => void end(at),
        }}
        needsReview={needsReview}
        error={error || (drawnUnsaved ? SAVE_FAILED : '')}
        onGo={() => go(instantNow(clock))}
        onPause={() => pause(instantNow(clock))}
        onGiveUp={giveUp}
      />,
      host,
    )
    const running = timing?.running === true && host.isConnected
    deps.whileRunning(running && !asking)
    if (running && page.visible()) paint()
    if (shown.kind === 'unsettled') stopPainting = clock.after(UNSETTLED_RETRY_MS, draw)
  }

  function paint(): void {
    let painted = clock.monotonic()
    let saved = painted
    const step = () => {
      const now = clock.monotonic()
      if (now - painted >= PAINT_MS) {
        const timing = stopwatch.glance()
        if (!timing?.running || !host?.isConnected) return draw()
        elapsedMs.value = timing.elapsedMs
        needsReview.value = timing.needsReview
        painted = now
      }
      if (now - saved >= AUTOSAVE_MS) {
        stopwatch.save()
        saved = now
        if (stopwatch.unsaved() !== drawnUnsaved) return draw()
      }
      stopPainting = clock.frame(step)
    }
    stopPainting = clock.frame(step)
  }

  function showLap(ms: number, count: number): void {
    stopFlash()
    flash.value = `第 ${count} 次 · ${lapText(ms)}`
    stopFlash = clock.after(FLASH_MS, () => {
      flash.value = ''
    })
  }

  /** Nothing that fails here reaches the page: it stands under the stopwatch. */
  function run(action: () => void): void {
    const before = error
    error = ''
    try {
      action()
    } catch (failure) {
      const message = errorText(failure, '秒表操作失败，请重试')
      // This one is shown for as long as it is true.
      error = message === SAVE_FAILED ? '' : message
    }
    if (error || before) draw()
  }

  function forget(): void {
    if (!error) return
    error = ''
    draw()
  }

  function go(at: Instant, lifted = at): void {
    if (phase() === 'idle') startedAt = lifted.m
    run(() => stopwatch.start(options.label, options.key, at))
  }

  function lap(at: Instant): void {
    if (at.m - startedAt >= START_GUARD_MS) run(() => stopwatch.lap(at))
  }

  function holdLap(at: Instant): HeldLap {
    if (at.m - startedAt < START_GUARD_MS) return { take() {}, drop() {} }
    const held = stopwatch.holdLap(at)
    return { take: () => run(held.take), drop: held.drop }
  }

  const pause = (at: Instant) => run(() => stopwatch.pause(at))

  /** The clock goes on under the question: only a yes ends the timing, at the moment of asking. */
  async function end(at: Instant): Promise<void> {
    const timing = stopwatch.glance(at)
    if (asking || !timing) return
    const stop = () => run(() => stopwatch.stop(at, timing.elapsedMs))
    const hub = options.confirmSheet ? deps.hub() : undefined
    if (options.confirmStop === false) return stop()
    if (!hub) {
      if (ask('结束并归零？结束后请核对本次记录。')) stop()
      return
    }
    const hint = options.stopHint?.() || options.confirmHint || '结束后按冲线顺序点学生'
    let answer: string | null | undefined
    asking = true
    draw()
    try {
      answer = await hub.sheet('结束并归零？', [{ k: 'end', label: '结束并归零', hint }])
    } catch (failure) {
      run(() => {
        throw failure
      })
    }
    asking = false
    draw()
    if (answer === 'end') stop()
  }

  /** What isn't this page's to drop is moved out of the way. */
  function giveUp(question: string): void {
    if (!ask(question)) return
    const whose = stopwatch.whose()
    const isForeign = whose === 'unowned' || whose === 'detached'
    run(() => (isForeign ? stopwatch.archive(whose) : stopwatch.discard()))
  }

  const taps = createTapReader(clock)
  const swipes = createSwipes((by) => window.scrollBy(by))
  const presses = createStagePresses(clock, phase, { lap, holdLap, go, pause, end })

  stopwatch.onChange((lap, count = 1) => {
    if (!lap) return draw()
    showLap(lap.ms, count)
    elapsedMs.value = stopwatch.glance()?.elapsedMs ?? 0
    if (stopwatch.unsaved() !== drawnUnsaved) draw()
  })

  return {
    mount(target, given = {}) {
      const element = typeof target === 'string' ? document.querySelector(target) : target
      if (!element) return
      if (host && host !== element) render(null, host)
      host = element
      host.setAttribute('data-pe-sw', '')
      options = given
      error = ''
      stopwatch.serve(given)
      draw()
      stopFollowing()
      stopFollowing = given.pending?.subscribe(forget) ?? (() => {})
    },
    unmount(element) {
      if (host !== element) return
      stopPainting()
      stopFollowing()
      render(null, element)
      host = undefined
      deps.whileRunning(false)
    },
    get host() {
      return host
    },
    get options() {
      return options
    },
    view,
    left: (at) => (phase() === 'running' ? lap(at) : go(at)),
    pause,
    holdLap,
  }
}
