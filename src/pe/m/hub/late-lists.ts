/*
 * Offers list members that can be called at once and answer without a promise, although their code
 * arrives later. Each member looks for the finished lists when it is called and throws a HubError
 * until they are there. Either the timer or a page calling bringLists supplies them.
 */
import type { Env } from '../../../kit/env/env.ts'
import { HubError } from './hub-error.ts'
import type { HubServices } from './hub-services.ts'
import { AFTER_OPENING_MS } from './later.ts'
import type { RecordLists } from './record-lists.ts'

type CreateLists = typeof import('./record-lists.ts').createRecordLists

/**
 * The type rejects a foreign name but not an omission: the cast at the end hides it, and that
 * member would be undefined.
 */
const NAMES: readonly (keyof RecordLists)[] = [
  'queueSummary',
  'receiptRecordSummary',
  'todoCompletionStatus',
  'findFinalConfigSubmission',
  'localTransferEntries',
  'crossComputerEntries',
  'crossComputerSentCount',
  'crossComputerSent',
  'pointsRecoveryEntries',
  'rollcallRecoveryEntries',
  'scoreRecoveryEntries',
]

/**
 * Members that answer at once, and that recording pages never ask. Their code comes after the opening; a page
 * that lists records brings it along by importing `lists-entry.ts`.
 */
export function lateLists(
  env: Env,
  hub: HubServices,
): { lists: RecordLists; bringLists(create: CreateLists): void } {
  let made: RecordLists | undefined
  const bringLists = (create: CreateLists) => {
    // The timer and a page may both get here; the first one wins, so the lists are created once.
    made ??= create(env, hub)
  }
  const answer = (name: keyof RecordLists) => {
    return (...asked: never[]) => {
      if (!made) throw new HubError('手机里的记录还在载入，请稍后再试')
      return (made[name] as (...asked: never[]) => unknown)(...asked)
    }
  }
  env.clock.after(AFTER_OPENING_MS, () => {
    import('./fetched-lists.ts').then(
      ({ createRecordLists }) => bringLists(createRecordLists),
      () => undefined,
    )
  })
  return {
    lists: Object.fromEntries(NAMES.map((name) => [name, answer(name)])) as unknown as RecordLists,
    bringLists,
  }
}
