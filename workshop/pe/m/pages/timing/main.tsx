/*
 * Shows the stopwatch with a lap list, a dock and volume key support around it. The stopwatch
 * reports through callbacks that write module-level signals, and the page renders from those. The
 * volume key handler is created before the render, since the state callback uses it.
 */
import { signal } from '@preact/signals'
import { render } from 'preact'
import { useEffect, useRef } from 'preact/hooks'
import { browserEnv } from '../../../../../src/kit/env/browser-env.ts'
import '../../../../../src/kit/ui/page.css'
import { publish } from '../../../../../src/kit/publish.ts'
import { PageHeader } from '../../../../../src/kit/ui/page-header.tsx'
import { createVolumeKeys } from '../../../../../src/pe/m/timing/device/volume-keys.ts'
import { PE_SW, SW_MOUNT_FAB } from '../../../../../src/pe/m/timing/stopwatch/stopwatch.ts'

const { fmtClock, mount, running } = PE_SW
const query = new URLSearchParams(location.search)
const key = query.get('key') ?? 'workshop'
/**
 * Asks the stopwatch at load, so a clock that is already running shows as active from the first
 * render.
 */
const isRunning = signal(running()?.running === true)
const times = signal<number[]>([])
const hint = signal('')

/** The stopwatch with what its pages put around it. */
function Page() {
  const panel = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!panel.current) return
    mount(panel.current, {
      label: query.get('label') ?? '正计时',
      key,
      context: '通用计时',
      confirmSheet: true,
      onLap: (ms) => {
        // Newest first. The list numbers rows backwards from the length, so with three laps the
        // top row is #3, and a row keeps its number and key when another is put above it.
        times.value = [ms, ...times.value]
      },
      onState: () => {
        // State is read back from running() on every change, and a result without a clock counts
        // as stopped.
        isRunning.value = running()?.running === true
        volumeKeys.sync()
      },
    })
  }, [])
  const active = isRunning.value
  // Runs after the render that adds or removes the dock element, so SW_MOUNT_FAB finds the
  // document already matching active.
  useEffect(() => {
    if (panel.current) SW_MOUNT_FAB(panel.current, active)
  }, [active])
  return (
    <>
      <PageHeader
        title="秒表零件"
        subtitle="课堂计时与间歇练习"
        back={{ href: './kit.html', label: '返回' }}
      />
      <main class="m-main">
        {active && !query.has('free') && (
          <section class="m-row score-context">
            <div
              data-sw-dock=""
              style={{ flex: 'none', inlineSize: 'var(--lap-size)', blockSize: 'var(--lap-size)' }}
            />
            <p class="m-grow">
              本轮 <span class="m-num">{times.value.length}</span> 次
              <small>点蓝色按钮计次，可拖动调整位置</small>
            </p>
          </section>
        )}
        <div ref={panel} />
        <p class="m-muted">{hint}</p>
        <ol class="m-lanes">
          {times.value.map((ms, index) => (
            <li key={times.value.length - index}>
              <span class="m-grow">#{times.value.length - index} 计次</span>
              <span class="m-num">{fmtClock(ms)}</span>
            </li>
          ))}
        </ol>
      </main>
    </>
  )
}

/**
 * Readiness is asked for the same key that the stopwatch was mounted with; the two must stay
 * equal.
 */
const volumeKeys = createVolumeKeys(
  { env: browserEnv(), stopwatch: PE_SW, keyboard: document },
  () => PE_SW.volumeReady(key),
  {
    onHint(text) {
      hint.value = text
    },
  },
)

publish('workshop', { times })
render(<Page />, document.getElementById('page') ?? document.body)
