/*
 * Connects the sync scheduler to the hub: it tells which computer is paired, fetches that
 * computer's box and submits a box to be applied there. A submission counts as done only when a
 * receipt says it was committed and read back; otherwise submitApply answers false. The relay
 * remembers the number given to each delivery, so a later offer of the same box finds its earlier
 * submission.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { isMap } from '../../../../kit/plain-data.ts'
import type { HubServices } from '../hub-services.ts'
import type { BusinessReceipt } from '../records.ts'
import { BOX_TYPE } from './stored-boxes.ts'
import { type BoxSubmission, type Delivery, PE_M_SYNC_RELAY as relay } from './sync-relay.ts'
import {
  type ComputerBox,
  type ConnectedView,
  PE_M_SYNC_SCHEDULER,
  type SyncScheduler,
  type SyncView,
} from './sync-scheduler.ts'

type Deps = Pick<
  HubServices,
  'scope' | 'account' | 'pairs' | 'connection' | 'transport' | 'outbox' | 'receipts' | 'submission' | 'bus'
>

/** Lets the sync scheduler reach the paired computer over the hub's own roads. */
export function createCourier(env: Pick<Env, 'clock' | 'local'>, hub: Deps): SyncScheduler {
  // Read afresh on each call, because pairing and account can change between two steps. Without a
  // token or a device id there is no connection.
  const view = (): SyncView => {
    const computer = hub.pairs.computer()
    const deviceId = computer?.computerIdentity?.deviceId
    if (!computer?.token || typeof deviceId !== 'string' || !deviceId) return { connected: false }
    return { connected: true, deviceId, ownerScope: hub.scope.stored() }
  }
  const stillThere = ({ deviceId, ownerScope }: ConnectedView) => {
    const now = view()
    return now.connected && now.deviceId === deviceId && now.ownerScope === ownerScope
  }

  /** A box travels under one number, so that it is sent once however often it is offered. */
  const numberFor = (delivery: Delivery, earlier: BoxSubmission | undefined, destination: string) => {
    // A number holds for one destination; a new destination gets a new one. It is noted before the
    // submission starts, so an attempt that breaks off is repeated under the same number.
    if (earlier?.destination === destination) return earlier
    const at = new Date(env.clock.now()).toISOString()
    const submission = { qid: hub.outbox.newId(), at, destination }
    relay.noteSubmission(env.local, delivery, submission)
    return submission
  }

  return PE_M_SYNC_SCHEDULER.create({
    storage: env.local,
    relay,
    api: view,
    now: env.clock.now,
    relays: {
      async fetchBox() {
        const headers = hub.transport.authHeaders()
        // A failed request becomes undefined and is treated like a reply without a box.
        const reply = await hub.transport.fetchJSON('/__pe/hub/sync-box', { headers }).catch(() => undefined)
        return readSyncBox(reply)
      },

      async submitApply(view, { deviceId, digest, box, entity }) {
        // The view may have been taken earlier. If the computer or the teacher has changed since,
        // the box must not go out.
        if (!stillThere(view)) return false
        const delivery = { source: deviceId, digest, receiver: view.deviceId }
        const destination = hub.connection.destination()
        const earlier = relay.submissionOf(env.local, delivery)
        const receipt = earlier && hub.receipts.get(earlier.qid)
        // An earlier booking settles the matter even if the destination has changed since.
        if (isBooked(receipt)) return true
        const known = earlier?.destination === destination && (receipt || hub.outbox.isStored(earlier.qid))
        // Already on its way to this destination: report it as not done and do not submit it
        // again.
        if (known) return false

        const { qid, at } = numberFor(delivery, earlier, destination)
        const data = { op: 'apply', deviceId, box, entity: entity || 'student' }
        const binding = hub.submission.binding()
        await hub.submission.submit(BOX_TYPE, data, null, { qid, at, binding })
        return isBooked(hub.receipts.get(qid))
      },
    },
  })
}

const isBooked = (receipt: BusinessReceipt | null | undefined) =>
  receipt?.state === 'committed' && receipt.readback === true

/** The computer's reply: the box in its envelope, or the bare box; nothing when it has none. */
export function readSyncBox(reply: unknown): ComputerBox | undefined {
  if (!isMap(reply) || reply['ok'] === false) return undefined
  // A bare box is recognised by its non-empty `alg`; then the whole reply is the box.
  const { box, alg, entity, at } = reply as Record<string, unknown>
  const found = isMap(box) ? box : typeof alg === 'string' && alg ? reply : undefined
  // A missing or unreadable time gives NaN, which is left out below just like 0.
  const time = Number(at)
  return (
    found && {
      box: found,
      ...(typeof entity === 'string' && entity && { entity }),
      ...(time && { at: time }),
    }
  )
}
