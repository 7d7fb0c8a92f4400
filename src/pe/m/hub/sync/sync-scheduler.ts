/*
 * Moves boxes in rounds: the paired computer's box is fetched into the relay store, then boxes of
 * other computers are offered to it and marked once it has booked them. Each step asks `api` anew
 * for the pairing, while transport and storage come in as dependencies. `tick` turns failures into
 * results and log lines, but `pullOwn` and `pushPending` called directly can still reject when the
 * store throws.
 */
import type { KeyStore } from '../../../../kit/env/env.ts'
import { publish } from '../../../../kit/publish.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import type { Payload } from '../records.ts'
import type { PendingBox, SyncRelay } from './sync-relay.ts'

const BOXES_A_TICK = 3

/** The computer that the phone is paired with, and for whom. */
export type SyncView = { connected: false } | ConnectedView
export type ConnectedView = { connected: true; deviceId: string; ownerScope: string }

export interface ComputerBox {
  box: Payload
  entity?: string
  at?: number
}

interface SchedulerDeps {
  storage: Pick<KeyStore, 'get' | 'set'>
  relay: SyncRelay
  api(): SyncView
  relays: {
    /** The computer's own box, or nothing. */
    fetchBox?(view: ConnectedView): Promise<ComputerBox | undefined>
    /** Hands a box over; false until the computer has it in its books. */
    submitApply?(view: ConnectedView, item: PendingBox): Promise<boolean>
  }
  now?(): number
  log?(text: string): void
}

type Pulled = { saved: true } | { saved: false; reason: string }
interface Pushed {
  sent: number
  /**
   * Counts the offers that were not confirmed: a box that still waits to be booked as well as one
   * whose handover threw.
   */
  failed: number
  reason?: string
}

export interface SyncScheduler {
  /** Fetches the computer's box and offers it a few of the others. Never fails. */
  tick(): Promise<
    | { skipped: 'busy' }
    | { own: Pulled | null; pushed: Pushed | null; at: number }
    | { own: Pulled | null; pushed: Pushed | null; error: true }
  >
  pullOwn(): Promise<Pulled>
  pushPending(max?: number): Promise<Pushed>
  status(): { connected: boolean; cached: number; pending: number; text: string }
}

/** Carries sealed boxes between the teacher's computers, one step at a time. */
export const PE_M_SYNC_SCHEDULER = publish('PE_M_SYNC_SCHEDULER', { create })

function create(deps: SchedulerDeps): SyncScheduler {
  const { storage, relay, api, relays, now = Date.now, log = () => undefined } = deps
  let busy = false

  const scheduler: SyncScheduler = {
    async tick() {
      if (busy) return { skipped: 'busy' }
      busy = true
      // Declared outside the `try` so that the error result still tells what was done: if pushing
      // throws, `own` holds the finished pull.
      let own: Pulled | null = null
      let pushed: Pushed | null = null
      try {
        // A pull that saves nothing returns normally, so the push still runs after it.
        own = await scheduler.pullOwn()
        pushed = await scheduler.pushPending(BOXES_A_TICK)
        return { own, pushed, at: now() }
      } catch (error) {
        log(`sync tick error: ${errorText(error)}`)
        return { own, pushed, error: true }
      } finally {
        // Without this, one failing tick would leave the later ones skipped as busy.
        busy = false
      }
    },

    async pullOwn() {
      const view = api()
      if (!view.connected) return { saved: false, reason: 'not-connected' }
      if (!relays.fetchBox) return { saved: false, reason: 'no-transport' }
      let fetched: ComputerBox | undefined
      try {
        fetched = await relays.fetchBox(view)
      } catch (error) {
        log(`sync pull failed: ${errorText(error)}`)
        return { saved: false, reason: 'fetch-failed' }
      }
      if (!fetched?.box) return { saved: false, reason: 'empty' }
      const { box, entity = 'student', at = now() } = fetched
      // Stands outside the `try` above, so an empty device id, on which `remember` throws, rejects
      // the pull instead of giving a reason.
      relay.remember(storage, view.deviceId, box, { ownerScope: view.ownerScope, entity, at })
      return { saved: true }
    },

    async pushPending(max = 0) {
      const view = api()
      if (!view.connected) return { sent: 0, failed: 0, reason: 'not-connected' }
      if (!relays.submitApply) return { sent: 0, failed: 0, reason: 'no-transport' }
      // `view` also serves as the options: its `ownerScope` restricts the boxes to this owner, and
      // as it has no `entity`, boxes of any kind pass.
      const pending = relay.pendingFor(storage, view.deviceId, view)
      let sent = 0
      let failed = 0
      // Zero or less means no limit. With 5 boxes pending and a `max` of 3, the three oldest are
      // offered one after another and two wait for a later call.
      for (const item of max > 0 ? pending.slice(0, max) : pending) {
        const applied = await relays.submitApply(view, item).catch((error: unknown) => {
          log(`sync apply failed for ${item.deviceId}: ${errorText(error)}`)
          return false
        })
        // The mark takes the box out of `pendingFor` for this computer, so setting it before the
        // confirmation would lose a delivery that failed.
        if (applied) {
          relay.markApplied(storage, item.deviceId, item.digest, view.deviceId)
          sent += 1
        } else failed += 1
      }
      return { sent, failed }
    },

    status() {
      const view = api()
      const cached = relay.summary(storage).length
      const pending = view.connected ? relay.pendingFor(storage, view.deviceId, view).length : 0
      return { connected: view.connected, cached, pending, text: statusText(view.connected, cached, pending) }
    },
  }
  return scheduler
}

function statusText(connected: boolean, cached: number, pending: number): string {
  if (!connected) return '还没连上电脑，连上后会自动同步'
  if (pending > 0) return `有 ${pending} 台电脑的数据等着并进来`
  return cached > 0 ? '各台电脑的数据已同步' : '还没有别的电脑的快照需要合并'
}
