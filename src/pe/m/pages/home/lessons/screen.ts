import { signal } from '@preact/signals'
import type { Stop } from '../../../../../kit/env/env.ts'
import type { HomeContext } from '../context.ts'
import type { LessonDesk, LessonScreen } from './desk.tsx'

const CALM_MS = 1000

export interface LessonsLater extends LessonScreen {
  ask(act: (desk: LessonDesk) => unknown): void
  /** Tells of lessons as they begin. */
  follow(): Stop
}

/** All that can be done with lessons comes when the page has caught its breath; whoever is faster waits for it. */
export function createLessonScreen(home: HomeContext): LessonsLater {
  const screen: LessonScreen = { layer: signal(null), asking: signal(undefined) }
  let desk: LessonDesk | undefined
  const load = async () => {
    const { createLessonDesk } = await import('./desk.tsx')
    desk ??= createLessonDesk(home, screen)
    return desk
  }
  return {
    ...screen,
    ask: (act) => void load().then(act),
    follow() {
      let ended = false
      const start = (loaded: LessonDesk) => {
        if (!ended) stop = loaded.follow()
      }
      let stop = home.env.clock.after(CALM_MS, () => void load().then(start, () => undefined))
      return () => {
        ended = true
        stop()
      }
    },
  }
}
