import type { Signal } from '@preact/signals'
import type { PageWorld } from '../../../../kit/env/env.ts'
import type { MHub } from '../../hub/mhub-api.ts'
import { watchClass } from '../../recording/class/watch.ts'
import type { Say } from '../../recording/messages.ts'
import { onReturn } from '../../recording/on-return.ts'
import type { PageLife } from '../../recording/page-life.ts'
import type { PageLesson } from './lesson/lesson.ts'
import type { Marking } from './marking/marking.ts'
import type { CalledClass } from './records/message.ts'
import type { Sending } from './records/sending.ts'
import { OTHER_COMPUTER } from './records/standing.ts'
import type { Work } from './records/work.ts'

interface Deps {
  page: Pick<PageWorld, 'listen' | 'reload' | 'on' | 'visible'>
  hub: Pick<MHub, 'accountGeneration' | 'submissionBinding' | 'localDate'>
  life: PageLife
  place: CalledClass
  lesson: PageLesson
  work: Work
  marking: Marking
  sending: Sending
  /** Is told why the list on the screen no longer holds. */
  stale: Signal<string>
  /** Is told that the lesson was on an earlier day. */
  over: Signal<boolean>
  say: Say
  hush(): void
}

const OTHER_ROSTER = '电脑名单已更新；当前点名和草稿已保留，请刷新名单核对后再提交新点名'

/** Follows the lesson's day, and what the computer tells of class and lesson, while the roll call is open. */
export function watchRollCall(deps: Deps): void {
  const { page, hub, life, place, lesson, work, marking, sending, stale, over, say } = deps
  onReturn(page, life, () => {
    work.readNoted()
    const { context } = lesson
    if (!context || context.date === hub.localDate() || over.peek()) return
    over.value = true
    if (!work.now.peek().submission) deps.hush()
  })
  watchClass({ page, hub, life }, place, {
    read(config) {
      // Today's timetable has nothing to say to a roll call of an earlier day that is still on its way.
      if (over.peek()) return false
      const now = lesson.check(config)
      if (!lesson.context || now.ok) return true
      say('warn', `${now.reason}；当前点名草稿已保留，请回今日课重新选择`)
      return false
    },
    untouched() {
      const { date, marks } = work.now.peek()
      const underWay = marking.panel.peek() || marking.typed.peek() || sending.busy.peek()
      const found = work.notice.peek() || work.legacy.peek()
      return !underWay && !found && marks.size === 0 && date === hub.localDate()
    },
    stale(why) {
      stale.value = why === 'computer' ? OTHER_COMPUTER : OTHER_ROSTER
    },
  })
}
