import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import { watchClass } from '../../../recording/class/watch.ts'
import { followDay } from '../../../recording/day.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { ANOTHER_DAY, type LessonContext, resolveLesson } from '../../../shell/lessons/resolution.ts'
import { forgottenIn } from '../entry/forgotten.ts'
import type { TestBook } from './book.ts'
import { type Pupil, withTimeAsLap } from './class-test.ts'
import type { TestDays } from './days.ts'
import { hasTimes, isEmpty } from './draft.ts'
import { isCustom } from './items.ts'

/** Decides whether anything may be added to the tests of this page. */
export interface Guard {
  /** Why not; empty while it may. It never changes back: the page has to be opened again. */
  readonly blocked: ReadonlySignal<string>
  /** Ask it before everything that a tap changes. */
  mayRecord(): boolean
  /** Ask it before what was measured or typed goes to its student: that can still be done once the lesson is over. */
  maySettle(): boolean
  isRosterStale(): boolean
}

interface Deps {
  env: Pick<Env, 'clock' | 'page'>
  hub: MHub
  life: PageLife
  place: { className: string; classId: string; peClassId: string }
  lesson: LessonContext | undefined
  pupils: readonly Pupil[]
  book: TestBook
  days: Pick<TestDays, 'date'>
  /** Why nothing is added to the lesson's tests any more; empty while it is. */
  closed: Signal<string>
  /** Something beside the test is under way, or waits for the teacher. */
  isBusy(): boolean
  stopwatchOpen(): boolean
}

const STALE = {
  computer: '教师账号或电脑连接已变化，请刷新后重新核对名单',
  roster: '电脑名单已更新；当前输入和草稿已保留，请刷新名单核对后再提交新成绩',
}

export function guardTests(deps: Deps): Guard {
  const { env, hub, life, place, lesson, pupils, book, days, closed, isBusy, stopwatchOpen } = deps
  const { page } = env
  const first = book.item.peek()
  /** Then the page may open anew by itself. */
  const untouched = () => {
    const [test, item] = [book.test.peek(), book.item.peek()]
    const asOpened = item.name === first.name && !isCustom(item) && test.date === days.date()
    return asOpened && isEmpty(test) && !test.current && !isBusy() && !stopwatchOpen()
  }
  const stale = signal('')
  const stop = (why: string) => {
    stale.value ||= why
  }
  const resolves = (config: PageLife['config']) =>
    resolveLesson(config, page.address().search, { ...place, date: hub.localDate() }).ok

  watchClass({ page, hub, life }, place, {
    read(config) {
      // After midnight the lesson is over, not changed.
      mayRecord()
      const holds = !lesson || closed.peek() !== '' || resolves(config)
      if (!holds) stop('本节课已调整，原草稿保留。请回今日课重新选择。')
      return holds
    },
    untouched,
    stale: (why) => stop(STALE[why]),
  })
  const maySettle = () => stale.peek() === '' && life.holds()
  /** What was measured or typed still finds its student. The lesson's stopwatch must not go on with those of today. */
  const endLesson = () => {
    const test = book.test.peek()
    const isForgotten = forgottenIn(test, book.item.peek().preset, pupils).length > 0
    const isLeft = isForgotten || hasTimes(test) || stopwatchOpen()
    if (isLeft && book.change(withTimeAsLap(test))) closed.value = ANOTHER_DAY
    else stop('本节课已跨日，原草稿保留。请回今日课重新选择。')
  }
  const mayRecord = () => {
    if (closed.peek() || !maySettle()) return false
    if (!lesson || lesson.date === hub.localDate()) return true
    endLesson()
    return false
  }
  if (lesson) followDay({ ...env, life }, mayRecord)
  page.on('visibilitychange', () => {
    if (page.visible()) mayRecord()
  })
  return {
    blocked: computed(() => life.ended.value || stale.value),
    mayRecord,
    maySettle,
    isRosterStale: () => stale.peek() === STALE.roster,
  }
}
