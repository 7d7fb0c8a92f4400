import type { Env } from '../../../../../kit/env/env.ts'
import { inGroups } from '../../../../../kit/group-by.ts'
import { rememberWhile } from '../../../../../kit/remember-last.ts'
import { pauses } from '../../../../../kit/time/in-steps.ts'
import { admitTeacher } from '../../account/confirm-teacher.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import type { BusinessReceipt, PairOperation, QueueItem, ReceiptRow } from '../../records.ts'
import type { ReceiptRefresh } from '../services.ts'
import { classscoreBusinessId, RULED_ALWAYS, RULED_IN_APP, validBusinessId } from './business-ids.ts'
import { isProven, RECEIPT_STATES, withPlainReason } from './rules.ts'

const AT_ONCE = 100
/** So many leave the phone under one lock, for which a tap may be waiting. */
const SETTLED_AT_ONCE = 20

type Deps = Pick<
  HubServices,
  | 'surroundings'
  | 'epochs'
  | 'scope'
  | 'account'
  | 'witnesses'
  | 'connection'
  | 'config'
  | 'transport'
  | 'outbox'
  | 'receipts'
>

/** The phone's own side of a record number. */
interface Known {
  item: QueueItem | undefined
  receipt: BusinessReceipt | undefined
}

/** What one question to the computer brought. */
interface Answer {
  accepted: ReceiptRow[]
  /** Why rows were refused, by record number. */
  refused: ReadonlyMap<string, string>
  /** What kept accepted rows from being stored, if anything. */
  failure: unknown
}

