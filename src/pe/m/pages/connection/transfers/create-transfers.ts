/*
 * Ties the separate ways of handing records over into one object and keeps them in step with the
 * connection. One desk opens the five lists, so they share a single `sending`. `update` first
 * drops lists that are out of date, then reads `held` anew, and then looks for receipts if another
 * computer answers. `hide` takes back what is shown until the next `update`.
 */
import { type ReadonlySignal, signal } from '@preact/signals'
import type { Env } from '../../../../../kit/env/env.ts'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { QueueSummaryRow } from '../../../hub/records.ts'
import type { LocalTransfer } from '../../../hub/transfer/envelope.ts'
import type { Messages } from '../messages.ts'
import type { Teacher } from '../teacher.ts'
import { type HeldWork, NOTHING_HELD, readHeldWork } from './held-work.ts'
import { createOldVersion, type OldVersion } from './old-version.ts'
import { createTransferDesk, type Transfer, type TransferDesk } from './review-and-send.ts'
import { crossRoad, localRoad, pointsRoad, rollcallRoad, scoreRoad } from './roads.ts'
import { createSavedThere, type SavedThere } from './saved-there.ts'
import { createScoreIdentity, type ScoreIdentity } from './score-identity.ts'

/** The ways for records that the outbox cannot deliver to the computer of now. */
export interface Transfers {
  readonly held: ReadonlySignal<HeldWork>
  readonly sending: TransferDesk['sending']
  readonly local: Transfer
  readonly cross: Transfer
  readonly points: Transfer
  readonly rollcalls: Transfer
  readonly scores: Transfer
  readonly scoreIdentity: ScoreIdentity
  readonly oldVersion: OldVersion
  /** What the computer says of the records that lie before it, once the teacher has asked. */
  readonly receipts: SavedThere['shown']
  refreshReceipts: SavedThere['ask']
  /** The page was away: much may have been saved meanwhile. */
  returned(): void
  /** Reads anew what the phone holds. */
  update(connected: boolean, queue: readonly QueueSummaryRow[]): void
  /** Shows nothing any more: whose it is cannot be told. */
  hide(): void
}

export interface TransferDeps {
  env: Pick<Env, 'clock' | 'page' | 'local'>
  insideApp(): boolean
  hub: MHub
  teacher: Teacher
  messages: Messages
  pack: LocalTransfer['createBatches']
  ask(question: string): Promise<boolean>
  repaint(): void
}

export function createTransfers(deps: TransferDeps): Transfers {
  const { hub, insideApp } = deps
  const held = signal(NOTHING_HELD)
  const { sending, open } = createTransferDesk(deps)
  // Kept out of `lists`, so the loops in `update` and `hide` pass it by; `scoreIdentity`, which
  // holds this list, is called there in its place.
  const scores = open(scoreRoad(hub))
  const scoreIdentity = createScoreIdentity(hub, scores)
  const lists = {
    local: open(localRoad(hub)),
    cross: open(crossRoad(hub)),
    points: open(pointsRoad(hub)),
    rollcalls: open(rollcallRoad(hub)),
  }
  const oldVersion = createOldVersion(deps)
  const saved = createSavedThere({
    ...deps,
    // A function and not a value, because `held` is replaced at each `update` and the answer has
    // to be the latest.
    liesThere: () => held.value.sentHere,
    // False while anything is being sent or one of the five lists is being looked through.
    free: () => !sending.value && ![scores, ...Object.values(lists)].some((list) => list.isOpen()),
  })
  /** The computer that answers; empty while none does. */
  let connectedTo = ''

  return {
    ...lists,
    held,
    sending,
    scores,
    scoreIdentity,
    oldVersion,
    receipts: saved.shown,
    refreshReceipts: saved.ask,
    returned: () => void saved.look(),

    update(connected, queue) {
      scoreIdentity.check()
      for (const list of Object.values(lists)) {
        // A finished list keeps its message for as long as the offer, teacher and computer still
        // match. One that is not done is left alone, so an update does not take away what the
        // teacher is reading.
        if (list.isDone() && !list.isAsSeen()) list.close()
      }
      // Set before `saved.look()` below, since `liesThere` reads it.
      held.value = readHeldWork(deps.env, hub, queue, { connected, insideApp: insideApp() })
      const before = connectedTo
      connectedTo = connected ? hub.draftScope() : ''
      // Looks when the scope changes, not at each update. Losing the connection empties
      // `connectedTo`, so the sequence A, none, A looks twice, and A, A looks once.
      if (connectedTo && connectedTo !== before) void saved.look()
    },
    hide() {
      scoreIdentity.hide()
      for (const list of Object.values(lists)) list.close()
      oldVersion.close()
      held.value = NOTHING_HELD
      // Forgets the computer too, so that the next connected `update` looks again even if it is
      // the same one.
      connectedTo = ''
    },
  }
}
