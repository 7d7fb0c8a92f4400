/*
 * Saves rows, merges and reversals through `persistRecord` into an in-memory IndexedDB, and
 * compares the outcome with what the ledger then holds. `emptyStore` makes a separate database per
 * call, so no rows leak between cases. Refusals are judged by message and by `pointsCommitted`.
 */
import { IDBFactory } from 'fake-indexeddb'
import { expect, test } from 'vitest'
import { type StoredRow, undoRecord } from '../ledger.ts'
import { persistRecord } from './persist.ts'
import { readRecords } from './read.ts'
import type { ClassroomStore } from './transaction.ts'

const row = { point_id: 'a', class_id: 'c1', student_uid: 's1', rule_id: 'pe_help', delta: 2, count: 1 }
const merged = { ...row, delta: 4, count: 2 }

function emptyStore(): ClassroomStore {
  const opening = new IDBFactory().open('classroom')
  opening.onupgradeneeded = () => opening.result.createObjectStore('points', { keyPath: 'point_id' })
  const opened = new Promise<IDBDatabase>((resolve) => {
    opening.onsuccess = () => resolve(opening.result)
  })
  // One connection serves repeated opens, so the write and its reading back meet the same rows.
  return { open: () => opened }
}

test('a row is saved once, merged into and reversed', async () => {
  const store = emptyStore()
  await persistRecord(store, row)
  expect(await persistRecord(store, row)).toEqual({ rows: [row], record: row, readback: true })
  await persistRecord(store, merged, row)
  // The cursor walks in key order, `a` before `undo-a`, hence 4 before -4.
  const { rows } = await persistRecord(store, undoRecord(merged), merged)
  expect(rows.map(({ delta }) => delta)).toEqual([4, -4])
  // This row equals the stored one and would pass as a harmless repeat; `rejectUndone` is checked
  // before that.
  await expect(persistRecord(store, merged, null, { rejectUndone: true })).rejects.toThrow('原积分编号已撤销')
})

// Third place: the row as the caller saw it. Cases one and four fail before the database is
// opened, the others inside the transaction.
test.each<[string, StoredRow, StoredRow?]>([
  ['归属不完整', { ...row, point_id: 'b', class_id: ' ' }],
  ['已存在不同内容', merged],
  ['同编号原积分已变化', undoRecord(merged), merged],
  ['关联不完整', undoRecord(row)],
  ['原笔归属不一致', { ...merged, student_uid: 's2' }, row],
  ['撤销分值与原笔不一致', { ...undoRecord(row), delta: -1 }, row],
])('refuses with %s and leaves the ledger alone', async (words, record, seen) => {
  const store = emptyStore()
  await persistRecord(store, row)
  await expect(persistRecord(store, record, seen)).rejects.toMatchObject({
    message: expect.stringContaining(words),
    pointsCommitted: false,
  })
  expect(await readRecords(store)).toEqual([row])
})

// Write transactions on one store run in turn, so the second already reads the first one's
// reversal.
test('of two windows that reverse one row, one succeeds', async () => {
  const store = emptyStore()
  await persistRecord(store, row)
  const tries = await Promise.allSettled([1, 2].map(() => persistRecord(store, undoRecord(row), row)))
  expect(tries).toMatchObject([{ status: 'fulfilled' }, { reason: { message: '这条积分已撤销' } }])
})

test('whenever the page changes, the failure tells whether the row is stored', async () => {
  const outcomes = new Set<boolean>()
  // Each round lets one more check pass. With 0 to 2 allowed the write aborts; with 3 to 6 only
  // the reading back fails, after the commit; 7 suffice.
  for (let allowed = 0; ; allowed++) {
    const store = emptyStore()
    let asked = 0
    const failure = await persistRecord(store, row, null, { isCurrent: () => asked++ < allowed }).then(
      () => undefined,
      (error: Error & { pointsCommitted: boolean }) => error,
    )
    if (!failure) break
    expect(failure.message).toContain('页面、账号或班级已变化')
    expect(await readRecords(store)).toEqual(failure.pointsCommitted ? [row] : [])
    outcomes.add(failure.pointsCommitted)
  }
  expect([...outcomes]).toEqual([false, true])
})

test('a transaction that the caller aborts saves nothing', async () => {
  const store = emptyStore()
  // The call at the end passes null, hence the `?.`.
  const saving = persistRecord(store, row, null, { onTransaction: (transaction) => transaction?.abort() })
  await expect(saving).rejects.toMatchObject({ pointsCommitted: false })
  expect(await readRecords(store)).toEqual([])
})
