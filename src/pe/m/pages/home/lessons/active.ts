import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { HubConfig } from '../../../hub/records.ts'
import {
  type LessonContext,
  type LessonScope,
  resolveLesson,
  withLesson,
} from '../../../shell/lessons/resolution.ts'

const KEY = 'pe-m-current-lesson.v1'

export interface ActiveLesson {
  lesson: ReadonlySignal<LessonContext | undefined>
  take(lesson: LessonContext | undefined): void
}

interface Deps {
  env: Pick<Env, 'local' | 'page'>
  hub: Pick<MHub, 'ownedKey' | 'localDate'>
  config: HubConfig
  /** The class that the visit begins with. */
  scope: LessonScope
}

/** The lesson that the teacher entered today: the one in the address, else the one kept on the phone. */
export function createActiveLesson({ env, hub, config, scope }: Deps): ActiveLesson {
  const today = hub.localDate()
  const lesson = signal(restore())

  function restore(): LessonContext | undefined {
    const given = resolveLesson(config, env.page.address().search, { ...scope, date: today })
    if (given.ok) return given.context
    // A lesson that no longer holds is dropped, but says nothing of the one that was kept before it.
    if (!given.absent) return undefined
    const kept = read()
    if (!kept) return undefined
    const search = `?${new URLSearchParams({ lesson: kept })}`
    const again = resolveLesson(config, search, { ...scope, date: today })
    if (again.ok) return again.context
    keep(undefined)
    return undefined
  }

  function read(): string | null {
    try {
      return env.local.get(hub.ownedKey(KEY))
    } catch {
      return null
    }
  }

  function keep(next: LessonContext | undefined): void {
    try {
      const key = hub.ownedKey(KEY)
      if (next) env.local.set(key, JSON.stringify(next))
      else env.local.remove(key)
    } catch {
      // It holds until the page is left.
    }
  }

  return {
    lesson,
    take(next) {
      lesson.value = next
      keep(next)
    },
  }
}

/** Whether the lesson still takes place as it was entered, for this class. */
export function stillHolds(config: HubConfig, lesson: LessonContext, scope: LessonScope): boolean {
  return resolveLesson(config, withLesson('', lesson), scope).ok
}
