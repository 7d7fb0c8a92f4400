import type { ReadonlySignal } from '@preact/signals'
import { useEffect, useRef } from 'preact/hooks'
import { published } from '../../../../kit/publish.ts'

interface MotionScenes {
  mount(
    element: Element,
    options: { kind: 'timer' },
  ): {
    setTime(ms: number): void
    setRunning(running: boolean): void
    dispose(): void
  }
}

interface MotionDialProps {
  elapsedMs: ReadonlySignal<number>
  running: boolean
}

/** The 3-D dial behind the clock, on pages that have loaded the scenes. Without them nothing is missing. */
export function MotionDial({ elapsedMs, running }: MotionDialProps) {
  const place = useRef<HTMLDivElement>(null)
  useEffect(() => {
    try {
      const scene =
        place.current && published<MotionScenes>('PE_MOTION')?.mount(place.current, { kind: 'timer' })
      if (!scene) return
      scene.setRunning(running)
      const stop = elapsedMs.subscribe((ms) => scene.setTime(ms))
      return () => {
        stop()
        scene.dispose()
      }
    } catch {
      return
    }
  }, [elapsedMs, running])
  return (
    <div
      ref={place}
      class="m-sw-motion"
      aria-hidden="true"
      style={{ position: 'absolute', inset: 0, opacity: 0.3, pointerEvents: 'none' }}
    />
  )
}
