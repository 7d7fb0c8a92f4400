import { useComputed } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import { ownTiming } from '../../timing/stopwatch/record.ts'
import { openTiming, PE_SW, unmountStopwatch } from '../../timing/stopwatch/stopwatch.ts'
import { beganHere } from '../../timing/stopwatch/way-back.ts'

/**
 * The stopwatch where the page has none any more, while the timing that began at this very address is open. All other
 * pages send the teacher back here, and it can only be dropped. `note` stands above it.
 */
export function TimingLeftHere({ note }: { note?: ComponentChildren }) {
  const isLeft = useComputed(() => {
    const open = ownTiming(openTiming.value)
    return open !== undefined && beganHere(open.origin, new URL(location.href))
  }).value
  if (!isLeft) return null
  return (
    <>
      {note}
      <LeftTiming />
    </>
  )
}

function LeftTiming() {
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = host.current
    if (!element) return undefined
    PE_SW.mount(element, { otherTiming: 'lost' })
    return () => unmountStopwatch(element)
  }, [])
  return <div ref={host} />
}
