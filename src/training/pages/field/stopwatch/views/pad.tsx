/*
 * Draws the two large press areas and the clock between them. `Pad` picks words and disabled
 * states from the round, while `Area` turns pointer and click events into the instant that
 * `watch.pressLeft` or `watch.pressRight` receives. The right half acts on contact while the clock
 * runs, but on release when it would end the round. The readout keeps its own tick, so the areas
 * are not redrawn with it.
 */
import { useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks'
import { createTapReader } from '../../../../../pe/m/timing/tap-instant.ts'
import type { StopwatchRound } from '../../../../records/stopwatch-round.ts'
import { useTraining } from '../../../../use-training.ts'
import { isStoppedWithContent } from '../round.ts'
import type { Watch } from '../session.ts'
import { formatTime, padGuide } from '../words.ts'
import '../../../../../kit/ui/scores/stopwatch.css'

interface PadProps {
  watch: Watch
  /** False while nobody sees the readout. */
  ticking: boolean
  /** What the volume keys do. */
  keys: string
}

interface AreaProps {
  side: 'left' | 'right'
  label: string
  name: string
  disabled: boolean
  /** It opens a dialog, which must not come up under the finger. */
  onRelease?: boolean
  onPress(at: number): void
}

/**
 * 100 redraws a second, one for each hundredth.
 */
const TICK_MS = 10

export function Pad({ watch, ticking, keys }: PadProps) {
  const round = watch.round.value
  const { running, laps } = round
  const canWrite = watch.canWrite.value
  // A stopped round needs content before the right half can end it. While running, that half stays
  // enabled even without write access, unlike the left.
  const ends = isStoppedWithContent(round)

  return (
    <div class={running ? 'm-sw-stage on' : 'm-sw-stage'}>
      <div class="m-sw-tap-zones">
        <Area
          side="left"
          {...leftWords(round, watch.isDone.value)}
          disabled={!canWrite || watch.clockFault.value || watch.busy.value}
          onPress={watch.pressLeft}
        />
        <Area
          side="right"
          label={ends ? '结束本轮' : '结束'}
          name={running ? '右侧结束计时' : '右侧结束本轮'}
          disabled={!running && !(ends && canWrite && !watch.busy.value)}
          onRelease={!running}
          onPress={watch.pressRight}
        />
      </div>
      <div class="stopwatch-readout">
        <p>{laps.length > 0 && `已计 ${laps.length} 次`}</p>
        <StopwatchClock watch={watch} ticking={ticking} />
        <small>{keys}</small>
      </div>
    </div>
  )
}

/**
 * The order matters: a done round usually has time on it too, so `done` must be tested before
 * `time > 0`, or it would offer to continue.
 */
function leftWords({ running, time }: StopwatchRound, done: boolean): Pick<AreaProps, 'label' | 'name'> {
  if (running) return { label: '计次', name: '左侧计次' }
  if (done) return { label: '下一轮', name: '左侧下一轮计时' }
  return time > 0 ? { label: '继续', name: '左侧继续计时' } : { label: '开始计时', name: '左侧开始计时' }
}

/** Acts at the first contact, so that two thumbs make two laps. */
function Area({ side, label, name, disabled, onRelease = false, onPress }: AreaProps) {
  const { clock } = useTraining().env
  const taps = useMemo(() => createTapReader(clock), [clock])
  // Remembers how this press began, because `onRelease` can change between contact and click.
  // Stopping the clock on contact turns it to true; without the ref, the click of that same finger
  // could go on to end the round.
  const acted = useRef(false)

  function touch(event: PointerEvent): void {
    acted.current = !onRelease
    // Other mouse buttons are ignored here; `w` is the instant passed on.
    if (acted.current && !disabled && event.button === 0) onPress(taps.touched(event).w)
  }

  function click(event: MouseEvent): void {
    // After a contact that has acted, the click is read by `clicked`, otherwise by `pressed`. If
    // no instant comes back, nothing is pressed.
    const at = acted.current ? taps.clicked(event) : taps.pressed(event)
    if (at) onPress(at.w)
  }

  return (
    <button
      type="button"
      class="m-sw-tap-zone"
      data-side={side}
      aria-label={name}
      disabled={disabled}
      onPointerDown={touch}
      onPointerUp={taps.lifted}
      onClick={click}
    >
      {label}
    </button>
  )
}

/** The one part of the page that is drawn again while the clock runs. */
function StopwatchClock({ watch, ticking }: Omit<PadProps, 'keys'>) {
  const { env, stopwatches } = useTraining()
  // The count itself is not used; changing it forces a drawing, and the time is computed afresh
  // from the round. Late or skipped ticks therefore do not add up to an error.
  const [, setTick] = useState(0)
  const round = watch.round.value

  useLayoutEffect(() => {
    if (!round.running || !ticking) return undefined
    return env.clock.every(TICK_MS, () => {
      // Checking on each tick lets a clock fault show up during the run without waiting for a
      // press.
      watch.checkClock()
      setTick((tick) => tick + 1)
    })
  }, [env, watch, round.running, ticking])

  const elapsed = stopwatches.elapsedStopwatch(round)
  // The last three characters go into a smaller part of their own, and a text of nine or more gets
  // the `long` class.
  const text = formatTime(elapsed)
  return (
    <>
      <div class={text.length > 8 ? 'stopwatch-clock long' : 'stopwatch-clock'} role="timer">
        {text.slice(0, -3)}
        <span class="m-sw-cs">{text.slice(-3)}</span>
      </div>
      <p>{padGuide(round, elapsed, watch.isDone.value)}</p>
    </>
  )
}
