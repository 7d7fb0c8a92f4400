import type { ReadonlySignal } from '@preact/signals'
import { useEffect, useRef, useState } from 'preact/hooks'
import { published } from '../../../../kit/publish.ts'
import type { Motion } from '../motion/motion.ts'
import type { MotionHandle } from '../motion/mount.ts'
import './motion-dial.css'

interface MotionDialProps {
  elapsedMs: ReadonlySignal<number>
  running: boolean
}

/**
 * The 3-D dial behind the clock, or a flat ring while there is none. The scenes are looked up by name, so that
 * only a page that imports them carries them.
 */
export function MotionDial({ elapsedMs, running }: MotionDialProps) {
  const place = useRef<HTMLDivElement>(null)
  const [scene, setScene] = useState<MotionHandle>()
  useEffect(() => {
    const mounted = published<Motion>('PE_MOTION')?.mount(place.current, { kind: 'timer' })
    setScene(mounted)
    return () => mounted?.dispose()
  }, [])
  useEffect(() => {
    scene?.setRunning(running)
    return elapsedMs.subscribe((ms) => scene?.setTime(ms))
  }, [scene, elapsedMs, running])
  return <div ref={place} class="m-sw-motion" aria-hidden="true" />
}
