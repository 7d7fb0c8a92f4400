/*
 * Keeps each record as JSON text under its own key and answers the hub's questions from parsed
 * copies of those texts, joined with the older single list. Lists are worked out again only when
 * the account, a text or a receipt changes. A record comes in through `enqueue`, which settles
 * what is already known of its number, gives it a place and reads it back; it leaves through
 * `settle`, which swaps it for its receipt. Both work under the queue write lock and call the
 * guard again after waiting, before they write.
 */
import { attempt } from '../../../../../kit/attempt.ts'
import type { Env } from '../../../../../kit/env/env.ts'
import { isMap } from '../../../../../kit/plain-data.ts'
import { rememberWhile } from '../../../../../kit/remember-last.ts'
import { randomText } from '../../../../../kit/text/random-text.ts'
import { WEB_SCOPE } from '../../account/owner-scope.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import { sameComputer, validIdentity } from '../../link/proof/computer-identity.ts'
import type { PairOperation, QueueItem } from '../../records.ts'
import { BOX_TYPE, isTeachersOwn } from '../../sync/stored-boxes.ts'
import { RECEIPT_STATES } from '../receipts/rules.ts'
import { RECORD_NUMBER } from '../receipts/store.ts'
import { createPostingNotes } from '../sending/posting-notes.ts'
import type { OutboxStore } from '../services.ts'
import { createLegacyQueue } from './legacy-queue.ts'
import type { LockGuard } from './queue-locks.ts'
import { nextQueueOrder } from './queue-order.ts'
import { createStoredTexts } from './stored-texts.ts'

/**
 * `lockedStorage` cuts exactly this length off a key to get the record's number, so both must use
 * the same prefix.
 */
export const ITEM_PREFIX = 'pe-m-queue-item:'

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'pairs'
  | 'connection'
  | 'digests'
  | 'locks'
  | 'receipts'
  | 'transfers'
  | 'room'
  | 'bus'
>

const DIFFERS = '原批次队列内容或原电脑不一致，原件仍保留'
const REFUSED = '原批次电脑入账失败，请在原电脑核对，原件仍保留'
const TAKEN_BACK = '有记录刚在手机上删除，本次没有发送'

