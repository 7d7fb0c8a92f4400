import { useEffect, useState } from 'preact/hooks'
import type { Stop } from '../../../../../kit/env/env.ts'
import type { ItemTest } from '../item-test.ts'

/** Long enough for the next student to be on the screen, and for the outbox to have taken the record. */
const AFTER_MS = 120

/**
 * Draws the component again shortly after the item's results have changed, not in the same step: for what grows
 * with the class and is only looked at. The component reads its signals untracked.
 */
export function useRedrawAfter({ desk, lines }: ItemTest): void {
  const { clock } = desk.env
  const [, redraw] = useState(() => lines.peek())
  useEffect(() => {
    let waiting: Stop | undefined
    const unfollow = lines.subscribe(() => {
      waiting ??= clock.after(AFTER_MS, () => {
        waiting = undefined
        redraw(lines.peek())
      })
    })
    return () => {
      unfollow()
      waiting?.()
    }
  }, [clock, lines])
}
