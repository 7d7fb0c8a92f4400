/*
 * Decides where an old roster, record or draft goes in the account's own area, and prepares the
 * copy. The claim looks up the kind in `places`, reads `taken` to see whether an interrupted claim
 * got that far, then calls `prepare` and `write`. Afterwards it compares the stored text under
 * `key` with `text`, so both must be exactly what the write leaves behind.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { LOCAL_ROSTER_KEY, readLocalRoster } from '../../config/local-roster.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import { ITEM_PREFIX } from '../../outbox/storage/outbox-store.ts'
import type { LockGuard } from '../../outbox/storage/queue-locks.ts'
import type { Payload, QueueItem } from '../../records.ts'
import type { LegacyItem, Original } from './originals.ts'
import { isCopied, isSoundRoster, repeatsStudent } from './roster.ts'
import { draftReason, recordReason } from './work.ts'

type World = Pick<Env, 'local' | 'clock'>
type Deps = Pick<HubServices, 'scope' | 'room' | 'outbox'>

/** Where an original goes in the account's own area. */
interface Place {
  /** An interrupted claim has already brought it there. */
  taken: boolean
  /** Throws when the original does not fit there. */
  prepare(): Copy
}

interface Copy {
  key: string
  text: string
  write(guard: LockGuard): void
}

type PlaceOf = (env: World, hub: Deps, original: Original, scope: string) => Place

/** By the kind of the original. */
export const places: Readonly<Record<LegacyItem['kind'], PlaceOf>> = {
  roster(env, hub, { value }) {
    const current = readLocalRoster(env, hub)
    return {
      taken: isCopied(value, current),
      prepare() {
        // The write replaces the whole roster, so the current rows have to be part of the new text
        // or they would be lost.
        const rows = isSoundRoster(value) ? [...current, ...value] : undefined
        if (!rows || repeatsStudent(rows)) throw new HubError('名单格式或身份冲突，请人工核对')
        return plainCopy(env, hub, hub.scope.ownedKey(LOCAL_ROSTER_KEY), JSON.stringify(rows))
      },
    }
  },

  queue(env, hub, { id, value }, ownerScope) {
    // The copy gets a new `qid`, so the id of the original, kept in `legacySource`, is the only
    // sign that it has been copied.
    const taken = hub.outbox.read().some(({ legacySource }) => legacySource === id)
    return {
      taken,
      prepare() {
        // Judged again with the roster of this moment, which may have changed since the preview.
        // The cast below relies on this check.
        if (recordReason(value, readLocalRoster(env, hub))) {
          throw new HubError('请先认领一致的本机名单，或核对登记内容')
        }
        // Reached when the record is there but no claim was noted for it; a second copy would
        // count the same lesson twice.
        if (taken) throw new HubError('这条登记已在本账号本机区')
        const { type, data, at } = value as { type: string; data: Payload; at?: unknown }
        const item: QueueItem = {
          qid: hub.outbox.newId(),
          type,
          data,
          at: typeof at === 'string' && at ? at : new Date(env.clock.now()).toISOString(),
          destination: 'local',
          ownerScope,
          legacySource: id,
        }
        const write = (guard: LockGuard) => hub.outbox.change(item.qid, item, guard)
        return { key: ITEM_PREFIX + item.qid, text: JSON.stringify(item), write }
      },
    }
  },

  draft(env, hub, { key, text, value }, scope) {
    const formScope = JSON.stringify([scope, 'local'])
    // A function as replacement keeps a `$` in the scope from being read as a pattern. Only the
    // first `:local:` changes: `rollcall:local:rollcall` becomes
    // `rollcall:[scope,"local"]:rollcall`.
    const target = key.replace(':local:', () => `:${formScope}:`)
    const there = env.local.get(target)
    return {
      taken: there === text,
      prepare() {
        if (draftReason(key, value, readLocalRoster(env, hub))) {
          throw new HubError('请先认领一致的本机名单，或核对草稿内容')
        }
        // Even an identical draft is refused here; it only passes as `taken` when an earlier claim
        // was noted.
        if (there !== null) throw new HubError('当前账号已有同一草稿，不能覆盖')
        return plainCopy(env, hub, target, text)
      },
    }
  },
}

function plainCopy(env: World, hub: Deps, key: string, text: string): Copy {
  return { key, text, write: () => hub.room.write(() => env.local.set(key, text)) }
}
