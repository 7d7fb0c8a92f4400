/*
 * Starts the timer page. The address gives the mode and the class, and from these come the
 * stopwatch's key, the lap record and the state of the countdown and interval modes. All of it is
 * handed to `TimerPage` as props, with callbacks that mount the stopwatch, place the lap button
 * and open a class test. The stopwatch reports back through its own callbacks, which keep the lap
 * record and the volume keys in step with it.
 */
import { effect } from '@preact/signals'
import { render } from 'preact'
import '../../../../kit/ui/page.ts'
import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { PE_M_NAV } from '../../shell/navigation/navigation.ts'
import { createKeepAwake, requestWakeLock } from '../../timing/device/keep-awake.ts'
import { volumeKeys } from '../../timing/device/page-volume-keys.ts'
import { PE_SW, SW_MOUNT_FAB } from '../../timing/stopwatch/stopwatch.ts'
import { createCounting } from './counting.ts'
import { createLapRecord, stopwatchKey } from './lap-record.ts'
import { TimerPage } from './page.tsx'
import { classPage, readAddress, withoutMode } from './timer-address.ts'

const env = browserEnv()
const { mode, source, home } = readAddress(env.page.address())
const key = stopwatchKey(source)

const laps = createLapRecord({ env, stopwatch: PE_SW, source })
const counting = createCounting(
  {
    env,
    onZero: () => navigator.vibrate?.([100, 80, 100]),
    whileRunning: createKeepAwake(requestWakeLock),
  },
  mode,
)
// From now on, a reload goes on with this timer, and begins no other one.
effect(() => {
  // Only `mode` is taken out of the address, so the class and the way back are still there after a
  // reload.
  if (counting.mode.value !== 'stopwatch') env.page.rewriteAddress(withoutMode(env.page.address()))
})
// A full phone may lose the copy in the list, but never a lap: the keys stay while the run goes on.
const keys = volumeKeys(
  () => PE_SW.volumeReady(key) && (!laps.shown.value.unsaved || laps.shown.value.running),
)

function mountStopwatch(host: Element): void {
  PE_SW.mount(host, {
    label: '正计时',
    key,
    businessContext: source,
    simpleRing: true,
    context: '通用计时',
    confirmStop: false,
    otherTiming: 'return',
    beforeStart: laps.begin,
    onLap: laps.follow,
    onStop: laps.follow,
    onState() {
      // The condition given to the volume keys reads `laps.shown`, so the lap record follows the
      // stopwatch before the keys are synced.
      laps.follow()
      keys.sync()
    },
  })
  keys.sync()
}

function openTest(classSource: string): void {
  const address = classPage(classSource, env.page.address())
  // The navigation is told of the address before the page is left; without `PE_M_NAV` the test
  // opens all the same.
  PE_M_NAV?.forward(address)
  env.page.open(address)
}

const page = document.getElementById('page')
if (page) {
  render(
    <TimerPage
      home={home}
      counting={counting}
      laps={laps}
      mountStopwatch={mountStopwatch}
      placeLapButton={(host) => SW_MOUNT_FAB(host, true)}
      openTest={openTest}
    />,
    page,
  )
}
