/*
 * Turns a computer's answers about staged records into receipts on the phone. A refresh settles
 * teacher, capability and identity first, then works through the records group by group: request,
 * prove(), store(). prove() saves nothing; the saving follows the last check without an await
 * between, so account or connection can't change halfway through a group. Refusals are gathered on
 * the way and thrown at the end, after the outbox has been told how many receipts were stored.
 */
import type { Env } from '../../../../kit/env/env.ts'
import { inGroups } from '../../../../kit/group-by.ts'
import { errorText } from '../../../../kit/text/error-text.ts'
import { confirmTeacher } from '../account/confirm-teacher.ts'
import { HubError } from '../hub-error.ts'
import type { HubServices } from '../hub-services.ts'
import { hasCapability } from '../link/capabilities.ts'
import type { MHub } from '../mhub-api.ts'
import type { PairCandidate, ReceiptRow } from '../records.ts'
import { sourceFingerprint } from './marks.ts'
import {
  type ReviewingComputer,
  requireStagedHere,
  rowProves,
  type StagedRecord,
  stagedRecords,
} from './staged-records.ts'
import { currentTarget, requireTarget } from './target.ts'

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
 * noted as a receipt; the phone's own copy stays. A row that proves too little keeps no other one back: the call
 * fails when those are stored, and its error names them.
 */
export function createTransferReceipts(
  env: Pick<Env, 'local'>,
  hub: Deps,
): Pick<MHub, 'refreshLocalTransferReceipts'> {
  return {
    async refreshLocalTransferReceipts({ teacherConfirmed, whileFree }) {
      // There are two ways in: the teacher's express word, or a whileFree callback, which takes
      // its place and can stop the work later.
      if (teacherConfirmed !== true && !whileFree) {
        throw new HubError('请先确认当前电脑就是核对这些原件的电脑')
      }
      const operation = await confirmTeacher(hub, !whileFree)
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

      const staged = stagedRecords(env, hub, reviewer)
      // With whileFree, records already confirmed as they stand are not asked about again;
      // otherwise all staged ones are.
      const asked = whileFree ? staged.filter(({ item }) => !hub.transfers.confirmed(item)) : staged
      const accepted: ReceiptRow[] = []
      const refused: unknown[] = []
      for (const [at, group] of inGroups(asked, AT_ONCE).entries()) {
        // The first group uses the owner fetched above; later ones fetch it anew for a current
        // ticket. With 250 records that happens twice, before the second and the third request.
        if (at > 0) owner = await hub.trust.trustedOwner(computer, scope)
        await check()
        const qids = group.map(({ item }) => item.qid).join(',')
        const path = `/__pe/hub/local-transfer-receipts?qid=${encodeURIComponent(qids)}`
        const headers = { 'X-PE-Owner-Ticket': owner.ticket }
        const reply = await hub.transport.computerRequest(computer, path, { headers })
        await check()
        hub.pairs.verifyOwner(reply, scope)
        const rows = (reply as { receipts?: unknown } | null)?.receipts
        // A reply without a list ends the whole call, unlike a single bad row. Receipts stored for
        // earlier groups stay.
        if (!Array.isArray(rows)) throw new HubError(MOVED)
        const answer = await prove(rows as ReceiptRow[], group, reviewer)
        await check('账号、学校或电脑连接已变化，原件仍保留')
        // Asked after the last await and before anything of this group is stored. The group's
        // answer is dropped then, while earlier groups are still announced and returned.
        if (whileFree?.() === false) break
        for (const [row, record] of answer.confirmed) {
          try {
            store(row, record, reviewer)
            accepted.push(row)
          } catch (error) {
            refused.push(error)
          }
        }
        refused.push(...answer.refused)
      }
      hub.outbox.announce('receipt', accepted.length)
      if (refused.length > 0) {
        throw new HubError(errorText(refused[0]), { invalidReceipts: refused.length, receipts: accepted })
      }
      return accepted
    },
  }

  /** Each row that counts with its record, and why the others don't. */
  async function prove(
    rows: readonly ReceiptRow[],
    group: readonly StagedRecord[],
    reviewer: ReviewingComputer,
  ) {
    // Holds the records still without a proven row. A record leaves it once confirmed, so a second
    // row for the same qid is refused; after a refused row it stays open for a later one.
    const open = new Map(group.map((record) => [record.item.qid, record]))
    const confirmed = new Map<ReceiptRow, StagedRecord>()
    const refused: unknown[] = []
    for (const row of rows) {
      try {
        const record = open.get(row?.qid)
        if (!record || !(await rowProves(hub, row, record, reviewer))) {
          throw new HubError('电脑逐项回执与原件、归属或原账读回不一致，原件仍保留')
        }
        requireStagedHere(env, row, record, reviewer)
        open.delete(row.qid)
        confirmed.set(row, record)
      } catch (error) {
        refused.push(error)
      }
    }
    return { confirmed, refused }
  }

  function store(row: ReceiptRow, { item, fingerprint }: StagedRecord, reviewer: ReviewingComputer) {
    // The record is read again because it may have been edited or removed while the computer was
    // answering.
    const now = hub.outbox.find(item.qid)
    if (!now || sourceFingerprint(now) !== fingerprint) {
      throw new HubError('核对期间手机原件已变化，请重新核对；原件仍保留')
    }
    const proof = {
      localTransfer: true,
      sourceFingerprint: fingerprint,
      reviewedDestination: reviewer.destination,
    }
    // The proof is spread last, so the computer's row can't override these members. The record's
    // own destination is passed, since pending() compares it with the receipt's; the computer that
    // answered is kept as reviewedDestination.
    hub.receipts.save({ ...row, ...proof }, reviewer.scope, item.destination)
  }
}
