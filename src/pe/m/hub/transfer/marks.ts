import type { Env } from '../../../../kit/env/env.ts'
import type { HubServices } from '../hub-services.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { TransferSource } from '../mhub-api.ts'
import { RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import type { ComputerIdentity, QueueItem, SubmissionBinding } from '../records.ts'
import { recoverySource } from './recoverable.ts'
import type { TransferMarks } from './services.ts'

const MARKER_PREFIX = 'pe-m-local-transfer-target:'

/** One of perhaps several transfers in which a record went to the same computer. */
interface TransferNumber {
  transferId: string
  revision: string
}

/** Where, and as which transfer, a record was staged. */
export interface TransferMarker extends TransferNumber {
  ownerScope: string
  destination: string
  sourceFingerprint: string
  computerIdentity: ComputerIdentity | null
  crossComputer?: true
  /** Sent again together with others, it may still be saved out of an earlier transfer. */
  earlier?: TransferNumber[]
}

const MOST_EARLIER = 20

type Deps = Pick<HubServices, 'receipts'>

export function createTransferMarks(env: Pick<Env, 'local'>, hub: Deps): TransferMarks {
  const marks: TransferMarks = {
    pending(item) {
      const receipt = hub.receipts.peek(item.qid)
      if (!receipt || receipt.destination !== item.destination) return true
      if (receipt.localTransfer && receipt.state === 'committed') {
        return receipt.sourceFingerprint !== sourceFingerprint(item)
      }
      // A refusal that came before the computer's word that it has this record: it may answer another phone's.
      return receipt.awaitingLocalAck === true || !RECEIPT_STATES.includes(receipt.state)
    },
    confirmed(item) {
      const receipt = hub.receipts.peek(item.qid)
      return receipt?.localTransfer === true && receipt.state === 'committed' && !marks.pending(item)
    },
    crossComputerMarked(item, scope, destination) {
      const marker = readMarker(env, item.qid)
      return marker?.crossComputer === true && isMarkedFor(marker, scope, destination)
    },
    staged(item, scope, destination) {
      const marker = readMarker(env, item.qid)
      if (!marker || !isMarkedFor(marker, scope, destination)) return false
      const { qid, type, data, at } = item
      const goesBack = item.destination !== 'local' && !marker.crossComputer
      return (
        marker.sourceFingerprint ===
        sourceFingerprint(goesBack ? recoverySource(item) : { qid, type, data, at })
      )
    },
    marked: () =>
      env.local
        .keys()
        .filter((key) => key.startsWith(MARKER_PREFIX))
        .map((key) => key.slice(MARKER_PREFIX.length)),
    forget: (qid) => env.local.remove(MARKER_PREFIX + qid),
  }
  return marks
}

export function isMarkedFor(
  { ownerScope, destination }: TransferMarker,
  scope: string,
  current: string,
): boolean {
  return ownerScope === scope && destination === current
}

/** The marker of a staged record; nothing when there is none or it cannot be read. */
export function readMarker(env: Pick<Env, 'local'>, qid: string): TransferMarker | undefined {
  try {
    return (JSON.parse(env.local.get(MARKER_PREFIX + qid) ?? 'null') as TransferMarker | null) ?? undefined
  } catch {
    return undefined
  }
}

export function isMarked(env: Pick<Env, 'local'>, qid: string): boolean {
  return env.local.get(MARKER_PREFIX + qid) !== null
}

/** The record lies before another computer than the one that new records are made for, or was saved there. */
export function isMarkedElsewhere(
  env: Pick<Env, 'local'>,
  qid: string,
  { destination, computerIdentity }: SubmissionBinding,
): boolean {
  const marker = readMarker(env, qid)
  if (!marker || marker.destination === destination) return false
  return !sameComputer(marker.computerIdentity, computerIdentity)
}

export function writeMarker(
  env: Pick<Env, 'local'>,
  hub: Pick<HubServices, 'room'>,
  qid: string,
  marker: TransferMarker,
): void {
  const before = readMarker(env, qid)
  const again =
    before?.sourceFingerprint === marker.sourceFingerprint &&
    isMarkedFor(before, marker.ownerScope, marker.destination)
  const earlier = again ? transfersOf(before).filter((one) => one.revision !== marker.revision) : []
  const whole = { ...marker, ...(earlier.length > 0 && { earlier: earlier.slice(0, MOST_EARLIER) }) }
  hub.room.writeWithReserve(() => env.local.set(MARKER_PREFIX + qid, JSON.stringify(whole)))
}

/** All transfers that brought the record as it was staged last, the last one first. */
export function transfersOf({ transferId, revision, earlier = [] }: TransferMarker): TransferNumber[] {
  return [{ transferId, revision }, ...earlier]
}

/** Two records are the same source when these texts are equal. */
export function sourceFingerprint(item: TransferSource | QueueItem): string {
  const { qid, type, data, at } = item
  const { originalDestination, recoveryMode, originalComputerIdentity, computerIdentity } = item as Partial<
    TransferSource & QueueItem
  >
  const identity = originalComputerIdentity ?? computerIdentity ?? null
  return JSON.stringify([qid, type, data, at, originalDestination || '', recoveryMode || '', identity])
}
