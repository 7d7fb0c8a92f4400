import type { Clock, PageWorld } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { onReturn } from '../../recording/on-return.ts'
import type { PageLife } from '../../recording/page-life.ts'

interface Deps {
  clock: Pick<Clock, 'every'>
  page: Pick<PageWorld, 'on' | 'visible'>
  hub: Pick<MHub, 'localDate'>
  life: Pick<PageLife, 'holds' | 'wait'>
  /** Makes the page today's, as far as no work holds it. */
  turn(): void
}

const LOOK_MS = 10_000

/**
 * Turns a page that was left open to the new day when it is shown again, or by itself where it stayed in view: a start
 * or key that had to turn it first would be lost.
 */
export function followDay({ clock, page, hub, life, turn }: Deps): void {
  let day = hub.localDate()
  const turnPage = () => {
    const today = hub.localDate()
    if (today === day) return
    day = today
    turn()
  }
  onReturn(page, life, turnPage)
  clock.every(LOOK_MS, () => {
    if (page.visible() && hub.localDate() !== day && life.holds()) turnPage()
  })
}
