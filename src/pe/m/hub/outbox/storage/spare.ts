import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import { DRAFT_PREFIX } from '../../draft-prefix.ts'
import type { HubServices } from '../../hub-services.ts'
import { dropStoredBoxes } from '../../sync/stored-boxes.ts'

/** How many transferred records, or markers of them, a full phone gives up at a time. */
const DROP_AT_ONCE = 100

type Deps = Pick<HubServices, 'outbox' | 'receipts' | 'transfers'>

/** Deletes a part of what nobody needs any more, the least needed first; false when there is nothing left. */
export function giveUpSpare(env: Pick<Env, 'local'>, hub: Deps): boolean {
  return (
    giveUpBoxes(env, hub) || hub.receipts.dropOldest() || giveUpTransferred(env, hub) || giveUpMarkers(hub)
  )
}

/** What the phone carries between the computers, stored or on its way: they hand it out again. */
function giveUpBoxes(env: Pick<Env, 'local'>, hub: Deps): boolean {
  const onTheirWay = hub.outbox.boxes()
  for (const qid of onTheirWay) hub.outbox.giveUp(qid)
  return dropStoredBoxes(env.local) || onTheirWay.length > 0
}

/**
 * Records made without a computer that one has since taken into its books. Each goes before what tells that it is
 * booked: a page that ends in between must not offer it again.
 */
function giveUpTransferred(env: Pick<Env, 'local'>, hub: Deps): boolean {
  const booked = hub.receipts
    .live()
    .filter((one) => one.localTransfer === true && one.destination === 'local')
  // Drafts take long to read.
  if (booked.length === 0) return false
  const held = heldInDrafts(env)
  let gone = 0
  for (const { qid } of booked.reverse()) {
    if (gone === DROP_AT_ONCE) break
    if (held.has(qid) || !isStillAsBooked(hub, qid)) continue
    hub.outbox.giveUp(qid)
    hub.transfers.forget(qid)
    hub.receipts.withdraw(qid)
    gone += 1
  }
  return gone > 0
}

/**
 * Where records went that were made without a computer, the oldest first: the computer's word is enough to know that
 * they are booked. Of a record that was deleted nobody asks at all.
 */
function giveUpMarkers({ outbox, transfers }: Deps): boolean {
  const old = new Map(outbox.legacy.read().map((item) => [item.qid, item]))
  const spare = transfers
    .marked()
    .filter((qid) => {
      const item = outbox.stored(qid) ?? old.get(qid)
      return item ? item.destination === 'local' : !outbox.isStored(qid)
    })
    .sort()
    .slice(0, DROP_AT_ONCE)
  for (const qid of spare) transfers.forget(qid)
  return spare.length > 0
}

/** True also where the record has gone already, and the page ended over the rest. */
function isStillAsBooked({ outbox, receipts, transfers }: Deps, qid: string): boolean {
  if (receipts.get(qid)?.state !== 'committed' || outbox.legacy.textOf(qid) !== null) return false
  const item = outbox.isStored(qid) ? outbox.stored(qid) : null
  return item === null || (item !== undefined && transfers.confirmed(item))
}

/** Numbers of the records that a page would hand over anew if the phone knew nothing of them. */
function heldInDrafts({ local }: Pick<Env, 'local'>): ReadonlySet<string> {
  const held = new Set<string>()
  const look = (_: string, value: unknown) => {
    const { qid, binding, queued, given } = fieldsOf(value)
    if (typeof qid === 'string' && binding && !queued && !given) held.add(qid)
    return value
  }
  for (const key of local.keys().filter((one) => one.startsWith(DRAFT_PREFIX))) {
    try {
      JSON.parse(local.get(key) ?? 'null', look)
    } catch {
      // No page can read it either.
    }
  }
  return held
}
