import { type PointsLedgerRecord, rowsWithId } from '../ledger.ts'
import type { BatchRows, Forms } from './batch-rows.ts'
import { findId, isTakenBack, type Ledgers, type PointsBooks, readLedgers } from './books.ts'
import { type GroupLedgerRecord, hubGroupLedger } from './group-ledger.ts'
import { isGroupRow, isStoredAs, type WantedRow } from './same-row.ts'

/** Refuses a batch in which two rows have one id, as ids that the sender gave to group rows may. */
export function requireDistinctIds({ personal, groups }: BatchRows): void {
  const ids = [...personal, ...groups].map(({ current }) => current.point_id)
  if (new Set(ids).size < ids.length) throw new Error('原积分批次有重复记录编号，请保留原件核对')
}

/**
 * Writes the rows of a batch that are missing, and reads all of them back; for the holder of the ledger lock.
 * No write is undone: a batch that was cut off is completed by its resend.
 */
export async function bookBatch(batch: BatchRows, books: PointsBooks): Promise<void> {
  const before = await readLedgers(books)
  const form = storedForm(batch, before)
  const personal = inForm(batch.personal, form)
  const groups = inForm(batch.groups, form)

  const missingPersonal = await missingRows(personal, before, (row) => books.validatePersonal?.(row))
  const missingGroups = await missingRows(groups, before, (row) => books.validateGroup?.(row))
  for (const row of missingPersonal) await books.writePersonal(row)
  for (const row of missingGroups) await writeGroupOnce(row, before, books)

  const after = await readLedgers(books)
  if ([...personal, ...groups].some((row) => standingOf(row, after) !== 'stored')) {
    throw new Error('积分保存后原账完整读回不一致，原批次保留待核对')
  }
}

type Form = keyof Forms<unknown>

/** The form in which the students' rows of this batch were begun. */
function storedForm({ personal }: BatchRows, ledgers: Ledgers): Form {
  const found = new Set(personal.flatMap((forms) => formOf(forms, ledgers) ?? []))
  if (found.size > 1) throw new Error('原积分批次混用不同历史口径，请保留原件核对')
  return found.has('earlier') ? 'earlier' : 'current'
}

function formOf({ current, earlier }: Forms<PointsLedgerRecord>, ledgers: Ledgers): Form | undefined {
  const [stored, double] = rowsWithId(ledgers.personal, current.point_id)
  if (!stored || double) return undefined
  if (isStoredAs(stored, current)) return 'current'
  if (earlier && isStoredAs(stored, earlier)) return 'earlier'
  throw conflictOver(current)
}

function inForm<Row>(rows: readonly Forms<Row>[], form: Form): Row[] {
  return rows.map(({ [form]: row }) => {
    if (!row) throw new Error('旧宠物积分批次缺少原时间，保留原件核对')
    return row
  })
}

async function missingRows<Row extends WantedRow>(
  rows: readonly Row[],
  ledgers: Ledgers,
  validate: (row: Row) => unknown,
): Promise<Row[]> {
  const missing: Row[] = []
  for (const row of rows) {
    const standing = standingOf(row, ledgers)
    if (standing === 'conflict') throw conflictOver(row)
    if (standing === 'stored') continue
    await validate(row)
    missing.push(row)
  }
  return missing
}

/** Not everything that changes the group ledger holds the lock, so it is read again before each write. */
async function writeGroupOnce(row: GroupLedgerRecord, before: Ledgers, books: PointsBooks): Promise<void> {
  const standing = standingOf(row, { ...before, groups: hubGroupLedger(books.storage) })
  if (standing === 'conflict') throw new Error('同编号小组积分写入前已变化或撤销，请核对原账')
  if (standing === 'missing') await books.writeGroup(row)
}

function standingOf(row: WantedRow, ledgers: Ledgers): 'missing' | 'stored' | 'conflict' {
  const { own, other } = findId(ledgers, row.point_id, isGroupRow(row))
  if (other.length || own.length > 1 || isTakenBack(ledgers, row.point_id)) return 'conflict'
  if (!own[0]) return 'missing'
  return isStoredAs(own[0], row) ? 'stored' : 'conflict'
}

function conflictOver(row: WantedRow): Error {
  const ledger = isGroupRow(row) ? '同编号小组积分原账冲突或已撤销：' : '同编号个人积分原账冲突或已撤销：'
  return new Error(`${ledger}${row.point_id}，请在电脑核对`)
}
