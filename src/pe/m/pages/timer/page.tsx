/*
 * Draws the timer page for its three modes from the signals in `counting` and `laps`. The mode
 * picks the lower part: the stopwatch with its hand-over and laps, or the countdown and interval
 * stage with its log. Above it stand the mode buttons and settings, which give way to a strip with
 * the lap count while the stopwatch runs. The stopwatch draws itself: this code only provides an
 * element and calls `mountStopwatch` on it.
 */
import { useEffect, useRef } from 'preact/hooks'
import { PageHeader } from '../../../../kit/ui/layout/page-header.tsx'
import { Notice } from '../../../../kit/ui/status/notice.tsx'
import { LapDock } from '../../timing/lap-button/dock.tsx'
import type { TimerMode } from '../../timing/timer/state.ts'
import { ActionLog } from './action-log.tsx'
import { ConfigPanel } from './config-panel.tsx'
import type { Counting } from './counting.ts'
import { CountingStage } from './counting-stage.tsx'
import { HandOver } from './hand-over.tsx'
import { LapList } from './lap-list.tsx'
import type { LapRecord } from './lap-record.ts'
import './timer.css'

export interface TimerPageProps {
  home: string
  counting: Counting
  laps: LapRecord
  /** Draws the shared stopwatch into the element. */
  mountStopwatch: (host: Element) => void
  /** Gives the floating lap button the place that the page has for it. */
  placeLapButton: (host: Element) => void
  /** Leads to the in-class test of that class. */
  openTest: (source: string) => void
}

/**
 * The order of the keys is the order of the buttons, and the type demands a label for each
 * `TimerMode`.
 */
const modes: Readonly<Record<TimerMode, string>> = {
  stopwatch: '正计时',
  countdown: '倒计时',
  interval: '间歇',
}

export function TimerPage(props: TimerPageProps) {
  const { home, counting, laps } = props
  // Reading the signal during the render subscribes the page to it, so a change of mode swaps the
  // lower part.
  const isStopwatch = counting.mode.value === 'stopwatch'
  return (
    <>
      <PageHeader title="通用计时器" subtitle="课堂计时与间歇练习" back={{ href: home, label: '返回课堂' }} />
      <main class="m-main">
        {isStopwatch && laps.shown.value.running ? <RunningStrip laps={laps} /> : <Settings {...props} />}
        {isStopwatch ? <StopwatchMode {...props} /> : <CountingMode counting={counting} />}
      </main>
    </>
  )
}

function StopwatchMode({ laps, mountStopwatch, placeLapButton, openTest }: TimerPageProps) {
  const host = useRef<HTMLDivElement>(null)
  const { running, unsaved } = laps.shown.value
  // The element has no children as far as Preact knows, so later renders leave alone what the
  // stopwatch puts in it. A switch to another mode removes the element; on the way back a new one
  // is made and mounted again.
  useEffect(() => {
    if (host.current) mountStopwatch(host.current)
  }, [mountStopwatch])
  // Stands after the mounting effect because effects run in the order they are declared: when the
  // page opens on a run that is already going, the stopwatch is mounted before its lap button is
  // placed. The effect also runs when `running` turns true later on.
  useEffect(() => {
    if (host.current && running) placeLapButton(host.current)
  }, [running, placeLapButton])
  return (
    <>
      <div ref={host} />
      {unsaved && <Notice tone="bad">计次保存失败，请保持页面开启并记下成绩。</Notice>}
      <HandOver laps={laps} openTest={openTest} />
      <LapList laps={laps} openTest={openTest} />
    </>
  )
}

function CountingMode({ counting }: { counting: Counting }) {
  return (
    <>
      <CountingStage counting={counting} />
      {counting.unsaved.value && <Notice tone="bad">无法保存本次计时，请保持页面开启并记下成绩。</Notice>}
      <ActionLog actions={counting.actions.value} />
    </>
  )
}

/** What the timer does, and for how long. */
function Settings({ counting }: TimerPageProps) {
  const { mode, now } = counting
  // One flag both disables the mode buttons and goes to the panel as `locked`, so the mode can't
  // be switched here under a countdown or interval round that is running.
  const running = now.value.running
  return (
    <section class="m-block score-context timer-settings">
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own */}
      <div class="m-switch" role="group" aria-label="计时方式">
        {(Object.keys(modes) as TimerMode[]).map((option) => (
          <button
            key={option}
            type="button"
            class={option === mode.value ? 'on' : undefined}
            aria-pressed={option === mode.value}
            disabled={running}
            onClick={() => option !== mode.value && counting.choose(option)}
          >
            {modes[option]}
          </button>
        ))}
      </div>
      <ConfigPanel counting={counting} locked={running} />
    </section>
  )
}

/**
 * Shown only while the stopwatch runs, in place of the settings; the count is 0 as long as there
 * is no current round.
 */
function RunningStrip({ laps }: { laps: LapRecord }) {
  return (
    <section class="score-context">
      <LapDock laps={laps.shown.value.current?.laps.length ?? 0} />
    </section>
  )
}
