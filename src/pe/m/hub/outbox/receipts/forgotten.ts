import type { Env } from '../../../../../kit/env/env.ts'
import { createLegacyQueue } from '../storage/legacy-queue.ts'
import { ITEM_PREFIX } from '../storage/outbox-store.ts'
import { RECEIPT_PREFIX } from './store.ts'

/**
 * Nothing is left of this record, not even a receipt: a full phone gives up only those of booked ones. So the
 * computer has it in its books, if the outbox ever had it and nobody can delete such records on the phone.
 */
export function isForgotten({ local }: Pick<Env, 'local'>, qid: string): boolean {
  const isStored = [ITEM_PREFIX, RECEIPT_PREFIX].some((prefix) => local.get(prefix + qid) !== null)
  return !isStored && createLegacyQueue({ local }).textOf(qid) === null
}
