import type { TeacherWatchers, WatchTeacherContext } from '../../hub/account/teacher-context.ts'
import type { MHub } from '../../hub/mhub-api.ts'

/** The teacher whom the page is open for. */
export interface Teacher {
  /** From now on the page belongs to whoever is confirmed at this moment. */
  follow(watchers: TeacherWatchers): void
  /** The page is hidden until the teacher is confirmed again: nothing can be read, and nothing judged. */
  checking(): boolean
  /** Waits for that, and tells whether it is still the same teacher. */
  same(): Promise<boolean>
  /**
   * Runs the work, and once more if a return check broke it off: a permission question, a photo picker or a
   * glance at another app ends nothing.
   */
  unbroken<T>(work: () => Promise<T>): Promise<T>
}

export function createTeacher(hub: Pick<MHub, 'accountReturnPending'>, watch: WatchTeacherContext): Teacher {
  let current = watch({})
  return {
    follow(watchers) {
      current.stop()
      current = watch(watchers)
    },
    checking: () => current.state() === 'checking',
    same: () => current.same(),
    async unbroken(work) {
      try {
        return await work()
      } catch (error) {
        if (!hub.accountReturnPending() || !(await current.same())) throw error
        return work()
      }
    },
  }
}
