import type { StoredRow } from '../ledger.ts'
import { type ClassroomStore, type TransactionOptions, visitLedger } from './transaction.ts'

const words = {
  changed: '页面、账号或班级已变化，已取消本次操作',
  cursorFailed: '积分流水读取失败',
  aborted: '积分流水读取事务失败或已中止',
}

/** The whole ledger, out of one transaction that ran to its end. */
export async function readRecords(
  store: ClassroomStore,
  options: TransactionOptions = {},
): Promise<StoredRow[]> {
  const rows = await visitLedger(await store.open(), { mode: 'readonly', words }, options)
  if (options.isCurrent && !options.isCurrent()) throw new Error(words.changed)
  return rows
}
