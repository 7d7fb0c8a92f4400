import type { Env } from '../../../../../kit/env/env.ts'
import { errorText } from '../../../../../kit/text/error-text.ts'
import { pauses } from '../../../../../kit/time/in-steps.ts'
import { errorFlags } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { PairOperation, QueueItem } from '../../records.ts'
import { isForgotten } from '../receipts/forgotten.ts'
import type { Flush } from '../services.ts'
import { orderForSending, type SendOrder } from './send-order.ts'

const MOST_RECORDS = 100
/** Photos make large records: a post beyond this would hold up the others. */
const MOST_CHARACTERS = 1_000_000
/** After so many records in a row that were refused alone, the rest waits for the next time. */
const MOST_REFUSALS = 3

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'locks'
  | 'outbox'
  | 'receipts'
  | 'transfers'
  | 'submission'
  | 'pill'
  | 'changes'
  | 'bus'
>

/** Sends what waits, a batch at a time; whatever fails stays in the outbox for the next time. */
export function createFlush(env: Pick<Env, 'clock' | 'local'>, hub: Deps): Flush {
  let running: Promise<number> | undefined

  const orderNow = (among: (item: QueueItem) => boolean = () => true): SendOrder => {
    const destination = hub.connection.destination()
    if (destination === 'local') return { send: [] }
    const items = hub.outbox.read().filter((item) => item.destination === destination && among(item))
    return orderForSending(items, {
      scope: hub.scope.stored(),
      destination,
      receiptOf: hub.receipts.peek,
      pending: hub.transfers.pending,
      cancelled: (qid) => hub.changes.cancelledClassscore(qid) !== null,
      forgotten: (qid) => isForgotten(env, qid),
    })
  }

  const select = (operation: PairOperation) =>
    hub.locks.write(async (guard) => {
      await hub.epochs.confirm(operation)
      numberOldRecords(hub, guard)
      const { send, notice } = orderNow()
      if (notice) hub.pill.show(notice, 'bad')
      return send
    })

  /** Records that were refused when they came alone: the others go first. */
  const refusedAlone = new Set<string>()

  /** Halves a refused batch until the culprit stands alone, and the others go through. */
  const post = async (batch: readonly QueueItem[], operation: PairOperation): Promise<number> => {
    const parts = batch.length > 0 ? [batch] : []
    let sent = 0
    let refusals = 0
    // Where nothing at all goes through, it is not the records.
    while (parts.length > 0 && refusals < MOST_REFUSALS) {
      const part = parts.shift() ?? []
      try {
        await hub.submission.post(part.map(({ qid, type, data }) => ({ qid, type, data })))
        sent += await noteTaken(part, operation)
        refusals = 0
      } catch (error) {
        if (sent > 0 && errorFlags(error).unreachable) return sent
        if (!isRefusal(error)) throw error
        const half = Math.ceil(part.length / 2)
        if (part.length > 1) parts.unshift(part.slice(0, half), part.slice(half))
        else {
          for (const { qid } of part) refusedAlone.add(qid)
          refusals += 1
        }
      }
    }
    return sent
  }

  const noteTaken = async (items: readonly QueueItem[], operation: PairOperation) => {
    const pause = pauses(env.clock)
    let taken = 0
    for (const item of items) {
      await pause()
      if (!(await hub.outbox.sourceCurrent(item, operation))) continue
      const { qid, type, destination } = item
      hub.receipts.save({ qid, type, state: 'hub_received' }, operation.scope, destination)
      taken += 1
    }
    return taken
  }

  /** Something waits for this computer, or has not even got its number yet. */
  const isDue = () => {
    const destination = hub.connection.destination()
    const isForHere = (item: QueueItem) => destination !== 'local' && item.destination === destination
    return hub.outbox.waiting().some((item) => !item.qid || isForHere(item))
  }

  const flushBatch = async (): Promise<number> => {
    const operation = hub.epochs.snapshot()
    if (!isDue()) return 0
    await hub.config.confirmOwner(operation)
    const items = await withoutUnsupported(hub, (await select(operation)) ?? [], operation)
    await hub.epochs.confirm(operation)
    const willing = items.filter(({ qid }) => !refusedAlone.has(qid))
    const batch = await firstBatch(hub, willing.length > 0 ? willing : items, operation)
    const sent = await post(batch, operation)
    if (sent > 0) hub.outbox.announce('sent', sent)
    return sent
  }

  let leave = () => {}
  hub.bus.on('scopeChanged', () => leave())

  /**
   * No page waits for its teacher in the sending lock: she is at work on another one, which needs it. What she
   * interrupts goes on without the lock when she is back; a record that comes twice is booked once.
   */
  const flushInTurn = async (): Promise<number> => {
    await hub.account.settled()
    const away = new Promise<void>((resolve) => {
      leave = resolve
    })
    let batch: Promise<number> | undefined
    await hub.locks.flush(() => {
      batch = flushBatch()
      return Promise.race([batch, away])
    })
    return (await batch) ?? 0
  }

  return {
    async mayGoNow(item) {
      const sameType = (one: QueueItem) => one.type === item.type && one.destination === item.destination
      const overtakes = hub.outbox.waiting().some((one) => sameType(one) && one.qid !== item.qid)
      return !overtakes && orderNow(sameType).send.some(({ qid }) => qid === item.qid)
    },

    async flushQueue() {
      if (hub.epochs.connecting || hub.scope.restrictedRole()) return 0
      if (hub.surroundings.insideApp()) {
        try {
          if (!hub.epochs.verified || !hub.witnesses.ready()) await hub.account.verifyNativeAccount()
        } catch (error) {
          hub.pill.show(errorText(error), 'bad')
          return 0
        }
        if (['auth', 'computer-account', 'offline'].includes(hub.connection.now().mode)) return 0
      }
      running ??= flushInTurn()
        .catch((error: unknown) => {
          if (errorFlags(error).upgradeRequired) hub.pill.show(errorText(error), 'bad')
          return 0
        })
        .finally(() => {
          running = undefined
        })
      return running
    },
  }
}

