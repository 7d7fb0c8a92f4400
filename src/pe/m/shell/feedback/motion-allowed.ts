import { mayMove } from '../../../../kit/env/reduced-motion.ts'

/** The teacher, the system and the phone's speed have nothing against movement. */
export function motionAllowed(): boolean {
  return mayMove() && !document.hidden && !document.documentElement.classList.contains('pe-lowperf')
}
