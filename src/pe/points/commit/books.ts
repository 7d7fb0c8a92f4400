import { mapsIn } from '../../../kit/plain-data.ts'
import { isLinkedTo, type PointsLedgerRecord, reverses, rowsWithId, type StoredRow } from '../ledger.ts'
import type { ReadableStorage } from '../storage.ts'
import { type GroupLedger, type GroupLedgerRecord, hubGroupLedger } from './group-ledger.ts'

/** A window, as far as its named locks go. */
export interface LockHost {
  navigator?: {
    locks?: { request<T>(name: string, options: { mode: 'exclusive' }, work: () => Promise<T>): Promise<T> }
  }
}

/** How the computer lets a commit reach its two ledgers. Each may be awaited, and what it throws ends the commit. */
export interface PointsBooks {
  readPersonal(): readonly StoredRow[] | Promise<readonly StoredRow[]>
  /** A reversal comes with the stored row that it reverses. */
  writePersonal(row: PointsLedgerRecord, reversed?: StoredRow): unknown
  validatePersonal?(row: PointsLedgerRecord): unknown
  /** Holds the group ledger. */
  storage: ReadableStorage
  writeGroup(row: GroupLedgerRecord): unknown
  validateGroup?(row: GroupLedgerRecord): unknown
}

/** Both ledgers at one moment. An id lives in one of them only. */
export interface Ledgers {
  personal: StoredRow[]
  groups: GroupLedger
}

const LEDGER_LOCK = 'pe-hub-points-ledger-v1'

/** Runs work under the lock that all windows share. Without named locks it refuses: nothing runs unguarded. */
export function ledgerLock(host: LockHost | undefined, refusal: string) {
  const locks = host?.navigator?.locks
  if (typeof locks?.request !== 'function') throw new Error(refusal)
  return <T>(work: () => Promise<T>) => locks.request(LEDGER_LOCK, { mode: 'exclusive' }, work)
}

export async function readLedgers(books: PointsBooks): Promise<Ledgers> {
  return { personal: mapsIn(await books.readPersonal()), groups: hubGroupLedger(books.storage) }
}

/** The rows with an id, in the ledger where it belongs and in the other one. */
export function findId({ personal, groups }: Ledgers, pointId: string, ofGroup: boolean) {
  const [own, other] = ofGroup ? [groups.rows, personal] : [personal, groups.rows]
  return { own: rowsWithId<StoredRow>(own, pointId), other: rowsWithId<StoredRow>(other, pointId) }
}

/** Whether a row with this id was reversed or deleted, and so must never be booked again. */
export function isTakenBack({ personal, groups }: Ledgers, pointId: string): boolean {
  return (
    personal.some((row) => reverses(row, pointId)) ||
    groups.deleted.has(pointId) ||
    groups.rows.some((row) => isLinkedTo(row, pointId))
  )
}
