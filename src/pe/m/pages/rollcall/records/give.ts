import { computed, effect, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import type { LessonCallWorld } from '../../../recording/lesson-call.ts'
import { onReturn } from '../../../recording/on-return.ts'
import type { PageLife } from '../../../recording/page-life.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import { lessonFor, noteAttendance } from '../lesson/record.ts'
import type { SentRollCall } from './message.ts'
import type { Work } from './work.ts'

/**
 * Hands a roll call to the outbox as `HandOver.give` does, and notes that the lesson has it, or the class where there
 * was none: every page of the class can then say so, wherever the app ends. `id` is that of its draft.
 */
export type GiveCall = (sent: SentRollCall, id: string) => Promise<SubmitResult>

/** Calls `look` after the first drawing, and whenever the class may have got another roll call, or shows another day. */
export type FollowCalls = (look: () => void) => void

interface Deps extends LessonCallWorld {
  env: Pick<Env, 'local' | 'clock' | 'page'>
  life: PageLife
  work: Pick<Work, 'now'>
  handOver: HandOver
}

export function createGive(deps: Deps): { give: GiveCall; followCalls: FollowCalls } {
  const { env, life, work, handOver } = deps
  const given = signal(0)
  const date = computed(() => work.now.value.date)
  return {
    async give(sent, id) {
      // What has left before was noted then, and the lesson may have another one since.
      const isNew = !handOver.has(sent)
      const lesson = lessonFor(life.config, id, sent)
      const note = () => isNew && attempt(() => noteAttendance(deps, lesson, sent))
      note()
      const reply = await handOver.give('rollcall', sent, { meta: sent.meta })
      note()
      given.value++
      return reply
    },
    followCalls(look) {
      effect(() => {
        given.value
        date.value
        env.clock.after(0, () => life.holds() && look())
      })
      onReturn(env.page, life, look)
    },
  }
}
