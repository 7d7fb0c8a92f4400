/*
 * Keeps one JSON text per record number with the computer's latest word, and parsed copies of
 * those likely to be needed. The callback given to `createStoredTexts` brings both maps, `live`
 * and `whole`, in line with a changed text, so nothing else edits them singly. A new row passes
 * through `prepare`, which weighs it against the earlier receipt and the queued record, and then
 * `write`; `save` does both. Both maps mix accounts, so lists and single lookups are narrowed to
 * the current one when they are read.
 */
import type { Env } from '../../../../../kit/env/env.ts'
import { asMap, parseJson } from '../../../../../kit/plain-data.ts'
import { rememberWhile } from '../../../../../kit/remember-last.ts'
import { byCodeUnits } from '../../../../../kit/text/by-code-units.ts'
import { inSteps } from '../../../../../kit/time/in-steps.ts'
import { HubError } from '../../hub-error.ts'
import type { HubServices } from '../../hub-services.ts'
import { sameComputer } from '../../link/proof/computer-identity.ts'
import type { BusinessReceipt, Payload, QueueItem, ReceiptRow, RecordContext } from '../../records.ts'
import type { ReceiptStore } from '../services.ts'
import { createStoredTexts } from '../storage/stored-texts.ts'
import { withPlainReason } from './rules.ts'

/**
 * Receipts already on the phone are found under this prefix alone; with another one, `isForgotten`
 * would no longer see them either.
 */
export const RECEIPT_PREFIX = 'pe-m-business-receipt:'
/**
 * Excludes the comma, among others, which separates the numbers in a question to the computer.
 */
export const RECORD_NUMBER = /^[A-Za-z0-9._:-]{1,160}$/

/** How many receipts a full phone gives up at a time. */
const DROP_AT_ONCE = 200

/** Members in which the phone's word counts, whatever the computer puts there. */
const PHONES_OWN: ReadonlySet<string> = new Set([
  'awaitingLocalAck',
  'ownerScope',
  'destination',
  'updatedAt',
  'recordContext',
  'computerIdentity',
])

type Deps = Pick<HubServices, 'surroundings' | 'scope' | 'pairs' | 'outbox' | 'contexts' | 'room'>

/**
 * The computer's word on each record. Thousands of settled receipts stay texts; only those that somebody may
 * still ask for are kept read.
 */