/** Asks the computer what became of the records that it has, and lets those go that are in its books. */
export function createReceiptRefresh(env: Pick<Env, 'clock'>, hub: Deps): ReceiptRefresh {
  let invalid = { n: 0, scope: '', destination: '' }
  let running: Promise<ReceiptRow[]> | undefined

  /** A row proves nothing without the phone's own side of its number, unchanged since it was sent. */
  const ownSide = async (qid: string, destination: string, operation: PairOperation): Promise<Known> => {
    const queued = hub.outbox.find(qid)
    const item = queued && (await hub.outbox.sourceCurrent(queued, operation)) ? queued : undefined
    const stored = hub.receipts.get(qid)
    const receipt = stored && hub.receipts.sourceCurrent(stored, destination) ? stored : undefined
    return { item, receipt }
  }

  /** Most rows say what is known already; only news is worth the whole proof. */
  const isKnown = (row: ReceiptRow, scope: string, destination: string) =>
    hub.receipts.repeats(row, scope, destination) && (row.state !== 'committed' || !hub.outbox.find(row.qid))

  const ask = async (
    qids: readonly string[],
    destination: string,
    operation: PairOperation,
  ): Promise<Answer> => {
    const asked = new Set(qids)
    // Noted before asking: a post that ends meanwhile may have come after the question.
    const before = qids.map(hub.receipts.peek)
    const rows = asked.size > 0 ? await askReceipts(hub, qids) : undefined
    await hub.epochs.confirm(operation)
    if (hub.connection.destination() !== destination) throw new HubError('账号、学校或电脑连接已切换')
    if (rows) await sendMissingAgain(before, rows, destination, operation)

    const good: ReceiptRow[] = []
    const news = new Map<ReceiptRow, Known>()
    const refused = new Map<string, string>()
    for (const row of rows ?? []) {
      if (!asked.has(row.qid)) continue
      if (isKnown(row, operation.scope, destination)) {
        good.push(row)
        continue
      }
      const own = await ownSide(row.qid, destination, operation)
      if (!own.item && !own.receipt) continue
      const reason = refusal(row, own, destination)
      if (reason) refused.set(row.qid, refused.get(row.qid) ?? reason)
      else good.push(row)
      news.set(row, own)
    }
    const accepted = good.filter(({ qid }) => !refused.has(qid))
    const failure = await takeIn(accepted, news, destination, operation)
    return { accepted, refused, failure }
  }

  /** Whoever said that it had received these, the computer does not have them. */
  const sendMissingAgain = async (
    receipts: readonly (BusinessReceipt | null)[],
    rows: readonly ReceiptRow[],
    destination: string,
    operation: PairOperation,
  ) => {
    const there = new Set(rows.map(({ qid }) => qid))
    const missing = receipts.filter(
      (one) => one?.state === 'hub_received' && !there.has(one.qid) && hub.outbox.find(one.qid),
    )
    // The books of a colleague who has signed in there don't know them either.
    if (missing.length > 0) await hub.config.confirmOwner(operation, true)
    for (const receipt of missing) {
      if (!receipt || !hub.receipts.sourceCurrent(receipt, destination)) continue
      hub.receipts.withdraw(receipt.qid)
      hub.outbox.announce('queue', hub.outbox.waitingCount())
    }
  }

  /** Says why a row can't be believed; nothing when it can. */
  const refusal = (row: ReceiptRow, { item, receipt }: Known, destination: string): string | undefined => {
    if ((item ?? receipt)?.type !== row.type) return '电脑业务回执与本机登记类型不一致，原件已保留'
    const committed = row.state === 'committed'
    if (committed && !isProven(row)) return '电脑业务回执缺少原账读回证明，原件已保留'
    if (row.state !== 'failed' && item && !hub.outbox.acknowledged(item, row, destination)) {
      return '电脑有同号记录，但尚未确认收到本机这份。请按原号补传，仍有冲突时请在原电脑核对'
    }
    if (!committed) return undefined
    if (row.type === 'classscore') {
      const expected = item ? classscoreBusinessId(item) : receipt?.businessId
      if (row.businessId === expected || (!item && !expected)) return undefined
      return '电脑返回的随堂成绩编号不一致，记录仍保留，请在原电脑查看'
    }
    const inApp = hub.surroundings.insideApp() && RULED_IN_APP.includes(row.type)
    if (!item || !(inApp || RULED_ALWAYS.includes(row.type))) return undefined
    if (validBusinessId(item, row.businessId, hub.receipts.get(row.qid))) return undefined
    return row.type === 'todo_complete'
      ? '电脑返回的待办完成编号与原件不一致，原件已保留'
      : '电脑返回的业务编号与原件不一致，原件已保留'
  }

  /**
   * Rows of booked records that are still here are stored as these leave. The others follow: on a full phone only
   * booked records make room, perhaps not before a later question. So what keeps the others out is returned.
   */
  const takeIn = async (
    rows: readonly ReceiptRow[],
    news: ReadonlyMap<ReceiptRow, Known>,
    destination: string,
    operation: PairOperation,
  ): Promise<unknown> => {
    const confirmed: { item: QueueItem; receipt: BusinessReceipt }[] = []
    const others: ReceiptRow[] = []
    const pause = pauses(env.clock)
    for (const row of rows) {
      const own = news.get(row)
      if (!own) continue
      const { item } = own
      if (row.state !== 'committed' || !item) {
        others.push(row)
        continue
      }
      await pause()
      await hub.epochs.confirm(operation)
      const receipt = hub.receipts.prepare(row, operation.scope, destination) ?? hub.receipts.get(row.qid)
      if (receipt) confirmed.push({ item, receipt })
    }
    for (const some of inGroups(confirmed, SETTLED_AT_ONCE)) {
      await pause()
      await hub.outbox.settle(some, operation)
    }
    try {
      for (const row of others) {
        await pause()
        await hub.epochs.confirm(operation)
        hub.receipts.save(row, operation.scope, destination)
      }
      return undefined
    } catch (error) {
      return error
    }
  }

  /** The computer has spoken of records: it is there, and lists may have changed. */
  const tell = (rows: readonly ReceiptRow[], operation: PairOperation) => {
    const current = hub.transport.networkPairCurrent() && hub.epochs.holds(operation)
    const settled = rows.some(({ state }) => RECEIPT_STATES.includes(state))
    if (hub.surroundings.insideApp() && current && settled) hub.connection.set('connected')
    hub.outbox.announce('receipt', rows.length)
  }

  /** What the computer has not booked yet, as far as the phone knows. */
  const openNumbers = rememberWhile(
    () => [hub.connection.destination(), hub.receipts.live(), hub.outbox.read()],
    () => {
      const destination = hub.connection.destination()
      const open = hub.receipts.live().filter(({ state }) => state !== 'committed')
      const here = [...open, ...hub.outbox.read()].filter((record) => record.destination === destination)
      return destination === 'local' ? [] : [...new Set(here.map(({ qid }) => qid))]
    },
  )

  const refreshAll = async (): Promise<ReceiptRow[]> => {
    const operation = hub.epochs.snapshot()
    const destination = hub.connection.destination()
    await hub.receipts.load()
    await hub.epochs.confirm(operation)
    const qids = openNumbers()
    const rows: ReceiptRow[] = []
    let refused = 0
    let failure: unknown
    try {
      if (qids.length > 0) await hub.transport.ensureNetworkPairVerified()
      // One group after the other: the page draws in between, and a silent computer is asked only once.
      for (const group of inGroups(qids, AT_ONCE)) {
        await hub.epochs.confirm(operation)
        const answer = await ask(group, destination, operation)
        rows.push(...answer.accepted)
        refused += answer.refused.size
        failure ??= answer.failure
      }
      if (failure) throw failure
    } finally {
      if (rows.length > 0) tell(rows, operation)
    }
    const changed = refused !== invalid.n
    invalid = { n: refused, scope: operation.scope, destination }
    if (changed) hub.outbox.announce('receipt-invalid', refused)
    return rows
  }

  return {
    async refresh(given) {
      await admitTeacher(hub)
      const operation = hub.epochs.snapshot()
      const destination = hub.connection.destination()
      const qids = given
        .map(String)
        .filter((qid) => qid)
        .slice(0, AT_ONCE)
      if (qids.length === 0 || destination === 'local') return []
      await hub.transport.ensureNetworkPairVerified()
      await hub.epochs.confirm(operation)
      const isHere = (qid: string) =>
        [hub.outbox.find(qid), hub.receipts.peek(qid)].some((record) => record?.destination === destination)
      const { accepted, refused, failure } = await ask(qids.filter(isHere), destination, operation)
      if (failure) throw failure
      tell(accepted, operation)
      const [reason] = refused.values()
      if (reason) throw new HubError(reason, { invalidReceipts: refused.size, receipts: accepted })
      return accepted
    },

    async knownThere(qid) {
      const rows = await askReceipts(hub, [qid])
      if (!rows) throw new HubError('电脑暂时答不出这条记录的情况，请稍后再试；原件仍保留')
      return rows.some((row) => row.qid === qid && row.state !== 'failed')
    },

    async refreshKnown() {
      // The start fails where nobody's records may be touched; whoever asks must know that.
      hub.epochs.snapshot()
      hub.connection.destination()
      running ??= refreshAll()
        .catch(() => [])
        .finally(() => {
          running = undefined
        })
      return running
    },

    invalidCount() {
      const current =
        invalid.scope === hub.scope.stored() && invalid.destination === hub.connection.destination()
      return current ? invalid.n : 0
    },
  }
}

/** Nothing when the reply has no list: the computer has not said what it knows. */
async function askReceipts(
  hub: Pick<HubServices, 'transport'>,
  qids: readonly string[],
): Promise<ReceiptRow[] | undefined> {
  const query = encodeURIComponent(qids.join(','))
  const headers = hub.transport.authHeaders()
  const reply = await hub.transport.fetchJSON(`/__pe/hub/receipts?qid=${query}`, { headers })
  const rows = (reply as { receipts?: unknown } | null)?.receipts
  const isRow = (row: unknown): row is ReceiptRow => typeof row === 'object' && row !== null && 'qid' in row
  return Array.isArray(rows) ? rows.filter(isRow).map(withPlainReason) : undefined
}
