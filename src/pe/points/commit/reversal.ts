/*
 * Checks a phone's request to take back one booked row and books the opposite row once.
 * hubReversalBatch needs no ledger: it rebuilds the original from the payload repeated in the
 * message. bookReversal then finds the stored row, validates, writes and reads back, all under a
 * lock that its caller holds. isBooked is the test before the write, after a failed write and at
 * the end, so the ledger decides and not the writer's answer.
 */
import { type Fields, fieldsOf, isPlainObject, trimmed } from '../../../kit/plain-data.ts'
import {
  recordSignature,
  reversalId,
  reverses,
  rowsWithId,
  type StoredRow,
  undoRecord,
  undoStatus,
} from '../ledger.ts'
import { saveFailure } from '../save-failure.ts'
import { hubPointsRows, isCanonicalTime, isSid } from './batch-rows.ts'
import { findId, type Ledgers, type PointsBooks, readLedgers } from './books.ts'
import { groupReversalRow } from './group-ledger.ts'
import { isGroupRow, isStoredAs, type WantedRow } from './same-row.ts'

/** What a phone asks to have reversed. */
export interface Reversal {
  sid: string
  at: string
  /** The one row of the reversed batch, as that batch was booked. */
  original: WantedRow
}

interface Pair {
  stored: StoredRow
  counterpart: WantedRow
}

/**
 * Must agree between the reversal and the batch it repeats; a member absent from both agrees.
 */
const REPEATED_MEMBERS = ['className', 'classId', 'peClassId', 'date']

/** Reads a reversal message, or refuses it. */
export function hubReversalBatch(message: Fields, classId: string): Reversal {
  const sid = trimmed(message['sid'])
  const { originalSid, originalPointId, scope, originalPayload, at } = fieldsOf(message['reversal'])
  const reversedSid = trimmed(originalSid)
  const linked =
    isSid(sid) &&
    isSid(reversedSid) &&
    sid !== reversedSid &&
    !('rows' in message || 'groupRows' in message) &&
    isPlainObject(originalPayload) &&
    trimmed(originalPayload['sid']) === reversedSid &&
    REPEATED_MEMBERS.every((member) => trimmed(message[member]) === trimmed(originalPayload[member]))
  if (!linked || !trimmed(originalPointId) || !trimmed(scope) || !isCanonicalTime(at)) {
    throw new Error('手机撤销缺少可核对的原积分关联，请保留原件')
  }
  const { personal, groups } = hubPointsRows(originalPayload, classId)
  // Exactly one row may come out, and its delta may not be 0, as there would be nothing to take
  // back.
  const [original, second] = [...personal, ...groups].map(({ current }) => current)
  if (
    !original?.delta ||
    second ||
    original.point_id !== trimmed(originalPointId) ||
    original.scope !== trimmed(scope)
  ) {
    throw new Error('手机撤销只允许关联一条完整原积分，请保留原件')
  }
  return { sid, at, original }
}

/** Writes the reversal unless this very one is there, and reads it back; for the holder of the ledger lock. */
export async function bookReversal(reversal: Reversal, books: PointsBooks): Promise<void> {
  const before = await readLedgers(books)
  const pair = pairFor(reversal, before)
  // A resend ends here, before validation, which could object to points that are already reversed.
  if (isBooked(pair, before)) return

  await validate(reversal.original, pair.stored, before, books)
  try {
    await write(pair, books)
  } catch (error) {
    // A writer may fail after its write, in its own read-back.
    const written = await readLedgers(books)
      .then((ledgers) => isBooked(pair, ledgers))
      .catch(() => false)
    // A read that fails or refuses also counts as not written, so the writer's own error is the
    // one reported.
    if (!written) throw error
  }
  try {
    if (!isBooked(pair, await readLedgers(books))) throw new Error('撤销写后未能读回原账，请保留原件核对')
  } catch (error) {
    // Here the writer has returned or its row has been seen, so the failure is marked as coming
    // after the commit.
    throw saveFailure(error, true)
  }
}

/** The stored row that the message means, and the row that reverses it. */
function pairFor({ sid, at, original }: Reversal, ledgers: Ledgers): Pair {
  const id = original.point_id
  const { own, other } = findId(ledgers, id, isGroupRow(original))
  const [stored] = own
  if (!stored || own.length > 1 || other.length)
    throw new Error('撤销所指原积分不存在或编号冲突，请在电脑核对')
  if (!isStoredAs(stored, original)) throw new Error('撤销所指原积分的班级、对象或分值不一致，请在电脑核对')
  // For a personal row this finds nothing, because an id present in the other ledger was refused
  // above.
  const [award] = rowsWithId(ledgers.groups.rows, id)
  if (award && !award.mobile_original_sid) throw new Error('原小组积分缺少可核对的发送关联，请在电脑核对')
  if (ledgers.groups.deleted.has(id)) throw new Error('原小组积分已删除，撤销不能再扣分')
  // One sid may serve one reversal. The row under this id's own reversal id is exempt, or a resend
  // would be refused.
  if (allRows(ledgers).some((row) => row.mobile_reversal_sid === sid && row.point_id !== reversalId(id))) {
    throw new Error('这次撤销编号已关联其他积分，请保留原件核对')
  }
  // The time comes from the message and not from the clock, so a resend builds the same
  // counterpart to compare with.
  const counterpart = award ? groupReversalRow(award, at) : { ...undoRecord(stored), at }
  return { stored, counterpart: { ...counterpart, mobile_reversal_sid: sid } }
}

/** Whether the ledgers hold this very reversal; refuses when they hold another one, or no longer the same row. */
function isBooked({ stored, counterpart }: Pair, ledgers: Ledgers): boolean {
  const id = trimmed(stored.point_id)
  const ofGroup = isGroupRow(counterpart)
  const originals = findId(ledgers, id, ofGroup)
  // Checked on every call, so a change to the original during the write is noticed at the
  // read-back.
  if (!isJust(originals.own, stored) || originals.other.length || ledgers.groups.deleted.has(id)) {
    throw new Error('撤销原笔已变化，原账保留待核对，勿重复扣分')
  }
  // Searches by what a row reverses and not by its id, so a reversal booked under another id is
  // found too.
  const reversals = allRows(ledgers).filter((row) => reverses(row, id))
  if (!reversals.length) return false
  // For a reversal of 2 points, one matching row of -2 gives true; a second row, or one with
  // another signature, is refused.
  if (reversals.length === 1 && isJust(findId(ledgers, counterpart.point_id, ofGroup).own, counterpart))
    return true
  throw new Error('这条积分已由电脑或另一操作撤销，不能再次扣分')
}

function validate(original: WantedRow, stored: StoredRow, ledgers: Ledgers, books: PointsBooks): unknown {
  if (isGroupRow(original)) return books.validateGroup?.(original)
  // Group rows have returned above; undoStatus judges personal rows against the ledger read before
  // the write.
  const objection = undoStatus(ledgers.personal, stored)
  if (objection) throw new Error(objection)
  return books.validatePersonal?.(original)
}

function write({ stored, counterpart }: Pair, books: PointsBooks): unknown {
  return isGroupRow(counterpart) ? books.writeGroup(counterpart) : books.writePersonal(counterpart, stored)
}

function allRows({ personal, groups }: Ledgers): StoredRow[] {
  return [...personal, ...groups.rows]
}

function isJust([found, second]: readonly StoredRow[], expected: StoredRow): boolean {
  // Needs exactly one row with an equal signature; none or two give false.
  return found !== undefined && !second && recordSignature(found) === recordSignature(expected)
}
