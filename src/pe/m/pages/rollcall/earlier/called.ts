import { computed, effect, type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import {
  type CallOfDay,
  callsOfDay,
  type LessonCallWorld,
  standingCall,
} from '../../../recording/lesson-call.ts'
import { onReturn } from '../../../recording/on-return.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import { lessonSlot } from '../../../shell/lessons/resolution.ts'
import { inOrder } from '../../../shell/schedule/days.ts'
import type { CalledClass } from '../records/message.ts'
import type { Work } from '../records/work.ts'

interface Deps extends LessonCallWorld {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  hub: LessonCallWorld['hub'] & Pick<MHub, 'localDate'>
  life: PageLife
  place: CalledClass
  work: Pick<Work, 'now'>
  /** The page was opened for a lesson. */
  inLesson: boolean
  news: ReadonlySignal<number>
  /** Changes when a roll call has been handed over. */
  given: ReadonlySignal<number>
}

/**
 * Says that the class has been called on that day, where the page cannot show it: the lesson's page has only its own
 * roll call, the class's has none of a lesson. Empty where another one is as it should be.
 */
export function followCalled(deps: Deps): ReadonlySignal<string> {
  const { env, hub, life, place, work, inLesson, news, given } = deps
  const calls = signal<readonly CallOfDay[]>([])
  const date = computed(() => work.now.value.date)
  const look = () => {
    const isElsewhere = ({ lesson }: CallOfDay) => Boolean(lesson.id) !== inLesson
    calls.value = callsOfDay(deps, place, date.peek()).filter(isElsewhere)
  }
  // After the first drawing, and whenever there may be another one.
  effect(() => {
    date.value
    given.value
    env.clock.after(0, () => life.holds() && look())
  })
  onReturn(env.page, life, look)
  return computed(() => {
    news.value
    const standing = calls.value.filter((call) => standingCall(deps, call))
    const last = inOrder(standing.map(({ lesson }) => lesson)).at(-1)
    if (!last) return ''
    const day = date.value === hub.localDate() ? '今天' : '那天'
    return `${day}${inLesson ? '' : lessonSlot(last)}已点过名；再提交会多记一条`
  })
}
