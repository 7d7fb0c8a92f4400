/*
 * Looks up a final configuration request among the phone's own records, asks the paired computer
 * about its number and stores the answer as a receipt. Local checks come first, then proof of the
 * computer's identity, then the question, so a mismatch on the phone costs no request. Account and
 * pairing are noted at the start and compared again after waits, since either can change
 * meanwhile. An answer is stored only if it fits the request and does not take back an earlier
 * commitment.
 */
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { sameComputer } from '../link/proof/computer-identity.ts'
import { stablePair } from '../link/stable-pair.ts'
import type { StablePair } from '../mhub-api.ts'
import { RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import { RECORD_NUMBER } from '../outbox/receipts/store.ts'
import { isForThisComputer } from '../outbox/record-context.ts'
import type { RecordBasis } from '../outbox/services.ts'
import type { BusinessReceipt, QueueItem, ReceiptRow } from '../records.ts'
import { asksFor, isBooked, type SearchDeps, SOURCE_BATCH } from './final-config-request.ts'

type Deps = SearchDeps &
  Pick<HubServices, 'epochs' | 'account' | 'pairs' | 'digests' | 'transport' | 'trust' | 'witnesses'>

/**
 * Asks the paired computer what became of the request, wherever it stood when the request was sent. Null:
 * the phone knows of none, or the computer has not recorded it yet.
 */
export async function refreshFinalConfigReceipt(
  hub: Deps,
  givenQid: string | null,
  sourceBatchId: string,
  binding: StablePair,
): Promise<BusinessReceipt | null> {
  const scope = hub.scope.required()
  // Taken before the first wait; a later snapshot would already contain the change that
  // `requireSame` has to detect.
  const operation = hub.epochs.snapshot()
  const computer = hub.pairs.computer()
  if (hub.scope.restrictedRole() || !computer || !SOURCE_BATCH.test(sourceBatchId)) {
    throw new HubError('原项目请求无法核对')
  }
  // Lets a pending account change settle before comparing, as the old state might otherwise still
  // seem to hold.
  const requireSame = async (message: string) => {
    await hub.account.settled()
    if (!hub.epochs.holds(operation) || hub.scope.restrictedRole()) throw new HubError(message)
  }
  const own = await stablePair(hub)
  const changed = '教师账号或原电脑配对已变化，项目原件仍保留'
  await requireSame(changed)
  // The caller's binding must match the present pairing in both token digest and computer
  // identity; having no stable pairing counts as a change.
  const asked =
    own &&
    binding?.tokenDigest === own.tokenDigest &&
    sameComputer(binding.computerIdentity, own.computerIdentity)
  if (!asked) throw new HubError(changed)

  const basis = hub.contexts.basis()
  // Without a storage binding, records are matched even if the computer's address has changed
  // since.
  const moves = computer.storageBinding === undefined
  const requests = requestsFor(hub, sourceBatchId, basis, moves)
  // A given number does not bypass the search: it must be among the requests found, or the call
  // throws. Null is returned here only when no number was given and none was found.
  const qid = givenQid ?? onlyNumber(requests)
  if (qid === undefined) return null
  const request = requests.find((candidate) => candidate.qid === qid)
  if (!request || !RECORD_NUMBER.test(qid)) throw new HubError('找不到同一原项目提交，原件仍保留')
  const item = hub.outbox.find(qid)
  // Applies only to a request still in the outbox; one known by its receipt alone has no queued
  // source to check.
  if (!moves && item && !(await hub.outbox.sourceCurrent(item, operation))) {
    throw new HubError('原项目队列设备身份或原件无法核验，已保留待核对')
  }

  const expected = { ticket: '', capabilities: {}, computerIdentity: own.computerIdentity }
  // The identity is proven before the record's number is sent to that address.
  await hub.trust.verifyPairIdentity({ ...computer }, expected, scope)
  await requireSame('配对在回执核对期间变化')
  const path = `/__pe/hub/receipts?qid=${encodeURIComponent(qid)}`
  const reply = (await hub.transport.computerRequest(computer, path)) as { receipts?: unknown } | null
  const unclear = '原电脑回执暂不可核对'
  await requireSame(unclear)
  // A reply without a list is an error, while a list without this number means null: not recorded
  // yet.
  if (!Array.isArray(reply?.receipts)) throw new HubError(unclear)
  const rows = (reply.receipts as (ReceiptRow | null)[]).filter((row) => row?.qid === qid)
  const [row] = rows
  if (!row) return null

  if (rows.length > 1 || !fitsRequest(row, sourceBatchId, hub.receipts.get(qid))) {
    throw new HubError('原电脑项目回执与本机原件不一致')
  }
  return keep(hub, row, sourceBatchId, scope, basis.destination)
}

function fitsRequest(row: ReceiptRow, sourceBatchId: string, earlier: BusinessReceipt | null): boolean {
  if (row.type !== 'final_config' || !RECEIPT_STATES.includes(row.state)) return false
  // A commitment must name this batch. Any other known state passes only while the phone holds no
  // commitment, so `hub_received` after `committed` is refused.
  return row.state === 'committed' ? isBooked(row, sourceBatchId) : earlier?.state !== 'committed'
}

function keep(
  { receipts }: Pick<HubServices, 'receipts'>,
  row: ReceiptRow,
  sourceBatchId: string,
  scope: string,
  destination: string,
): BusinessReceipt {
  receipts.save(row, scope, destination)
  // Read back from the store, so that success is reported only for a receipt that was really kept
  // with this state and destination.
  const saved = receipts.get(row.qid)
  const asSent =
    saved?.destination === destination &&
    saved.state === row.state &&
    (row.state !== 'committed' || isBooked(saved, sourceBatchId))
  if (!asSent) throw new HubError('项目回执未能保存，请重试核对')
  return saved
}

/** Every record on this phone that asked this computer for the batch. `moves`: under whatever address it had. */
function requestsFor(
  hub: SearchDeps,
  sourceBatchId: string,
  basis: RecordBasis,
  moves: boolean,
): (QueueItem | BusinessReceipt)[] {
  const here = (record: QueueItem | BusinessReceipt) => {
    const sameTarget =
      record.destination === basis.destination ||
      (moves && tokenPart(record.destination) === tokenPart(basis.destination))
    return sameTarget && isForThisComputer(record, basis)
  }
  // One request can appear in both lists, so callers must expect the same number twice.
  return [
    ...hub.outbox.read().filter((item) => here(item) && asksFor(item, sourceBatchId)),
    ...hub.receipts.all().filter((receipt) => here(receipt) && isBooked(receipt, sourceBatchId)),
  ]
}

function onlyNumber(requests: readonly { qid: string }[]): string | undefined {
  // The set merges repeats: `q1, q1` gives `q1`, `q1, q2` throws, and an empty list gives
  // undefined.
  const [qid, ...others] = new Set(requests.map((request) => request.qid))
  if (others.length > 0) throw new HubError('原项目提交编号不唯一，请核对原件')
  return qid
}

/** What of a destination key stays the same when the computer gets another address. */
function tokenPart(destination: string): string | undefined {
  // Takes what follows the last colon, so `a:b:c` gives `c`; a key without a colon is returned
  // whole.
  return destination.split(':').at(-1)
}
