import { computed, type ReadonlySignal, signal } from '@preact/signals'
import type { MHub } from '../../../hub/mhub-api.ts'
import {
  type CallOfDay,
  callsOfDay,
  type LessonCallWorld,
  standingCall,
} from '../../../recording/lesson-call.ts'
import { lessonSlot } from '../../../shell/lessons/resolution.ts'
import { inOrder } from '../../../shell/schedule/days.ts'
import type { FollowCalls } from '../records/give.ts'
import type { CalledClass } from '../records/message.ts'
import type { Work } from '../records/work.ts'

interface Deps extends LessonCallWorld {
  hub: LessonCallWorld['hub'] & Pick<MHub, 'localDate'>
  place: CalledClass
  work: Pick<Work, 'now'>
  /** The page was opened for a lesson. */
  inLesson: boolean
  followCalls: FollowCalls
  news: ReadonlySignal<number>
}

/**
 * Says that the class has been called on that day, where the page cannot show it: the lesson's page has only its own
 * roll call, the class's has none of a lesson or line-up. Empty where another one is as it should be.
 */
export function followCalled(deps: Deps): ReadonlySignal<string> {
  const { hub, place, work, inLesson, followCalls, news } = deps
  const calls = signal<readonly CallOfDay[]>([])
  const isElsewhere = ({ lesson, mode }: CallOfDay) =>
    inLesson ? !lesson.id : Boolean(lesson.id) || mode === 'queue'
  followCalls(() => {
    calls.value = callsOfDay(deps, place, work.now.peek().date).filter(isElsewhere)
  })
  return computed(() => {
    news.value
    const standing = calls.value.filter((call) => standingCall(deps, call))
    const last = inOrder(standing.map(({ lesson }) => lesson)).at(-1)
    if (!last) return ''
    const day = work.now.peek().date === hub.localDate() ? '今天' : '那天'
    return `${day}${last.id ? lessonSlot(last) : ''}已点过名；再提交会多记一条`
  })
}
