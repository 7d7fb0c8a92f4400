import { inGroups } from '../../../../kit/group-by.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import type { Check } from '../link/services.ts'
import { RULED_ALWAYS, RULED_IN_APP, validBusinessId } from '../outbox/receipts/business-ids.ts'
import { isProven, RECEIPT_STATES } from '../outbox/receipts/rules.ts'
import type { BusinessReceipt, PairCandidate, QueueItem, ReceiptRow } from '../records.ts'
import { wentElsewhere } from './binding-plan.ts'

const AT_ONCE = 100

/** Asks the computer being admitted what it knows of these records. */
export async function askForReceipts(
  hub: Pick<HubServices, 'transport'>,
  candidate: PairCandidate,
  qids: readonly string[],
  check: Check,
): Promise<Map<string, ReceiptRow>> {
  const rows = new Map<string, ReceiptRow>()
  for (const batch of inGroups(qids, AT_ONCE)) {
    await check()
    const path = `/__pe/hub/receipts?qid=${encodeURIComponent(batch.join(','))}`
    const reply = (await hub.transport.computerRequest(candidate, path)) as { receipts?: unknown } | null
    await check()
    if (!Array.isArray(reply?.receipts)) throw new HubError('原电脑业务回执暂不可核对，请重试；原件仍保留')
    for (const row of reply.receipts as ReceiptRow[]) {
      if (!batch.includes(row?.qid)) continue
      if (rows.has(row.qid)) throw new HubError('原电脑返回重复业务回执，请人工核对')
      rows.set(row.qid, row)
    }
  }
  return rows
}

/** Records of other types are booked under numbers that only the computer knows. */
const hasRule = (type: string) => RULED_ALWAYS.includes(type) || RULED_IN_APP.includes(type)

/** Throws unless the computer's word on a waiting record fits what the phone knows. */
export function requireMatchingRecord(
  item: QueueItem,
  digest: string,
  row: ReceiptRow | undefined,
  stored: BusinessReceipt | null,
): void {
  const rowFits =
    !row ||
    (row.type === item.type &&
      RECEIPT_STATES.includes(row.state) &&
      (!row.requestDigest || row.requestDigest === digest) &&
      (row.state !== 'committed' ||
        (isProven(row) && (!hasRule(item.type) || validBusinessId(item, row.businessId, stored)))))
  if (!rowFits || !agrees(row, stored)) throw new HubError('原电脑业务回执与手机原件不一致，请人工核对')
}

/** The same for a record that has left the phone. */
export function requireMatchingReceipt(stored: BusinessReceipt, row: ReceiptRow | undefined): void {
  const rowFits =
    !row ||
    (row.type === stored.type &&
      RECEIPT_STATES.includes(row.state) &&
      (row.state !== 'committed' || isProven(row)) &&
      (!row.requestDigest || !stored.requestDigest || row.requestDigest === stored.requestDigest))
  if (!rowFits || !agrees(row, stored)) throw new HubError('原独立业务回执与电脑读回不一致，请人工核对')
}

/**
 * Only what says something else contradicts. A computer restored from a backup has forgotten records; a refusal
 * may be sent again or repaired; work that went elsewhere is unknown here.
 */
function agrees(row: ReceiptRow | undefined, stored: BusinessReceipt | null): boolean {
  if (!row || !stored || stored.state === 'hub_received' || wentElsewhere(stored)) return true
  const goesOn = row.state === stored.state || stored.state === 'failed'
  return goesOn && (!stored.businessId || row.businessId === stored.businessId)
}
