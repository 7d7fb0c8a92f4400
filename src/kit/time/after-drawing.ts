import type { Clock, Stop } from '../env/env.ts'

/** Runs the work once all that has changed until now is on the screen: for what the teacher can see a moment later. */
export function afterDrawing(clock: Pick<Clock, 'after' | 'frame'>, run: () => void): Stop {
  let stop = clock.frame(() => {
    stop = clock.after(0, run)
  })
  return () => stop()
}
