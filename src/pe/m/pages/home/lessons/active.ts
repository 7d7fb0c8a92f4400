import { type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf, parseJson } from '../../../../../kit/plain-data.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HubConfig } from '../../../hub/records.ts'
import {
  isLesson,
  isOfClass,
  type LessonContext,
  type LessonScope,
  readContext,
  resolveLesson,
  withLesson,
} from '../../../shell/lessons/resolution.ts'
import { effectiveLessons, timetableOf } from '../../../shell/schedule/days.ts'
import { currentOf } from '../../../shell/schedule/now.ts'
import { minutes } from '../../../shell/schedule/times.ts'
import { readClock } from './day-clock.ts'

const KEY = 'pe-m-current-lesson.v1'
/** When that lesson was entered, such as 08:05. */
const ENTERED_KEY = 'pe-m-current-lesson-entered.v1'

export interface ActiveLesson {
  lesson: ReadonlySignal<LessonContext | undefined>
  take(lesson: LessonContext | undefined): void
  /** Drops the lesson if it is over: its day has passed, or its class has begun another one since. */
  check(): void
}

interface Deps {
  env: Pick<Env, 'local' | 'page' | 'clock'>
  hub: Pick<MHub, 'ownedKey' | 'localDate'>
  config: HubConfig
  /** From `keptLesson`. */
  kept: LessonContext | undefined
  /** The class that the visit begins with. */
  scope: LessonScope
}

/** The lesson that was last entered on this phone, if that was today. Whether it still takes place is open. */
export function keptLesson({ env, hub }: Pick<Deps, 'env' | 'hub'>): LessonContext | undefined {
  const text = attempt(() => env.local.get(hub.ownedKey(KEY))) ?? ''
  const kept = readContext(fieldsOf(parseJson(text)))
  return kept?.date === hub.localDate() ? kept : undefined
}

/** The lesson that the teacher entered today: the one in the address, else the one kept on the phone. */
export function createActiveLesson({ env, hub, config, kept, scope }: Deps): ActiveLesson {
  // The page may have to let go of the lesson while it is covered, when nobody's keys are given out.
  const [key, enteredKey] = [hub.ownedKey(KEY), hub.ownedKey(ENTERED_KEY)]
  let entered = ''
  const lesson = signal(restore())
  if (isKept(lesson.peek())) entered = attempt(() => env.local.get(enteredKey)) ?? ''
  check()

  function restore(): LessonContext | undefined {
    const given = resolveLesson(config, env.page.address().search, { ...scope, date: hub.localDate() })
    if (given.ok) return given.context
    // A lesson that no longer holds is dropped, but says nothing of the one that was kept before it.
    if (!given.absent) return undefined
    if (kept && stillHolds(config, kept, scope)) return kept
    keep(undefined)
    return undefined
  }

  /** Another page may have entered the next lesson since. */
  function isKept(context: LessonContext | undefined): boolean {
    return attempt(() => env.local.get(key)) === JSON.stringify(context)
  }

  function keep(next: LessonContext | undefined): void {
    entered = next ? readClock({ env, hub }).clock : ''
    // What cannot be kept holds until the page is left.
    attempt(() => {
      if (next) {
        env.local.set(key, JSON.stringify(next))
        env.local.set(enteredKey, entered)
      } else {
        env.local.remove(key)
        env.local.remove(enteredKey)
      }
    })
  }

  /** Whoever comes back here wants the lesson that was entered last, and not the one that a link once named. */
  function forgetLink(): void {
    const address = env.page.address()
    if (!address.searchParams.has('lesson')) return
    address.searchParams.delete('lesson')
    env.page.rewriteAddress(address.href)
  }

  function take(next: LessonContext | undefined): void {
    lesson.value = next
    keep(next)
    forgetLink()
  }

  function check(): void {
    const now = readClock({ env, hub })
    const at = lesson.peek()
    if (!at || (at.date === now.date && !isFollowed(config, at, entered, now.clock))) return
    lesson.value = undefined
    forgetLink()
    if (isKept(at)) keep(undefined)
  }

  return { lesson, take, check }
}

/** Whether the lesson still takes place as it was entered, for this class. */
export function stillHolds(config: HubConfig, lesson: LessonContext, scope: LessonScope): boolean {
  return resolveLesson(config, withLesson('', lesson), scope).ok
}

/** Whether another lesson of the class is on that had not begun when this one was entered. */
function isFollowed(config: HubConfig, lesson: LessonContext, entered: string, clock: string): boolean {
  const lessons = effectiveLessons(timetableOf(config), lesson.date)
  const current = currentOf(
    lessons.filter((entry) => isOfClass(entry, lesson)),
    clock,
  )
  if (!current || isLesson(current, lesson)) return false
  return (minutes(current.startTime) ?? 0) > (minutes(entered) ?? -1)
}
