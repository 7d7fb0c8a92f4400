/*
 * Keeps what phones send in parts until a teacher adopts or discards it. Parts, adoptions and
 * discards are events: each changes the maps in memory and is added to a journal, from which the
 * maps are rebuilt on opening. `stage` checks and collects parts, and the part that completes a
 * transfer also brings its joined content. `adopt` needs that content and books its records
 * through the inbox; `confirmations` and `batches` then report on what was adopted.
 */
import type { ComputerIdentity, InboxItem, OwnerIds } from '../../../src/pe/m/hub/records.ts'
import { openJournal } from '../../common/journal.ts'
import { Refusal } from '../../common/refusal.ts'
import { sha256 } from '../identity/proofs.ts'
import type { Inbox } from '../inbox.ts'
import type { FinalBatch } from '../school/exams.ts'
import type { School } from '../school/school.ts'
import {
  assemble,
  conflict,
  type Part,
  type PhoneRecords,
  readPart,
  type TransferContent,
  type TransferKind,
} from './parts.ts'
import { inSchoolTerms, missingStudents } from './phone-roster.ts'

/** How long a transfer that was cleared away is not taken again. */
const discardRestMs = 10 * 60_000

/** What a phone handed over in parts; nothing of it is in the books before a teacher adopts it. */
export interface Transfer {
  transferId: string
  kind: TransferKind
  received: number
  count: number
  adopted: boolean
  records: number
  students: number
}

/**
 * `content` is present only once all parts are there. `first` supplies the revision and count that
 * later parts have to match.
 */
interface Held {
  kind: TransferKind
  first: Part
  parts: Map<number, Part>
  content?: TransferContent
  adopted: boolean
}

/**
 * The journal holds these events, so a file written earlier is replayed in this shape.
 */
type Event =
  /** The part that completes a transfer comes with what the transfer holds. */
  | { event: 'part'; kind: TransferKind; part: Part; content?: TransferContent | undefined }
  | { event: 'adopted'; transferId: string }
  | { event: 'discarded'; transferId: string; at: number }

export interface StagingWorld {
  owner: OwnerIds
  identity(): ComputerIdentity
  inbox: Inbox
  school: School
  now(): Date
}

export type Staging = ReturnType<typeof openStaging>

