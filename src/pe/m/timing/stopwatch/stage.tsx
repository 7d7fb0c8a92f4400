import type { ReadonlySignal } from '@preact/signals'
import type { TargetedPointerEvent } from 'preact'
import { clockParts } from '../clock-text.ts'
import type { Swipes } from '../swipe.ts'
import type { Instant, TapReader } from '../tap-instant.ts'
import { MotionDial } from './motion-dial.tsx'
import type { Side, StagePresses } from './stage-presses.ts'
import type { Phase } from './view.ts'
import '../../../../kit/ui/scores/stopwatch.css'

export interface StageProps {
  phase: Phase
  caption: string
  hint: string
  /** The 3-D dial behind the clock. */
  motion: boolean
  /** Moves while a timing runs, without drawing the rest anew. */
  elapsedMs: ReadonlySignal<number>
  /** Says that a lap was taken, for a moment and in place of the caption. */
  flash: ReadonlySignal<string>
  presses: StagePresses
  taps: TapReader
  swipes: Swipes
  onEnd: (at: Instant) => void
}

/** The clock over two halves that fill the whole stage: every touch on it reaches one of them. */
export function StopwatchStage(props: StageProps) {
  const { phase, caption, hint, motion, elapsedMs, flash, presses, taps, swipes, onEnd } = props
  const running = phase === 'running'
  const lose = (event: PointerEvent) => {
    swipes.up(event)
    presses.cancel(event.pointerId)
  }
  const half = (side: Side) => ({
    type: 'button' as const,
    class: 'm-sw-tap-zone',
    'data-side': side,
    // While the clock runs, the stage itself tells a swipe from a hurried tap.
    style: { touchAction: running ? 'none' : 'manipulation' },
    onPointerDown: (event: TargetedPointerEvent<HTMLElement>) => {
      if (event.button !== 0) return
      presses.down(event.pointerId, side, taps.touched(event))
      if (running) swipes.down(event)
    },
    onPointerMove: (event: PointerEvent) => {
      if (swipes.move(event)) presses.swipe(event.pointerId)
    },
    onPointerUp: (event: TargetedPointerEvent<HTMLElement>) => {
      swipes.up(event)
      presses.up(event.pointerId, isOver(event), taps.lifted(event))
    },
    // The browser would take a quick swipe for a fling of its own, and the next tap for its end.
    onTouchMove: (event: TouchEvent) => running && event.cancelable && event.preventDefault(),
    // The click that follows a touch would land on the question that the touch has just opened, and close it.
    onTouchEnd: (event: TouchEvent) => event.cancelable && event.preventDefault(),
    onPointerCancel: lose,
    onPointerLeave: lose,
    onClick: (event: MouseEvent) => {
      const at = taps.clicked(event)
      if (at) presses.press(side, at)
    },
    onContextMenu: (event: Event) => event.preventDefault(),
  })
  return (
    <section class={running ? 'm-sw-stage on' : 'm-sw-stage'}>
      <div class="m-sw-tap-zones">
        <button {...half('left')}>{{ idle: '开始', running: '计次', paused: '继续' }[phase]}</button>
        <button
          {...half('right')}
          disabled={phase === 'idle'}
          aria-label={running ? '暂停（再点结束并归零）' : undefined}
        >
          {running ? '暂停' : '结束并归零'}
          {running && <small>再点：结束并归零</small>}
        </button>
      </div>
      {motion && <MotionDial elapsedMs={elapsedMs} running={running} />}
      <Flash text={flash} caption={caption} />
      {phase !== 'idle' && (
        <button
          type="button"
          class="m-sw-exit"
          id="sw-exit"
          onPointerDown={taps.touched}
          onClick={(event) => onEnd(taps.pressed(event))}
        >
          结束并归零
        </button>
      )}
      <Clock elapsedMs={elapsedMs} />
      <p class="m-sw-tap-hint">{hint}</p>
    </section>
  )
}

function Clock({ elapsedMs }: Pick<StageProps, 'elapsedMs'>) {
  const [main, hundredths] = clockParts(elapsedMs.value)
  return (
    <p class={main.length > '00:00'.length ? 'm-sw-big long' : 'm-sw-big'}>
      <span class="m-sw-main">{main}</span>
      <span class="m-sw-cs">{hundredths}</span>
    </p>
  )
}

function Flash({ text, caption }: { text: ReadonlySignal<string>; caption: string }) {
  const shown = text.value
  return (
    <>
      {caption && !shown && <p class="m-sw-context">{caption}</p>}
      <p class={shown ? 'm-sw-lapflash on' : 'm-sw-lapflash'} role="status">
        {shown}
      </p>
    </>
  )
}

function isOver({ currentTarget, clientX, clientY }: TargetedPointerEvent<HTMLElement>): boolean {
  const { left, right, top, bottom } = currentTarget.getBoundingClientRect()
  return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom
}
