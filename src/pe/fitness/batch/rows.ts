import type { FitnessRecord } from '../record.ts'
import { strip } from '../sheets/cell-text.ts'

const STATISTICS =
  /平均|均值|最高|最低|合计|总计|总和|标准差|中位数|众数|汇总|小计|及格率|优良率|优秀率|满分率|缺测率|参测率|合格率/
const GROUPS = /^(全班|全年级|全组|年级|小组|班级|男生|女生|男|女)$/

/** Whether a name cell names a row of statistics and not a student. */
export function isStatRowName(cell: unknown): boolean {
  const name = strip(cell)
  return STATISTICS.test(name) || GROUPS.test(name)
}

/** Separates the rows of statistics that a file carries among its students. */
export function splitStatRows<T extends FitnessRecord | null | undefined>(
  records: readonly T[],
): { keep: T[]; stat: T[] } {
  const isStat = (record: T) => isStatRowName(record?.match?.name)
  return { keep: records.filter((record) => !isStat(record)), stat: records.filter(isStat) }
}

interface Voidable {
  _voidedAt?: string
}

/** The rows that were not voided; nothing for anything but a list. */
export function visibleRows<T extends Voidable | null | undefined>(
  rows: readonly T[] | null | undefined,
): T[] {
  return Array.isArray(rows) ? rows.filter((row) => !row?._voidedAt) : []
}

/** Voids, in place, the rows that the predicate accepts and gives their number; voided ones stay as they are. */
export function markVoided<T extends Voidable>(
  rows: readonly (T | null | undefined)[] | null | undefined,
  accepts: (row: T) => boolean,
  now = new Date(),
): number {
  if (!Array.isArray(rows)) return 0
  const voided = rows.filter((row) => row && !row._voidedAt && accepts(row))
  for (const row of voided) row._voidedAt = now.toISOString()
  return voided.length
}
