import type { Clock, PageWorld } from '../../../kit/env/env.ts'
import { localDate } from '../../../kit/time/local-date.ts'
import { onReturn } from './on-return.ts'
import type { PageLife } from './page-life.ts'

interface Deps {
  clock: Pick<Clock, 'every' | 'now'>
  page: Pick<PageWorld, 'on' | 'visible'>
  life: Pick<PageLife, 'holds' | 'wait'>
}

const LOOK_MS = 10_000

/**
 * For a page that was left open over night: calls `turn` with the new day and the one before it when the page is shown
 * again, or by itself where it stayed in view: a start or key that had to turn it first would be lost. `turn` makes the
 * page today's as far as no work holds it.
 */
export function followDay({ clock, page, life }: Deps, turn: (today: string, before: string) => void): void {
  let day = localDate(clock)
  const look = () => {
    const [today, before] = [localDate(clock), day]
    if (today === before) return
    day = today
    turn(today, before)
  }
  onReturn(page, life, look)
  clock.every(LOOK_MS, () => {
    if (page.visible() && localDate(clock) !== day && life.holds()) look()
  })
}
