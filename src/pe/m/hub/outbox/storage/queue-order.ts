import type { Env } from '../../../../../kit/env/env.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { QueueItem } from '../../records.ts'

const KEY = 'pe-m-queue-order.v1'

export function isOrder(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 1
}

/** Takes the account's next place in the send order; only under the queue write lock. */
export function nextQueueOrder(
  env: Pick<Env, 'local'>,
  hub: Pick<HubServices, 'scope' | 'room'>,
  { ownerScope }: QueueItem,
  queue: readonly QueueItem[],
): number {
  if (ownerScope !== hub.scope.stored()) throw new HubError('教师账号或学校已切换，本次未入队')
  const key = `${KEY}:${ownerScope}`
  const counter = Number(env.local.get(key))
  // A spoilt counter is made anew: a place only has to lie behind the records that are still here.
  let last = isOrder(counter) ? counter : 0
  for (const { queueOrder } of queue) {
    if (queueOrder === undefined) continue
    if (!isOrder(queueOrder)) throw new HubError('本机原件顺序无法核验，原件已保留')
    last = Math.max(last, queueOrder)
  }
  const next = last + 1
  if (!Number.isSafeInteger(next)) throw new HubError('本机队列顺序已超出安全范围，本次未入队')
  hub.room.write(() => env.local.set(key, String(next)))
  if (env.local.get(key) !== String(next)) throw new HubError('本机队列顺序未能保存，本次未入队')
  return next
}