/** Records of earlier versions get their numbers once, under the lock, so that two pages never number them twice. */
function numberOldRecords(hub: Pick<Deps, 'outbox' | 'scope'>, guard: () => void): void {
  const { legacy, newId } = hub.outbox
  const scope = hub.scope.stored()
  const items = legacy.read()
  const numbered = items.map((item) =>
    item.qid || (item.ownerScope ?? 'web-local') !== scope ? item : { ...item, qid: newId() },
  )
  if (numbered.every((item, at) => item === items[at])) return
  guard()
  legacy.write(numbered)
}

async function withoutUnsupported(
  hub: Pick<Deps, 'submission' | 'pill'>,
  items: QueueItem[],
  { scope }: PairOperation,
): Promise<QueueItem[]> {
  try {
    await hub.submission.requireEntranceSnapshotSupport(items, scope)
    return items
  } catch (error) {
    if (!errorFlags(error).entranceSnapshotUnsupported) throw error
    hub.pill.show(errorText(error), 'bad')
    return items.filter(({ type, data }) => type !== 'entrance' || !('standard_snapshot_key' in data))
  }
}

/** As many as one post takes, each proven unchanged right before it leaves. */
async function firstBatch(
  hub: Pick<Deps, 'outbox'>,
  items: readonly QueueItem[],
  operation: PairOperation,
): Promise<QueueItem[]> {
  const batch: QueueItem[] = []
  let characters = 0
  for (const item of items) {
    characters += JSON.stringify(item.data).length
    if (batch.length === MOST_RECORDS || (batch.length > 0 && characters > MOST_CHARACTERS)) break
    if (await hub.outbox.sourceCurrent(item, operation)) batch.push(item)
  }
  return batch
}

/** Somebody was there and did not take this batch: smaller ones may fare better. */
function isRefusal(error: unknown): boolean {
  const flags = errorFlags(error)
  const otherTrouble =
    flags.unreachable ||
    flags.auth ||
    flags.computerAccountRequired ||
    flags.pairChanged ||
    flags.storageBindingUnavailable
  return !otherTrouble && (flags.refused || flags.status !== undefined || flags.code !== undefined)
}
