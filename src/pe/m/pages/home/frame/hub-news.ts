import { useEffect, useState } from 'preact/hooks'
import { watchTeacherContext } from '../../../hub/hub-entry.ts'
import type { HomeContext } from '../context.ts'

/** Draws the component anew when the hub has news of records or of the computer, and when the teacher is back. */
export function useHubNews({ env }: Pick<HomeContext, 'env'>): void {
  const [, draw] = useState(0)
  useEffect(() => {
    let waiting = false
    // One change often comes as several events.
    const tell = () => {
      if (waiting) return
      waiting = true
      env.clock.frame(() => {
        waiting = false
        draw((count) => count + 1)
      })
    }
    const stops = [
      env.page.listen('pe-m-hub', tell),
      watchTeacherContext({ returned: tell, gone: tell }).stop,
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }, [env])
}
