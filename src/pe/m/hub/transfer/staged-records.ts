import type { Env } from '../../../../kit/env/env.ts'
import { ownerIds } from '../account/owner-scope.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { hasCapability } from '../link/capabilities.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import type { TransferSource } from '../mhub-api.ts'
import { isProven } from '../outbox/receipts/rules.ts'
import type { ComputerIdentity, OwnerIds, QueueItem, ReceiptRow, TrustedOwner } from '../records.ts'
import { isMarked, readMarker, sourceFingerprint, type TransferMarker, transfersOf } from './marks.ts'
import { RECOVERABLE, recoverySource } from './recoverable.ts'
import { sameIdentity, sameOwner } from './target.ts'

const DIGEST = /^[0-9a-f]{64}$/
const TRANSFER = /^local-transfer-[0-9a-f]{32}$/

/** A queued record in the form in which it was laid before a computer. */
export interface StagedRecord {
  item: QueueItem
  /** Of the record as it stands in the outbox. */
  fingerprint: string
  source: TransferSource
  /** Sent back to the computer it was made for. */
  goesBack: boolean
}

/** The computer at which a teacher looks through the records. */
export interface ReviewingComputer {
  scope: string
  destination: string
  identity: ComputerIdentity | undefined
  owner: TrustedOwner
}

type Deps = Pick<HubServices, 'outbox' | 'receipts' | 'transfers'>

/** The records that this computer may have been given. */
export function stagedRecords(
  env: Pick<Env, 'local'>,
  hub: Deps,
  reviewer: ReviewingComputer,
): StagedRecord[] {
  const { scope, destination } = reviewer
  return hub.outbox.read().flatMap((item) => {
    const { qid, type, data, at } = item
    const fingerprint = sourceFingerprint(item)
    if (item.destination === 'local' || hub.transfers.crossComputerMarked(item, scope, destination)) {
      return [{ item, fingerprint, source: { qid, type, data, at }, goesBack: false }]
    }
    if (item.destination === destination || !RECOVERABLE.has(type)) return []
    const record = { item, fingerprint, source: recoverySource(item), goesBack: true }
    return type === 'points' || wentBackHere(env, hub, record, reviewer) ? [record] : []
  })
}

function wentBackHere(
  env: Pick<Env, 'local'>,
  hub: Deps,
  { item, source }: StagedRecord,
  reviewer: ReviewingComputer,
): boolean {
  const marker = readMarker(env, item.qid)
  const capability = RECOVERABLE.get(item.type)?.capability ?? ''
  return (
    marker !== undefined &&
    hasCapability(reviewer.owner, capability) &&
    (hub.receipts.peek(item.qid)?.state !== 'committed' || hub.transfers.pending(item)) &&
    wentHere(marker, source, reviewer) &&
    namesTransfer(marker.transferId, marker.revision) &&
    isFirstComputer(source, reviewer)
  )
}

/** Whether the marker says that this very record went to this very computer. */
function wentHere(marker: TransferMarker, source: TransferSource, reviewer: ReviewingComputer): boolean {
  const { ownerScope, destination, computerIdentity } = marker
  return (
    ownerScope === reviewer.scope &&
    marker.sourceFingerprint === sourceFingerprint(source) &&
    sameIdentity(computerIdentity, reviewer.identity) &&
    (destination === reviewer.destination || sameComputer(computerIdentity, reviewer.identity))
  )
}

function namesTransfer(transferId: unknown, revision: unknown): boolean {
  return TRANSFER.test(String(transferId)) && DIGEST.test(String(revision))
}

function isFirstComputer(source: TransferSource, { identity }: ReviewingComputer): boolean {
  return !source.originalComputerIdentity || sameComputer(source.originalComputerIdentity, identity)
}

/** Whether a teacher of this school has saved exactly this record, and the computer has read it back. */
export async function rowProves(
  hub: Pick<HubServices, 'digests'>,
  row: ReceiptRow,
  { source, goesBack }: StagedRecord,
  { scope }: ReviewingComputer,
): Promise<boolean> {
  const saved =
    row.type === source.type &&
    isProven(row) &&
    row['businessCommitted'] === true &&
    row['teacherConfirmed'] === true &&
    DIGEST.test(String(row['mappingDigest'])) &&
    sameOwner(row['owner'] as OwnerIds | undefined, ownerIds(scope))
  if (!saved || row['sourceDigest'] !== (await hub.digests.text(sourceFingerprint(source)))) return false
  // Other records are matched to the computer's own students, which changes what they hold.
  if (!goesBack) return true
  const asStaged = row['mappingDigest'] === (await hub.digests.text(JSON.stringify(source.data)))
  return asStaged && row['originalComputerConfirmed'] === true
}

/**
 * Throws unless the row answers the transfer in which the record went to this computer. Of a record made without a
 * computer the row itself is proof enough, as long as no marker names another one: a full phone keeps no markers, and
 * forgets with them that it sent the record before.
 */
export function requireStagedHere(
  env: Pick<Env, 'local'>,
  row: ReceiptRow,
  { item, source }: StagedRecord,
  reviewer: ReviewingComputer,
): void {
  const madeAlone = item.destination === 'local'
  const marker = readMarker(env, row.qid)
  if (!marker) {
    const isDamaged = isMarked(env, row.qid)
    if (madeAlone && !isDamaged) return
    throw new HubError(
      isDamaged
        ? '原电脑核对记录损坏，原件仍保留'
        : '这条原件尚未明确选定核对电脑，请先重新送这台电脑暂存；已入原账无需再次登记',
    )
  }
  const answers = madeAlone
    ? namesTransfer(row['transferId'], row['revision'])
    : transfersOf(marker).some(
        ({ transferId, revision }) => row['transferId'] === transferId && row['revision'] === revision,
      )
  if (!answers || !wentHere(marker, source, reviewer)) {
    throw new HubError('这条原件送往另一台核对电脑，请回原电脑核对；原件仍保留')
  }
  if (!isFirstComputer(source, reviewer)) throw new HubError('当前电脑并非原登记电脑，原件仍保留')
}
