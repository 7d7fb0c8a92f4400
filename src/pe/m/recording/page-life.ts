import { type ReadonlySignal, signal } from '@preact/signals'
import type { WatchTeacherContext } from '../hub/account/teacher-context.ts'
import type { MHub } from '../hub/mhub-api.ts'
import type { HubConfig, SubmissionBinding } from '../hub/records.ts'

/** A recording page from its opening on: it works for one teacher and one computer, and ends with them. */
export interface PageLife {
  /** What the page is drawn from. */
  readonly config: HubConfig
  /** Whose drafts and records this page makes, and for which computer. */
  readonly binding: SubmissionBinding
  /** Empty while the page may record; else what the teacher reads. It never opens again. */
  readonly ended: ReadonlySignal<string>
  /** Ask it before everything that a tap changes. False also while the page is covered. */
  holds(): boolean
  /**
   * Waits for the work, and while the teacher is away with another app. Gives its result, or throws its
   * failure, only to the page that asked for it: for another teacher or computer it throws `PageEnded`.
   */
  wait<T>(work: Promise<T>): Promise<T>
}

/** Another teacher or computer is there: show nothing of the work and touch no draft. */
export class PageEnded extends Error {
  constructor(message: string) {
    super(message)
    this.name = 'PageEnded'
  }
}

export const PAIR_CHANGED = '电脑配对已变化，草稿与原件已保留；请重新打开本页核对'

export interface LifeDeps {
  hub: Pick<
    MHub,
    | 'accountReturnPending'
    | 'verifyNativeAccount'
    | 'pairOperationSnapshot'
    | 'pairOperationCurrent'
    | 'getConfigFast'
    | 'submissionBinding'
  >
  watchTeacher: WatchTeacherContext
  /** Another teacher is there, or none: whatever is on the screen is not theirs. */
  gone?: (() => void) | undefined
  /** For a page that must work with no computer at all: its configuration is not asked for, and is empty. */
  withoutComputer?: boolean | undefined
}

/**
 * The beginning of every recording page, in the one order that is safe: the teacher, the pairing, then the
 * configuration, which has to belong to both. Fails with what the hub's error card shows.
 */
export async function openPage({ hub, watchTeacher, gone, withoutComputer }: LifeDeps): Promise<PageLife> {
  await confirmTeacher({ hub, watchTeacher })
  const operation = hub.pairOperationSnapshot()
  const ended = signal('')
  const end = () => {
    ended.value ||= PAIR_CHANGED
  }
  const teacher = watchTeacher({
    gone() {
      end()
      gone?.()
    },
  })

  const holds = () => {
    if (ended.peek() || teacher.state() === 'checking') return false
    if (teacher.state() === 'same' && hub.pairOperationCurrent(operation)) return true
    end()
    return false
  }
  const stillHere = async () => {
    await teacher.same()
    if (!holds()) throw new PageEnded(ended.peek() || PAIR_CHANGED)
  }
  const wait = async <T>(work: Promise<T>): Promise<T> => {
    try {
      const result = await work
      await stillHere()
      return result
    } catch (error) {
      if (!(error instanceof PageEnded)) await stillHere()
      throw error
    }
  }

  const config: HubConfig = withoutComputer ? { ok: true } : await wait(hub.getConfigFast())
  return { config, binding: hub.submissionBinding(), ended, holds, wait }
}

/** A glance at another app breaks the question off; it is asked again when the teacher is back. */
async function confirmTeacher({ hub, watchTeacher }: LifeDeps): Promise<void> {
  try {
    await hub.verifyNativeAccount()
  } catch (error) {
    if (!hub.accountReturnPending()) throw error
    const teacher = watchTeacher({})
    await teacher.same()
    teacher.stop()
    await hub.verifyNativeAccount()
  }
}