export function createReceiptStore(env: Pick<Env, 'local' | 'page' | 'clock'>, hub: Deps): ReceiptStore {
  const live = new Map<string, BusinessReceipt>()
  /** All of them, read when somebody first opens the whole list, the last changed at the end. */
  let whole: Map<string, BusinessReceipt> | undefined
  // Deleting first matters: setting a key that a Map still holds would leave it in its old place,
  // while `whole` keeps the last changed at the end. A removed or unreadable text ends up in
  // neither map.
  const texts = createStoredTexts(env, RECEIPT_PREFIX, (qid, text) => {
    live.delete(qid)
    whole?.delete(qid)
    // Until the whole list has been opened, settled receipts are not even parsed here.
    if (text === null || !(whole || staysInteresting(text))) return
    const receipt = readReceipt(text)
    if (!receipt) return
    if (staysInteresting(text)) live.set(qid, receipt)
    whole?.set(qid, receipt)
  })
  const now = () => new Date(env.clock.now()).toISOString()
  const mine = (receipt: BusinessReceipt | undefined | null) =>
    receipt && receipt.ownerScope === hub.scope.stored() ? receipt : null
  const read = (qid: string, parse = readReceipt) => {
    const text = texts.get(qid)
    return live.get(qid) ?? whole?.get(qid) ?? (text === undefined ? undefined : parse(text))
  }
  const ofAccount = (receipts: BusinessReceipt[]) => {
    const scope = hub.scope.stored()
    return receipts.filter((receipt) => receipt.ownerScope === scope)
  }
  // Sorts in place, so it needs an array of its own, which the filter in `ofAccount` provides. ISO
  // times in UTC sort correctly as plain text.
  const newestFirst = (receipts: BusinessReceipt[]) =>
    receipts.sort((one, other) => byCodeUnits(other.updatedAt, one.updatedAt))

  // The account is part of the key: a switch changes no text, yet must change the list.
  const liveOfAccount = rememberWhile(
    () => [hub.scope.stored(), texts.version()],
    () => newestFirst(ofAccount([...live.values()])),
  )

  const readWhole = (parse = readReceipt) => {
    const all = [...texts.ids()].flatMap((qid) => {
      const receipt = read(qid, parse)
      return receipt ? [[qid, receipt] as const] : []
    })
    return new Map(all.sort(([, one], [, other]) => byCodeUnits(one.updatedAt, other.updatedAt)))
  }

  const store: ReceiptStore = {
    load: texts.load,
    async loadAll() {
      await texts.load()
      if (whole) return
      // By their texts: what changes meanwhile is read again.
      const early = new Map<string, BusinessReceipt | undefined>()
      // Results are kept by text, not by number. If a receipt changes between two steps, its new
      // text isn't found in `early` and is parsed afresh.
      await inSteps(env.clock, [...texts.ids()], (qid) => {
        const text = texts.get(qid)
        if (text !== undefined) early.set(text, readReceipt(text))
      })
      // `all` may have built the list during the steps; that one has been kept up to date and
      // stays.
      whole ??= readWhole((text) => early.get(text) ?? readReceipt(text))
    },
    version: texts.version,
    peek: (qid) => mine(read(qid)),
    get(qid) {
      texts.readNow(qid)
      return mine(read(qid))
    },
    // Counts receipts of every account, unlike `get`, which gives null for those of others.
    isStored: (qid) => texts.readNow(qid) !== null,
    all() {
      whole ??= readWhole()
      texts.ids()
      // Sorting is stable, so reversing first puts the last changed ahead among receipts with
      // equal times.
      return newestFirst(ofAccount([...whole.values()].reverse()))
    },
    live() {
      texts.ids()
      return liveOfAccount()
    },

    // Only members of the row are compared; what the phone alone has stored doesn't make it news.
    // A receipt still awaiting acknowledgement never counts as repeated, so its row goes through
    // the full check.
    repeats(row, scope, destination) {
      const stored = read(row.qid)
      if (stored?.ownerScope !== scope || stored.destination !== destination) return false
      if (stored.awaitingLocalAck) return false
      for (const member in row) {
        const [said, known] = [row[member], stored[member]]
        const same =
          said === known || PHONES_OWN.has(member) || JSON.stringify(said) === JSON.stringify(known)
        if (!same) return false
      }
      return true
    },

    // Stores nothing: undefined means that the stored receipt stands. The caller can thus hand the
    // result to `settle` together with the record.
    prepare(row, scope, destination) {
      if (!row.qid) return undefined
      const earlier = store.get(row.qid)
      // A receipt from another destination doesn't restrict the new state, but its digest and
      // context below still count.
      const here = earlier?.destination === destination ? earlier : undefined
      // Booked is final: a late `hub_received` or `failed` can't undo it.
      if (here?.state === 'committed' && !confirmsAnew(row, here)) return undefined
      // The receipt stays `failed` here; at most it loses `awaitingLocalAck`, once the computer is
      // known to have this record.
      if (here?.state === 'failed' && row.state === 'hub_received') {
        const acknowledged =
          here.awaitingLocalAck && here.type === row.type && store.sourceCurrent(here, destination)
        return acknowledged ? { ...without(here, ['awaitingLocalAck']), updatedAt: now() } : undefined
      }
      const item = hub.outbox.stored(row.qid)
      const requestDigest = row.requestDigest || item?.requestDigest || earlier?.requestDigest
      // With an earlier digest `a`, a row bringing `b` throws. If neither row nor record has one,
      // the earlier digest is taken over and agrees with itself.
      if (earlier?.requestDigest && earlier.requestDigest !== requestDigest) {
        throw new HubError('原批次回执摘要不一致，原件仍保留')
      }
      const ownContext = item?.type === row.type && item.destination === destination
      const unproven = item && row.state === 'failed' && !hub.outbox.acknowledged(item, row, destination)
      // The phone's scope, destination and time come after the row and override it.
      // `recordContext` and `awaitingLocalAck` are removed beforehand, because they may be left
      // out below and the computer's values would then remain.
      return {
        ...without(withPlainReason(row), ['recordContext', 'awaitingLocalAck']),
        ...(unproven && { awaitingLocalAck: true }),
        ownerScope: scope,
        destination,
        updatedAt: now(),
        ...present('recordContext', contextOf(hub, ownContext ? item : undefined, earlier)),
        ...present('requestDigest', requestDigest),
        ...present('computerIdentity', item?.computerIdentity ?? earlier?.computerIdentity),
        ...present('classscoreCancellation', cancellationOf(item) ?? earlier?.classscoreCancellation),
        ...present('todoCompletion', completionOf(item) ?? earlier?.todoCompletion),
      } as BusinessReceipt
    },

    write(receipt) {
      hub.room.writeWithReserve(() => texts.set(receipt.qid, JSON.stringify(receipt)))
    },
    save(row, scope, destination) {
      const receipt = store.prepare(row, scope, destination)
      if (receipt) store.write(receipt)
    },
    withdraw: texts.remove,

    // Tells whether this very receipt is still the stored one, for this account and destination.
    // Inside the app the paired computer must match too.
    sourceCurrent(receipt, destination) {
      if (receipt.ownerScope !== hub.scope.stored() || receipt.destination !== destination) return false
      if (!RECORD_NUMBER.test(receipt.qid)) return false
      if (hub.surroundings.insideApp()) {
        const identity = hub.pairs.computer()?.computerIdentity
        if (!sameComputer(identity, receipt.computerIdentity)) return false
      }
      // Compares whole texts, so a receipt altered in memory, or prepared but not yet written, is
      // not current.
      return texts.readNow(receipt.qid) === JSON.stringify(receipt)
    },

    // Spares live receipts and those whose record is still in the outbox, whatever the account.
    // With 450 to spare, three calls remove 200, 200 and 50, and the fourth returns false.
    dropOldest() {
      const spare = [...texts.ids()]
        .filter((qid) => !live.has(qid) && hub.outbox.stored(qid) === undefined)
        .map((qid) => ({ qid, at: /"updatedAt":"([^"]+)"/.exec(texts.get(qid) ?? '')?.[1] }))
        .filter(({ at }) => at !== undefined)
        .sort((one, other) => byCodeUnits(one.at, other.at))
        .slice(0, DROP_AT_ONCE)
      for (const { qid } of spare) texts.remove(qid)
      return spare.length > 0
    },
  }
  return store
}

/** A record that was changed and transferred again is confirmed as it stands now. */
function confirmsAnew(row: ReceiptRow, earlier: BusinessReceipt): boolean {
  // Fingerprint `f1` followed by `f2` replaces a booked receipt; `f1` again does not. Both sides
  // must be local transfers.
  const transfers = row['localTransfer'] === true && earlier.localTransfer === true
  return transfers && row['sourceFingerprint'] !== earlier.sourceFingerprint
}

/** Not yet committed, or named by another record: the others are history. Quotes inside texts are escaped. */
function staysInteresting(text: string): boolean {
  // Relies on `JSON.stringify` writing no spaces: `"state": "committed"` would count as open.
  return (
    !text.includes('"state":"committed"') ||
    text.includes('"classscoreCancellation":') ||
    text.includes('"todoCompletion":') ||
    text.includes('"localTransfer":')
  )
}

/**
 * Only the outer shape is checked; the cast says nothing about the members.
 */
function readReceipt(text: string): BusinessReceipt | undefined {
  return asMap(parseJson(text)) as BusinessReceipt | undefined
}

function contextOf(
  { contexts }: Pick<HubServices, 'contexts'>,
  item: QueueItem | undefined,
  earlier: BusinessReceipt | null,
): RecordContext | undefined {
  // A page that has just been opened can't tell it anew: it has not read the configuration yet.
  return (item && contexts.ofItem(item)) ?? contexts.clean(earlier?.recordContext) ?? undefined
}

/**
 * Copied into the receipt so that it outlasts the queued record; its presence also keeps the
 * receipt live.
 */
function cancellationOf(item: QueueItem | undefined): Payload | undefined {
  const cancelled = item?.type === 'classscore' ? item.data['cancel_correction'] : undefined
  return typeof cancelled === 'object' && cancelled !== null ? (cancelled as Payload) : undefined
}

function completionOf(item: QueueItem | undefined): BusinessReceipt['todoCompletion'] {
  const { id, version } = item?.type === 'todo_complete' ? item.data : {}
  return id && version ? { id, version } : undefined
}

function without<T extends ReceiptRow>(row: T, members: readonly string[]): T {
  return Object.fromEntries(Object.entries(row).filter(([member]) => !members.includes(member))) as T
}

/**
 * False and 0 are kept; only undefined, null and empty text are left out, so that they don't
 * overwrite a member spread earlier.
 */
function present(member: string, value: unknown): Record<string, unknown> {
  return value === undefined || value === null || value === '' ? {} : { [member]: value }
}
