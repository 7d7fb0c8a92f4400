import { type ReadonlySignal, signal } from '@preact/signals'
import type { PageWorld } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HubConfig } from '../../../hub/records.ts'
import { checkLesson } from '../../../recording/lesson-check.ts'
import { PageEnded, type PageLife } from '../../../recording/page-life.ts'
import { pageLink } from '../../../score-entry/page-link.ts'
import { type LessonContext, type LessonResolution, withLesson } from '../../../shell/lessons/resolution.ts'
import type { CalledClass } from '../records/message.ts'

/** The lesson's other pages. */
export type LessonPage = 'class' | 'class-tools' | 'points'

/** The lesson that the page was opened for, if any. */
export interface PageLesson {
  /** Fixed for the page's life; missing also where the lesson did not hold when the page opened. */
  readonly context: LessonContext | undefined
  /** The page was opened for a lesson that does not take place as it did. */
  readonly lost: boolean
  readonly shown: ReadonlySignal<LessonResolution>
  /** Looks whether the lesson still takes place: by this configuration, or by what the phone has. */
  check(config?: HubConfig): LessonResolution
  /** The page that is being opened. */
  readonly leavingFor: ReadonlySignal<LessonPage | undefined>
  /** Goes on with the lesson on another page, if the computer still has it in its timetable. */
  goOn(to: LessonPage): Promise<void>
}

interface Deps {
  page: Pick<PageWorld, 'open' | 'address' | 'on'>
  hub: Pick<MHub, 'getConfig' | 'cachedConfig' | 'navigationToken' | 'localDate' | 'sheet'>
  life: Pick<PageLife, 'wait' | 'holds'>
  opened: LessonResolution
  place: CalledClass
  /** Told of the address before it is opened. */
  forward(address: string): void
}

export function createPageLesson({ page, hub, life, opened, place, forward }: Deps): PageLesson {
  const context = opened.ok ? opened.context : undefined
  const shown = signal(opened)
  const leavingFor = signal<LessonPage | undefined>(undefined)
  // The way back may bring the page as it was left, in the middle of leaving.
  page.on('pageshow', () => {
    leavingFor.value = undefined
  })

  /** The page's own line goes on saying where the roll call is. */
  const refuse = (reason: string) => void hub.sheet(reason, [{ k: 'known', label: '知道了' }])
  const resolve = (config: HubConfig | null): LessonResolution =>
    checkLesson(config, page.address().search, { ...place, date: hub.localDate() })

  return {
    context,
    lost: !opened.ok && !opened.absent,
    shown,
    leavingFor,
    check(config) {
      if (context) shown.value = resolve(config ?? hub.cachedConfig())
      return shown.peek()
    },
    async goOn(to) {
      if (!context || leavingFor.peek() || !life.holds()) return
      leavingFor.value = to
      try {
        const now = resolve(await life.wait(hub.getConfig(true)))
        if (now.ok) {
          const { className: c, classId: cid, peClassId: pcid } = place
          const address = withLesson(pageLink(to, { c, cid, pcid, t: hub.navigationToken() }), context)
          forward(address)
          page.open(address)
          return
        }
        refuse(now.reason)
      } catch (error) {
        if (!(error instanceof PageEnded)) refuse('无法核对最新课表，请连接电脑后重试')
      }
      leavingFor.value = undefined
    },
  }
}
