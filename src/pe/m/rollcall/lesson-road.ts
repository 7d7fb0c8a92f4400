/*
 * Takes the teacher from the roll call to another page of the same lesson. A tap first fetches the
 * config and resolves the lesson against it; the address is built, told to `forward` and opened
 * only when that succeeds. `leavingFor` both shows which page is being opened and locks out a
 * second tap meanwhile.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { PageWorld } from '../../../kit/env/env.ts'
import type { MHub } from '../hub/mhub-api.ts'
import { PageEnded, type PageLife } from '../recording/page-life.ts'
import { pageLink } from '../score-entry/page-link.ts'
import {
  type LessonContext,
  type LessonScope,
  resolveLesson,
  withLesson,
} from '../shell/lesson-resolution.ts'
import type { Say } from './say.ts'

/** The lesson's other pages. */
export type LessonPage = 'class' | 'class-tools' | 'points'

export interface LessonRoad {
  /** The page that is being opened. */
  leavingFor: ReadonlySignal<LessonPage | undefined>
  /** Goes on with the lesson on another page, if the computer still has it in its timetable. */
  goOn(to: LessonPage): Promise<void>
}

interface Deps {
  page: Pick<PageWorld, 'open' | 'address'>
  hub: Pick<MHub, 'getConfig' | 'navigationToken'>
  life: Pick<PageLife, 'wait' | 'holds'>
  lesson: LessonContext | undefined
  scope: () => LessonScope
  say: Say
  /** Told of the address before it is opened. */
  forward(address: string): void
}

export function createLessonRoad({ page, hub, life, lesson, scope, say, forward }: Deps): LessonRoad {
  const leavingFor = signal<LessonPage | undefined>(undefined)
  return {
    leavingFor,
    async goOn(to) {
      if (!lesson || leavingFor.peek() || !life.holds()) return
      leavingFor.value = to
      try {
        const config = await life.wait(hub.getConfig(true))
        const now = resolveLesson(config, page.address().search, scope())
        if (now.ok) {
          // The scope is read after the wait, so the link is built from its values at that moment.
          const { classId, className, peClassId } = scope()
          const place = { c: className, cid: classId, pcid: peClassId, t: hub.navigationToken() }
          const address = withLesson(pageLink(to, place), lesson)
          forward(address)
          page.open(address)
          return
        }
        say('warn', now.reason)
      } catch (error) {
        // A page that ended during the wait gets no message.
        if (!(error instanceof PageEnded)) say('warn', '无法核对最新课表，请连接电脑后重试')
      }
      // Reached only after a refusal or an error. Success returns earlier with `leavingFor` still
      // set, so further taps stay ignored while the new page opens.
      leavingFor.value = undefined
    },
  }
}