/** The staging area of one teacher, kept in `file`. */
export function openStaging(file: string, world: StagingWorld) {
  const transfers = new Map<string, Held>()
  // The time of the last discard for each transfer id, in milliseconds.
  const discarded = new Map<string, number>()
  const journal = openJournal<Event>(file)

  const heldTransfer = (transferId: string): Held => {
    const held = transfers.get(transferId)
    if (!held) throw new Refusal(404, 'TRANSFER_UNKNOWN', '暂存区里没有这批资料')
    return held
  }

  // Makes the change of one event in the maps. It reads no clock and asks nothing of the world, so
  // replaying the journal leads to the same parts and marks.
  const apply = (event: Event) => {
    if (event.event === 'part') {
      const { kind, part, content } = event
      const held: Held = transfers.get(part.transferId) ?? {
        kind,
        first: part,
        parts: new Map(),
        adopted: false,
      }
      held.parts.set(part.index, part)
      if (content) held.content = content
      transfers.set(part.transferId, held)
    }
    if (event.event === 'adopted') heldTransfer(event.transferId).adopted = true
    if (event.event === 'discarded') {
      transfers.delete(event.transferId)
      discarded.set(event.transferId, event.at)
    }
  }

  const happen = (event: Event) => {
    // The change comes first: if it throws, the event does not reach the journal.
    apply(event)
    journal.add(event)
  }

  // Past events are only applied; passing them to `happen` would write them a second time.
  for (const event of journal.past) apply(event)

  // Decides whether a part may be added, before anything is stored: the owner must match, the
  // transfer must not have been cleared just now, and the part must agree with those already held.
  const mayJoin = (part: Part) => {
    const { accountId, workspaceId } = world.owner
    if (part.owner.accountId !== accountId || part.owner.workspaceId !== workspaceId) {
      throw conflict('资料不属于电脑上登录的教师账号和学校')
    }
    const clearedAt = discarded.get(part.transferId)
    // A transfer cleared at 10:00 is refused until 10:10, and from that moment it is taken as a
    // new one.
    if (clearedAt !== undefined && world.now().getTime() < clearedAt + discardRestMs) {
      throw new Refusal(409, 'LOCAL_TRANSFER_DISCARDED', '这批资料刚在电脑清理')
    }
    const held = transfers.get(part.transferId)
    const known = held?.parts.get(part.index)
    // The same part may come again with the same digest, so a phone can repeat a request. Another
    // revision or count under the same transfer id is refused.
    if (
      (held && (held.first.revision !== part.revision || held.first.count !== part.count)) ||
      (known && known.partDigest !== part.partDigest)
    ) {
      throw conflict('分片与已收到的不一致')
    }
  }

  const contentOf = async (kind: TransferKind, parts: readonly Part[]): Promise<TransferContent> => {
    const content = await assemble(kind, parts, ownerIds(world.owner))
    // Identities are compared as JSON text, so the order of their members counts too. Only points
    // records that name an original computer are tested.
    const own = JSON.stringify(world.identity())
    const foreign = content.records?.entries.some(
      ({ type, originalComputerIdentity: original }) =>
        type === 'points' && original && JSON.stringify(original) !== own,
    )
    if (foreign) {
      throw new Refusal(409, 'LOCAL_TRANSFER_ORIGINAL_COMPUTER_REQUIRED', '这份积分原件属于另一台电脑')
    }
    return content
  }

  // An item whose qid the inbox already lists is not taken again but is still accepted, so
  // repeating an adoption adds no second item.
  const book = async (item: InboxItem) => {
    if (!world.inbox.records().some(({ qid }) => qid === item.qid)) world.inbox.take([item])
    await world.inbox.accept(item.qid)
  }

  return {
    /** Takes one part and says how much of its transfer has arrived. */
    async stage(kind: TransferKind, body: unknown) {
      const part = readPart(body)
      mayJoin(part)
      const earlier = transfers.get(part.transferId)?.parts
      // The new part goes into a copy of the map, so the held transfer stays as it was if the
      // content is refused.
      const all = [...new Map(earlier).set(part.index, part).values()]
      // The content is joined before the last part is recorded. If that fails, the part is not
      // kept, and the transfer stays incomplete.
      const content = all.length === part.count ? await contentOf(kind, all) : undefined
      // A repeated part writes no event, but it still gets the full answer below.
      if (!earlier?.has(part.index)) happen({ event: 'part', kind, part, content })

      const held = heldTransfer(part.transferId)
      // The transfers stand in the order in which phones last sent them.
      transfers.delete(part.transferId)
      // A `Map` lists keys in the order they were set, so deleting and setting moves this transfer
      // to the end. `confirmations` relies on that to find the last transfer of a record.
      transfers.set(part.transferId, held)
      const { parts, adopted } = held
      const { transferId, revision, count } = part
      const progress = {
        ok: true,
        transferId,
        revision,
        count,
        received: parts.size,
        complete: parts.size === count,
      }
      // For records the answer says only that they are staged, even after adoption; their proof
      // comes from `confirmations`.
      if (kind === 'records') {
        return { ...progress, state: 'desktop-staged', stagedOnly: true, businessCommitted: false }
      }
      // The batch id is what stands before the last colon: `a:b:c` gives `a:b`.
      const batchId = transferId.slice(0, transferId.lastIndexOf(':'))
      const receipt = {
        state: 'committed',
        readback: true,
        transferId,
        batchId,
        revision,
        businessId: batchNumber(part),
        owner: ownerIds(world.owner),
      }
      // The receipt is sent only after adoption, so a phone gets it by sending a part again.
      return { ...progress, batchId, ...(adopted && { receipt }) }
    },

    // The counts of records and students stay 0 until the last part has brought the content.
    transfers: (): Transfer[] =>
      [...transfers.values()].map(({ kind, first, parts, adopted, content }) => ({
        transferId: first.transferId,
        kind,
        received: parts.size,
        count: first.count,
        adopted,
        records: content?.records?.entries.length ?? 0,
        students: (content?.records?.roster ?? content?.batch?.students ?? []).length,
      })),

    /** A teacher has looked through a transfer and saves it: its records go into the books. */
    async adopt(transferId: string) {
      const { content } = heldTransfer(transferId)
      if (!content) throw new Refusal(409, 'TRANSFER_INCOMPLETE', '这批资料还没收齐')
      const { roster = [], entries = [] } = content.records ?? {}
      // Students the school lacks are booked first. `inSchoolTerms` looks at the school anew for
      // each entry, so it can find those whom this booking has added.
      for (const [at, data] of missingStudents(world.school, roster).entries()) {
        await book({ qid: `${transferId}-roster-${at}`, type: 'roster', data })
      }
      for (const { qid, type, data } of entries) {
        await book({ qid, type, data: inSchoolTerms(world.school, roster, data) })
      }
      // Marked only when all bookings have succeeded. If one throws, the transfer stays open and
      // can be adopted again. A batch has no entries, so this mark alone makes it appear in
      // `batches`.
      happen({ event: 'adopted', transferId })
    },

    discard(transferId: string) {
      // Called for its refusal: an unknown id throws here and leaves no event.
      heldTransfer(transferId)
      happen({ event: 'discarded', transferId, at: world.now().getTime() })
    },

    /** The proof, record by record, that what was handed over is in the books: one for each, of its last transfer. */
    confirmations(qids: readonly string[]) {
      const booked = new Map(world.inbox.records().map((record) => [record.qid, record.businessId]))
      const entries = [...transfers.values()].flatMap(({ adopted, content, first }) =>
        (content?.records?.entries ?? [])
          .filter(({ qid }) => qids.includes(qid))
          .map((entry) => ({ entry, first, adopted, digest: sourceDigest(entry) })),
      )
      // A record counts as saved when an adopted transfer held the same content. If a phone sends
      // it again in a new transfer, it is confirmed at once, under the new transfer's id; if its
      // data has changed, the digest differs and that version is not confirmed.
      const saved = new Set(entries.filter(({ adopted }) => adopted).map(({ digest }) => digest))
      const rows = entries
        .filter(({ digest }) => saved.has(digest))
        .map(({ entry, first, digest }) => ({
          qid: entry.qid,
          type: entry.type,
          state: 'committed',
          readback: true,
          businessCommitted: true,
          teacherConfirmed: true,
          businessId: booked.get(entry.qid),
          ...(entry.recoveryMode && { originalComputerConfirmed: true }),
          mappingDigest: sha256(JSON.stringify(entry.data)),
          sourceDigest: digest,
          owner: ownerIds(world.owner),
          transferId: first.transferId,
          revision: first.revision,
        }))
      // Later rows replace earlier ones with the same qid, which leaves the row of the transfer
      // sent last.
      return [...new Map(rows.map((row) => [row.qid, row])).values()]
    },

    /** Term-end batches made on a phone and adopted here. */
    batches: (): FinalBatch[] =>
      [...transfers.values()].flatMap(({ adopted, content, first }) =>
        adopted && content?.batch
          ? [
              {
                id: batchNumber(first),
                name: content.batch.name,
                date: content.batch.date,
                items: content.batch.projects.map(({ name, maxScore, weight }) => ({
                  name,
                  unit: '',
                  criterion: '',
                  maxScore,
                  weight,
                })),
                scheme: content.batch.scheme,
              },
            ]
          : [],
      ),
  }
}

/**
 * The number comes from the revision, which all parts of a transfer share, so the receipt in
 * `stage` and the list in `batches` name a batch alike, whichever part is at hand.
 */
function batchNumber(part: Part): string {
  return `bphone${part.revision.slice(0, 24)}`
}

/**
 * Copies just the two ids, so other members of the given object do not go out with an answer.
 */
function ownerIds({ accountId, workspaceId }: OwnerIds): OwnerIds {
  return { accountId, workspaceId }
}

/**
 * The array fixes the order of the members. Inside `data` the order still counts: the same fields
 * in another order give another digest.
 */
function sourceDigest(entry: PhoneRecords['entries'][number]): string {
  const { qid, type, data, at, originalDestination, recoveryMode, originalComputerIdentity } = entry
  return sha256(
    JSON.stringify([
      qid,
      type,
      data,
      at,
      originalDestination,
      recoveryMode,
      originalComputerIdentity ?? null,
    ]),
  )
}