/** Every record of this phone until the computer has it in its books, each under a key of its own. */
export function createOutboxStore(
  env: Pick<Env, 'local' | 'page' | 'clock' | 'random'>,
  hub: Deps,
): OutboxStore {
  const legacy = createLegacyQueue(env)
  const items = new Map<string, QueueItem>()
  // Parsed copies follow the texts: null or unreadable text drops the copy, while unreadable text
  // still counts as stored for `isStored`.
  const texts = createStoredTexts(env, ITEM_PREFIX, (qid, text) => {
    const item = text === null ? undefined : readItem(qid, text)
    if (item) items.set(qid, item)
    else items.delete(qid)
  })

  const mine = ({ ownerScope }: QueueItem, scope: string) =>
    ownerScope === scope || (scope === WEB_SCOPE && ownerScope === undefined)

  // Lists are asked for at every event, and change rarely.
  const account = () => (hub.scope.restrictedRole() ? '' : hub.scope.stored())
  // The legacy text itself is part of the key, because that list has no version counter to tell of
  // a change.
  const read = rememberWhile(
    () => [account(), texts.version(), legacy.text()],
    () => {
      const scope = account()
      if (!scope) return []
      const old = legacy.read().filter(({ data }) => isMap(data))
      const seen = new Set(old.map(({ qid }) => qid))
      // Numbers from `newId` begin with the time in base 36, so sorting them as text puts older
      // ones first. A number in both places counts once, as the legacy record: legacy q-1, q-2 and
      // single q-2, q-3 give q-1, q-2, q-3.
      const single = [...texts.ids()].sort().flatMap((key) => {
        const item = items.get(key)
        return item && !seen.has(item.qid) ? [item] : []
      })
      return [...old, ...single].filter((item) => mine(item, scope))
    },
  )
  const byQid = rememberWhile(
    () => [read()],
    () => new Map(read().map((item) => [item.qid, item])),
  )
  // Receipts count here too: one can end a record's waiting while the record's text stays the
  // same.
  const waiting = rememberWhile(
    () => [read(), hub.receipts.version()],
    () => read().filter((item) => hub.transfers.pending(item)),
  )

  const sourceCurrent = async (item: QueueItem, operation: PairOperation) => {
    await hub.epochs.confirm(operation)
    if (!RECORD_NUMBER.test(String(item.qid)) || item.destination !== hub.connection.destination())
      return false
    if (!mine(item, hub.scope.stored())) return false
    const computer = hub.pairs.computer()
    if (hub.surroundings.insideApp()) {
      const identity = computer?.computerIdentity
      if (!validIdentity(identity) || !sameComputer(identity, item.computerIdentity)) return false
    }
    // The legacy list is asked only while no computer is paired; otherwise a record must stand
    // under its own key.
    const storedNow = () => texts.readNow(item.qid) ?? (computer ? null : legacy.textOf(item.qid))
    const before = storedNow()
    if (before === null || !sameText(before, item)) return false
    if (item.requestDigest && (await store.digestOf(item)) !== item.requestDigest) return false
    await hub.epochs.confirm(operation)
    // Computing the digest and confirming the operation both pause, and the record may be changed
    // or deleted meanwhile. Only the same text before and after counts.
    return storedNow() === before
  }

  /** Decides what becomes of a record that is handed over again under its own number. */
  const findEarlier = async (item: QueueItem, operation: PairOperation | undefined) => {
    // Ends in one of four ways: it throws and nothing is overwritten, reports the record as
    // already received, returns the stored record, or returns undefined, upon which `enqueue`
    // stores the item as new.
    const { qid, type, destination, requestDigest } = item
    const storedText = texts.readNow(qid)
    const stored = storedText === null ? undefined : readItem(qid, storedText)
    const receipt = hub.receipts.get(qid)
    if (receipt && hub.surroundings.insideApp() && !hub.receipts.sourceCurrent(receipt, destination)) {
      throw new HubError('原批次回执缺少当前原电脑设备绑定，原件仍保留')
    }
    const unreadable = storedText !== null && !stored
    if (unreadable || (!receipt && hub.receipts.isStored(qid))) {
      throw new HubError('原批次本机原件无法核对，停止覆盖')
    }
    if (
      receipt &&
      (receipt.destination !== destination ||
        receipt.type !== type ||
        receipt.requestDigest !== requestDigest)
    ) {
      throw new HubError('原批次回执与当前内容或原电脑不一致，原件仍保留')
    }
    if (stored) {
      const digest = await store.digestOf(stored)
      if (operation) await hub.epochs.confirm(operation)
      // The digest is computed afresh from the stored content and must match both the one handed
      // in and the one stored. Content giving A with a stored digest B is refused even if the
      // caller also says A.
      if (digest !== requestDigest || digest !== stored.requestDigest) {
        throw new HubError(DIFFERS)
      }
    }
    if (receipt?.state === 'failed' && !receipt.awaitingLocalAck) throw new HubError(REFUSED)
    if (receipt && !receipt.awaitingLocalAck) {
      return { alreadyReceived: true, qid, state: receipt.state } as const
    }
    // Also reached with a receipt that still awaits the local acknowledgement: such a receipt does
    // not settle the matter, not even a failed one.
    return stored
  }

  const isStored = (qid: string) => texts.readNow(qid) !== null
  const isHere = (qid: string) => isStored(qid) || legacy.textOf(qid) !== null
  const posting = createPostingNotes(env, hub, (qid) => isHere(qid) && hub.receipts.peek(qid) === null)
  /** Where there was no room to note it, this page still knows what the computer took: so the phone can empty. */
  const taken = new Set<string>()

  const store: OutboxStore = {
    beginPost(qids) {
      // One missing record stops the whole group before any of it is noted as leaving.
      if (!qids.every(isHere)) throw new HubError(TAKEN_BACK)
      posting.begin(qids)
    },
    endPost(qids) {
      for (const qid of qids) taken.add(qid)
    },
    posted: posting.state,
    // The time must stay in front: `read` relies on it for its order.
    newId: () => `q-${env.clock.now().toString(36)}-${randomText(env, 8)}`,
    read,
    stored: (qid) => {
      // The returned text is not needed. The call comes first so that the callback above can bring
      // `items` up to date before it is asked.
      texts.get(qid)
      return items.get(qid)
    },
    find: (qid) => byQid().get(qid),
    isStored,
    waiting,
    waitingCount: () => waiting().filter(isTeachersOwn).length,
    boxes() {
      const qids = [...texts.ids()]
      return qids.filter((qid) => items.get(qid)?.type === BOX_TYPE)
    },
    sourceCurrent,
    legacy,

    // The order of the fields is part of the digest, so changing it would make stored digests stop
    // matching. `queueOrder` and `requestDigest` are left out: the same record keeps its digest
    // whatever place it gets.
    digestOf: ({ qid, type, data, at, ownerScope, destination, computerIdentity }) =>
      hub.digests.text(
        JSON.stringify([qid, type, data, at, ownerScope, destination, computerIdentity ?? null]),
      ),

    // Strict, so without a lock it fails and stores nothing; `settle` is not strict and may run
    // without one.
    enqueue: (item, reuse, operation) =>
      hub.locks.write(async (guard) => {
        if (operation) await hub.epochs.confirm(operation)
        const earlier = reuse ? await findEarlier(item, operation) : null
        if (earlier) return earlier
        guard()
        // Replaces any place the item brought along. With a counter at 4 and a highest place of 7
        // in the list, it gets 8. The counter is saved before the record, so a failed write leaves
        // a gap and no place is given twice.
        const ordered = { ...item, queueOrder: nextQueueOrder(env, hub, item, read()) }
        const text = JSON.stringify(ordered)
        const write = () => texts.set(item.qid, text)
        // A box is handed out again: nothing is given up for it.
        if (isTeachersOwn(item)) hub.room.write(write)
        else write()
        if (texts.readNow(item.qid) !== text) throw new HubError('本机存储不可用，请先清理浏览器空间后重试')
        store.announce('queue', store.waitingCount())
        return ordered
      }, true),

    settle: (confirmed, operation) =>
      hub.locks.write(async (guard) => {
        const gone: QueueItem[] = []
        try {
          for (const { item, receipt } of confirmed) {
            // A record that changed or belongs elsewhere by now is passed over and stays; the
            // others still go.
            if (!(await sourceCurrent(item, operation))) continue
            guard()
            if (swapForReceipt(item, () => hub.receipts.write(receipt))) gone.push(item)
          }
        } finally {
          // Sent even when a later record throws: if the third of three fails, the first two have
          // already left and listeners must hear of them.
          hub.bus.send('settled', { items: gone })
          store.announce('queue', store.waitingCount())
        }
      }),

    change: (qid, item, guard) => {
      guard()
      if (item) hub.room.writeWithReserve(() => texts.set(qid, JSON.stringify(item)))
      else {
        // Both places are cleared, since a copy left in the legacy list would show up in the lists
        // again.
        texts.remove(qid)
        legacy.remove([qid])
      }
    },

    giveUp: texts.remove,

    // A receipt that doesn't fit the record says no at once, and one that is complete decides by
    // its state. Without a receipt, what this page saw taken is enough. Everything else depends on
    // the points rule at the end.
    acknowledged(item, row, destination) {
      const receipt = hub.receipts.get(item.qid)
      if (receipt) {
        const fits =
          hub.receipts.sourceCurrent(receipt, destination) &&
          receipt.type === item.type &&
          receipt.requestDigest === item.requestDigest
        if (!fits) return false
        if (!receipt.awaitingLocalAck) return RECEIPT_STATES.includes(receipt.state)
      }
      if (!receipt && taken.has(item.qid)) return true
      // Points batches of earlier versions prove themselves by a serial number of their own.
      const sid = item.data['sid']
      // A `sid` of 7 needs a committed row with the businessId `points:7`. A `sid` equal to the
      // record's own number proves nothing here.
      return (
        hub.surroundings.insideApp() &&
        item.type === 'points' &&
        Boolean(item.requestDigest) &&
        Boolean(sid) &&
        sid !== item.qid &&
        row.state === 'committed' &&
        row.businessId === `points:${sid}`
      )
    },

    announce(kind, n) {
      try {
        env.page.emit('pe-m-hub', {
          kind,
          n,
          // Counted for whoever reads it: few do, and the connection changes while a page opens.
          get queue() {
            return attempt(store.waitingCount) ?? 0
          },
        })
      } catch {
        // Listeners repaint at the next event.
      }
    },
  }

  /** One step without a pause: on a full phone the record makes room for its own receipt, or comes back (false). */
  const swapForReceipt = (item: QueueItem, write: LockGuard) => {
    // The receipt is written before the record is removed, so an interruption between the two
    // leaves both and not neither. Only when that write fails does the record go first, and its
    // text is kept in memory to be put back if the second try fails too.
    try {
      write()
    } catch {
      const text = texts.readNow(item.qid)
      texts.remove(item.qid)
      try {
        write()
      } catch {
        // A longer record behind it may free enough for both.
        if (text !== null) texts.set(item.qid, text)
        return false
      }
    }
    texts.remove(item.qid)
    legacy.remove([item.qid])
    return true
  }

  return store
}

/** Nothing for a spoilt entry: it stays in the storage, and holds up no other. */
function readItem(qid: string, text: string): QueueItem | undefined {
  try {
    const item = JSON.parse(text) as QueueItem | null
    if (!item || !isMap(item.data)) return undefined
    // A record without a number of its own takes the one from its key, so that lookups by number
    // find it.
    return item.qid ? item : { ...item, qid }
  } catch {
    return undefined
  }
}

function sameText(text: string, item: QueueItem): boolean {
  const own = JSON.stringify(item)
  // The second comparison parses and writes the text again, so spacing doesn't matter; a different
  // order of fields still counts as a difference.
  return text === own || JSON.stringify(JSON.parse(text)) === own
}
