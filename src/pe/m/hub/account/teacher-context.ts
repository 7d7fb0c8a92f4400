import type { Stop } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'

/** Tells a page or module what became of the teacher it was opened for. */
export interface TeacherWatch {
  /** Waits while a return check runs, then tells whether the same teacher and school are still there. */
  same(): Promise<boolean>
  /** `checking` while the page is masked: wait, do not judge. */
  state(): 'same' | 'checking' | 'gone'
  stop: Stop
}

export interface TeacherWatchers {
  /** The same teacher is back: go on, and refresh what may have changed meanwhile. */
  returned?(): void
  /** Another teacher or school, or none: show nothing of the first, and stop. */
  gone?(): void
}

export type WatchTeacherContext = (watchers: TeacherWatchers) => TeacherWatch

type Deps = Pick<HubServices, 'scope' | 'epochs' | 'account' | 'bus'>

/**
 * One watch for every page and module that keeps a teacher's work on the screen. A glance at another app
 * hides the page and brings the same teacher back: whoever waited goes on as if nothing had happened.
 */
export function createTeacherContext(hub: Deps): WatchTeacherContext {
  return (watchers) => {
    /** Empty on a page that does not know its teacher yet: the first one is theirs. */
    let openedFor = hub.scope.stored()
    let gone = false
    const stops = [
      hub.bus.on('sameTeacher', () => {
        if (!gone) watchers.returned?.()
      }),
      hub.bus.on('scopeChanged', ({ reason }) => {
        if (gone || reason === 'masked') return
        openedFor ||= hub.scope.stored()
        if (hub.scope.stored() === openedFor) return
        gone = true
        watchers.gone?.()
      }),
    ]
    return {
      same: async () => {
        await hub.account.settled()
        return !gone
      },
      state: () => (gone ? 'gone' : hub.epochs.verified ? 'same' : 'checking'),
      stop: () => {
        for (const stop of stops) stop()
      },
    }
  }
}
