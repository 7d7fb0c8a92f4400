import type { Env } from '../../../../../kit/env/env.ts'
import type { HubServices } from '../../hub-services.ts'
import { ITEM_PREFIX } from './outbox-store.ts'

/** Runs the work under the outbox's write lock, with a storage from which it may take a record out. */
export type WithOutboxStorage = <T>(
  work: (storage: Pick<Storage, 'getItem' | 'removeItem'>) => T,
) => Promise<T>

/** For a core that knows the outbox by its keys alone: what it removes leaves the hub's lists and queue bar too. */
export function lockedStorage(
  env: Pick<Env, 'local'>,
  hub: Pick<HubServices, 'locks' | 'outbox'>,
): WithOutboxStorage {
  return (work) =>
    hub.locks.write(
      (guard) =>
        work({
          getItem: (key) => env.local.get(key),
          removeItem(key) {
            hub.outbox.change(key.slice(ITEM_PREFIX.length), undefined, guard)
            hub.outbox.announce('queue', hub.outbox.waitingCount())
          },
        }),
      true,
    )
}
