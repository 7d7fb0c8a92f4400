/*
 * Asks a paired computer which staged records a teacher has saved there and keeps what it proves
 * as receipts. Control runs from the teacher's confirmation through the owner and identity checks
 * into a loop over groups; a group is fetched, proven whole and only then stored, so a failure in
 * a later group leaves the receipts of earlier groups in place. The target is fixed at the start
 * and compared again after waits, since the teacher, school or computer may change meanwhile.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { hasCapability } from '../link/computer-trust.ts'
import type { MHub } from '../mhub-api.ts'
import { inGroups } from '../outbox/receipt-refresh.ts'
import type { PairCandidate, ReceiptRow } from '../records.ts'
import {
  type ReviewingComputer,
  requireStagedHere,
  rowProves,
  type StagedRecord,
  stagedRecords,
} from './staged-records.ts'
import { sourceFingerprint } from './transfer-marks.ts'
import { confirmTeacher, currentTarget, requireTarget } from './transfer-target.ts'

/**
 * The qids of a group travel in the query of one request, so this bounds its length: 101 staged
 * records make two requests, for 100 and for 1.
 */
const AT_ONCE = 100

const MOVED = '账号、学校、电脑连接或回执已变化，原件仍保留'

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'pairs'
  | 'digests'
  | 'transport'
  | 'trust'
  | 'connection'
  | 'outbox'
  | 'receipts'
  | 'transfers'
>

/**
 * Asks the computer, record by record, which of the staged ones a teacher has saved there. What it proves is
 * noted as a receipt; the phone's own copy stays.
 */
export function createTransferReceipts(
  env: Pick<Env, 'local'>,
  hub: Deps,
): Pick<MHub, 'refreshLocalTransferReceipts'> {
  return {
    async refreshLocalTransferReceipts({ teacherConfirmed }) {
      if (teacherConfirmed !== true) throw new HubError('请先确认当前电脑就是核对这些原件的电脑')
      const operation = await confirmTeacher(hub)
      const target = currentTarget(hub)
      const { scope, destination } = target
      if (!target.computer || destination === 'local') throw new HubError('请先连接核对原件的教学电脑')
      const check = (message = MOVED) => requireTarget(hub, operation, target, message)

      const computer: PairCandidate = { ...target.computer }
      let owner = await hub.trust.trustedOwner(computer, scope)
      await check()
      if (!hasCapability(owner, 'localTransferReceipts')) {
        throw new HubError('电脑尚不支持逐项原账确认，请升级新版电脑客户端；手机原件仍保留')
      }
      await hub.trust.verifyPairIdentity(computer, owner, scope)
      await check()
      const reviewer: ReviewingComputer = { scope, destination, identity: computer.computerIdentity, owner }

      const accepted: ReceiptRow[] = []
      for (const [at, group] of inGroups(stagedRecords(env, hub, reviewer), AT_ONCE).entries()) {
        // The first group uses the owner fetched above; later groups fetch it anew, because its
        // ticket goes into the request header.
        if (at > 0) owner = await hub.trust.trustedOwner(computer, scope)
        await check()
        const qids = group.map(({ item }) => item.qid).join(',')
        const path = `/__pe/hub/local-transfer-receipts?qid=${encodeURIComponent(qids)}`
        const headers = { 'X-PE-Owner-Ticket': owner.ticket }
        const reply = await hub.transport.computerRequest(computer, path, { headers })
        await check()
        hub.pairs.verifyOwner(reply, scope)
        // A null reply gives undefined here and is refused, while an empty array passes and means
        // that nothing of the group is saved yet.
        const rows = (reply as { receipts?: unknown } | null)?.receipts
        if (!Array.isArray(rows)) throw new HubError(MOVED)
        const confirmed = await prove(rows as ReceiptRow[], group, reviewer)
        // Proving waits on digests, so the target is compared once more; store then runs without a
        // wait.
        await check('账号、学校或电脑连接已变化，原件仍保留')
        store(confirmed, reviewer)
        accepted.push(...confirmed.keys())
      }
      hub.outbox.announce('receipt', accepted.length)
      return accepted
    },
  }

  /** Each row with its record. One that proves too little refuses them all. */
  async function prove(
    rows: readonly ReceiptRow[],
    group: readonly StagedRecord[],
    reviewer: ReviewingComputer,
  ) {
    // A proven row takes its record out of this map, so a second row for the same qid, or one for
    // a qid outside the group, finds nothing and throws. Records without a row simply stay
    // unconfirmed.
    const open = new Map(group.map((record) => [record.item.qid, record]))
    const confirmed = new Map<ReceiptRow, StagedRecord>()
    for (const row of rows) {
      const record = open.get(row?.qid)
      if (!record || !(await rowProves(hub, row, record, reviewer))) {
        throw new HubError('电脑逐项回执与原件、归属或原账读回不一致，原件仍保留')
      }
      requireStagedHere(env, row, record, reviewer)
      open.delete(row.qid)
      confirmed.set(row, record)
    }
    return confirmed
  }

  function store(
    confirmed: ReadonlyMap<ReceiptRow, StagedRecord>,
    { scope, destination }: ReviewingComputer,
  ) {
    // The whole group is compared before the first save, so one changed or vanished record stops
    // it with nothing written.
    const unchanged = [...confirmed.values()].every(({ item, fingerprint }) => {
      const now = hub.outbox.find(item.qid)
      return now !== undefined && sourceFingerprint(now) === fingerprint
    })
    if (!unchanged) throw new HubError('核对期间手机原件已变化，请重新核对；原件仍保留')
    for (const [row, { item, fingerprint }] of confirmed) {
      // Spread last, these fields win over any of the same name in the computer's row. The receipt
      // is filed under the record's own destination, which may differ from the computer that was
      // asked.
      const proof = { localTransfer: true, sourceFingerprint: fingerprint, reviewedDestination: destination }
      hub.receipts.save({ ...row, ...proof }, scope, item.destination)
    }
  }
}
