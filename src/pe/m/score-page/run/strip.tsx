import type { RefObject } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { LapDock } from '../../timing/lap-button/dock.tsx'
import { ownTiming } from '../../timing/stopwatch/record.ts'
import { openTiming, SW_MOUNT_FAB } from '../../timing/stopwatch/stopwatch.ts'
import { putStopwatchBack } from './scrolling.ts'

/**
 * Under the header while the stopwatch runs: the lap button has its place here, and the page scrolls beneath it. The
 * page is told how much room to leave.
 */
export function RunStrip({ stopwatch }: { stopwatch: RefObject<HTMLElement | null> }) {
  const strip = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const { classList, style } = document.documentElement
    const measure = () => style.setProperty('--run-strip', `${strip.current?.offsetHeight ?? 0}px`)
    if (stopwatch.current) SW_MOUNT_FAB(stopwatch.current, true)
    measure()
    classList.add('run-strip-on')
    // The teacher may give the button another size, or another place.
    const sizes = new ResizeObserver(() => {
      const top = stopwatch.current?.getBoundingClientRect().top
      measure()
      if (stopwatch.current && top !== undefined) putStopwatchBack(stopwatch.current, top)
    })
    if (strip.current) sizes.observe(strip.current)
    return () => {
      sizes.disconnect()
      classList.remove('run-strip-on')
    }
  }, [stopwatch])
  return (
    <div class="run-strip" ref={strip}>
      <LapDock laps={ownTiming(openTiming.value)?.laps.length ?? 0} />
    </div>
  )
}
