/*
 * Handles class-test records that the computer refused: one path posts the record again under its
 * number, the other submits a new record that gives up a correction. Both begin with findRefused,
 * which checks account, stored original, the computer's latest answer and digests. Since much of
 * this waits on other work, an epoch snapshot is confirmed again after the waits, and the receipt
 * is read last. An error on the way ends the action before anything is sent.
 */
import { errorFlags, HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { PairOperation, Payload, QueueItem, SubmitResult } from '../../records.ts'

const CHANGED = '原记录、账号或原电脑已变化，请重新核对；原件仍保留'

type Deps = Pick<
  HubServices,
  'epochs' | 'account' | 'connection' | 'outbox' | 'receipts' | 'refresh' | 'submission' | 'changes'
>

/** Sends a class test that the computer refused once more, under its own number. */
export async function retryClassscore(hub: Deps, qid: string): Promise<SubmitResult> {
  const { item, operation } = await findRefused(hub, qid)
  const { type, data, destination, ownerScope } = item
  let reply: SubmitResult
  try {
    reply = await hub.submission.post([{ qid, type, data }])
  } catch (error) {
    // Confirmed on failure as well: if this rejects, its error replaces the one from the post,
    // which belonged to an earlier state.
    await hub.epochs.confirm(operation)
    throw errorFlags(error).refused ? new HubError('电脑未确认重新发送，原件仍保留') : error
  }
  await hub.epochs.confirm(operation)
  // The receipt is looked up again after the post and moves on just while it still awaits its
  // acknowledgement and the stored original still matches.
  if (hub.receipts.get(qid)?.awaitingLocalAck && (await hub.outbox.sourceCurrent(item, operation))) {
    hub.receipts.save({ qid, type, state: 'hub_received' }, ownerScope, destination)
  }
  hub.outbox.announce('retry', 1)
  return reply
}

/** Gives up a correction that the computer refused, by a new record that says so. */
export async function cancelClassscore(
  hub: Deps,
  qid: string,
  data: Payload,
  options: unknown,
): Promise<SubmitResult> {
  const { item } = await findRefused(hub, qid)
  // Only a correction can be given up this way. An original score has to go again under its own
  // number, and a record that is itself a cancellation is refused.
  if (!item.data['correction'] || item.data['cancel_correction']) {
    throw new HubError('原始成绩请按原编号重发核对，不能另起编号放弃')
  }
  const expected = cancellationOf(item, (options as { qid?: unknown } | null)?.qid)
  // Compared as text, so the order of members counts too: a page must build its request in the
  // order that cancellationOf produces.
  if (JSON.stringify(expected) !== JSON.stringify(data)) {
    throw new HubError('放弃请求与原错误记录不一致，原件仍保留')
  }
  return hub.submission.submit('classscore', data, null, options, true)
}

function cancellationOf({ qid, data }: QueueItem, newQid: unknown): Payload {
  // For record a with correction {target_qid: t} and new number b, the result has submission_id b
  // and, as its last member, cancel_correction {qid: a, target_qid: t}. The other fields keep
  // their place.
  const { correction, ...rest }: Payload = { ...data, submission_id: newQid }
  return { ...rest, cancel_correction: { qid, ...(correction as Payload) } }
}

/** The refused record, proven unchanged since the computer said no. */
async function findRefused(hub: Deps, qid: string): Promise<{ item: QueueItem; operation: PairOperation }> {
  const before = hub.epochs.snapshot()
  await hub.account.verifyNativeAccount()
  await hub.epochs.confirm(before)
  // Taken after the account check and returned to the caller, so the checks before and after
  // sending refer to one and the same state.
  const operation = hub.epochs.snapshot()
  const destination = hub.connection.destination()
  const binding = JSON.stringify(hub.submission.binding())
  const item = hub.outbox.find(qid)
  if (
    item?.type !== 'classscore' ||
    item.destination !== destination ||
    hub.changes.cancelledClassscore(qid)
  ) {
    throw new HubError('这条记录已入账或不再需要重发，请核对电脑成绩')
  }
  if (!(await hub.outbox.sourceCurrent(item, operation))) {
    throw new HubError('原成绩设备身份、内容或存储原件无法核验，已保留待核对')
  }
  const rows = await hub.refresh.refresh([qid])
  // A failed state remembered on the phone isn't enough; the refresh must report this very record
  // as failed.
  if (!rows.some((row) => row.qid === qid && row.type === 'classscore' && row.state === 'failed')) {
    throw new HubError('还没有电脑明确失败的确认，请先核对电脑最新成绩；原件仍保留')
  }
  const digest = await hub.outbox.digestOf(item)
  await hub.epochs.confirm(operation)
  // Asked a second time because the refresh and the digest both waited, and the original may have
  // changed meanwhile.
  if (!(await hub.outbox.sourceCurrent(item, operation))) {
    throw new HubError('原成绩设备身份或原件已变化，已保留待核对')
  }
  // No wait follows this read, so the comparison describes the state at the moment of returning.
  // Receipt and item must both carry the digest just computed.
  const receipt = hub.receipts.get(qid)
  const unchanged =
    hub.connection.destination() === destination &&
    JSON.stringify(hub.submission.binding()) === binding &&
    receipt?.state === 'failed' &&
    receipt.destination === destination &&
    receipt.requestDigest === digest &&
    item.requestDigest === digest
  if (!unchanged) throw new HubError(CHANGED)
  return { item, operation }
}
