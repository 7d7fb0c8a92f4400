import type { Clock, PageWorld } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import type { PageLife } from '../../recording/page-life.ts'

interface Deps {
  clock: Pick<Clock, 'every'>
  page: Pick<PageWorld, 'on' | 'visible'>
  hub: Pick<MHub, 'localDate'>
  life: Pick<PageLife, 'wait'>
  /** Makes the page today's, as far as no work holds it. */
  turn(): void
}

const LOOK_MS = 10_000

/**
 * Phones keep a page open over night. It turns to the new day when it is shown again, or by itself where it stayed in
 * view: a start or key that had to turn it first would be lost.
 */
export function followDay({ clock, page, hub, life, turn }: Deps): void {
  let day = hub.localDate()
  const turnPage = () => {
    const today = hub.localDate()
    if (today === day) return
    day = today
    turn()
  }
  const look = () => {
    if (!page.visible() || hub.localDate() === day) return
    life.wait(Promise.resolve()).then(turnPage, () => undefined)
  }
  page.on('visibilitychange', look)
  clock.every(LOOK_MS, look)
}
