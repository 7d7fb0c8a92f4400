import { type ReadonlySignal, signal } from '@preact/signals'
import { attempt } from '../../../../../kit/attempt.ts'
import type { SubmitResult } from '../../../hub/records.ts'
import type { LessonCallWorld } from '../../../recording/lesson-call.ts'
import type { HandOver } from '../../../recording/sending/hand-over.ts'
import type { LessonContext } from '../../../shell/lessons/resolution.ts'
import { noteAttendance } from '../lesson/record.ts'
import type { SentRollCall } from './message.ts'

/**
 * Hands a roll call to the outbox as `HandOver.give` does, and notes that the lesson has it, or the class where there
 * was none: every page of the class can then say so, wherever the app ends.
 */
export type GiveCall = (sent: SentRollCall, lesson: LessonContext | undefined) => Promise<SubmitResult>

/** `given` changes each time, for whoever shows what the class has. */
export function createGive(world: LessonCallWorld & { handOver: HandOver }): {
  give: GiveCall
  given: ReadonlySignal<number>
} {
  const given = signal(0)
  return {
    given,
    async give(sent, lesson) {
      const note = () => attempt(() => noteAttendance(world, lesson, sent))
      note()
      const reply = await world.handOver.give('rollcall', sent, { meta: sent.meta })
      note()
      given.value++
      return reply
    },
  }
}
