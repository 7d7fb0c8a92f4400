import { useRef } from 'preact/hooks'
import { useLaterShow } from '../../runtime/page/life.ts'
import { useTraining } from '../../use-training.ts'
import { attendanceDefaults } from './queue/submission.ts'

/**
 * Runs `turn` when the page is shown again in another half-day than it last turned to, but never in the middle of what
 * `isHeld` tells of. Gives the way to turn at once.
 */
export function useLaterHalfDay(turn: () => void, isHeld: () => boolean): () => void {
  const { clock } = useTraining().env
  const now = () => Object.values(attendanceDefaults(clock.now())).join()
  const seen = useRef(now())
  function turnNow(): void {
    seen.current = now()
    turn()
  }
  useLaterShow(() => {
    if (seen.current !== now() && !isHeld()) turnNow()
  })
  return turnNow
}
