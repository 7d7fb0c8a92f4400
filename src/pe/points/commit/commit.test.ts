/*
 * Runs whole commits and group undos against two ledgers in memory: an array for personal rows and
 * a JSON string in storage for group rows. Each test takes a fresh computer(), sends messages
 * through its commit and compares what the ledgers then hold. A case that needs a failing or
 * silent writer, a validator or a broken storage replaces that option for one call and leaves the
 * ledgers as they are, so later calls in the same test build on them.
 */
import { expect, test } from 'vitest'
import { lockHost } from '../../../../stand-ins/computer/books/lock-host.ts'
import { type StoredRow, undoRecord } from '../ledger.ts'
import { award, reversalOf, tap } from '../testing/messages.ts'
import { memoryStorage } from '../testing/storage.ts'
import { type CommitOptions, commitHubPoints } from './commit.ts'
import { GROUP_LEDGER_KEY, hubGroupLedger } from './group-ledger.ts'
import { commitGroupUndo } from './group-undo.ts'

const classId = 'c503'
const one = tap('point-1')
/**
 * Two students in one batch, booked as hub-point-1-0 and hub-point-1-1.
 */
const two = tap('point-1', {}, { student_uid: 'stu-50302' })
const group = award('point-1')

function computer() {
  const personal: StoredRow[] = []
  const storage = memoryStorage()
  const groups = () => hubGroupLedger(storage).rows
  const store = (ledger: object) => storage.setItem(GROUP_LEDGER_KEY, JSON.stringify(ledger))
  const host = lockHost()
  const commit = (data: unknown, changes: Partial<CommitOptions> = {}) =>
    commitHubPoints({
      host,
      data,
      classId,
      storage,
      // A copy, so that a ledger already read does not change when a later write pushes a row.
      readPersonal: async () => [...personal],
      writePersonal: async (row) => personal.push(row),
      // Stores the whole group ledger anew, with the earlier rows before the new one, as the real
      // key holds one JSON value.
      writeGroup: async (row) => store({ [classId]: [...groups(), row] }),
      ...changes,
    })
  // Personal rows come first, then group rows, each in the order of writing; a double booking
  // shows as an extra number.
  const deltas = () => [...personal, ...groups()].map(({ delta }) => delta)
  return { personal, groups, storage, store, host, commit, deltas }
}

function fail(): never {
  throw new Error('磁盘已满')
}

test.each([
  ['tap', one],
  ['award', group],
])('a %s and its reversal are each booked once, however often and closely they come', async (_, batch) => {
  const { commit, deltas } = computer()
  const booked = { readback: true, businessId: 'points:point-1' }
  // Both calls start before either has ended. Whichever gets the lock second finds the row stored,
  // writes nothing and still reports success.
  expect(await Promise.all([commit(batch), commit(batch)])).toEqual([booked, booked])
  const reversed = await Promise.all([commit(reversalOf(batch)), commit(reversalOf(batch))])
  expect(reversed.map(({ businessId }) => businessId)).toEqual([
    'points:reverse-point-1',
    'points:reverse-point-1',
  ])
  // A new sid asks for a second reversal of the same points, so it is refused, while a resend
  // under the old sid was accepted.
  await expect(commit(reversalOf(batch, 'reverse-again'))).rejects.toThrow('不能再次扣分')
  await expect(commit(batch)).rejects.toThrow('原账冲突或已撤销')
  expect(deltas()).toEqual([2, -2])
})

test('rows are booked at noon of their day, and a reversal when it was asked for', async () => {
  const { commit, personal, groups } = computer()
  // One batch with both kinds of row. The name comes with a separate accent and outer spaces, and
  // the zero as a string; all three are normalised before booking.
  await commit({ ...group, rows: [{ ...one.rows[0], delta: '0', name: ' Rene\u0301 ' }] })
  // Months count from 0, so this is noon on 2 March in local time.
  const at = new Date(2026, 2, 2, 12).toISOString()
  expect(personal).toMatchObject([
    { point_id: 'hub-point-1-0', student_name: 'René', delta: 0, at, source: '手机' },
  ])
  await commit(reversalOf(group))
  expect(groups()).toMatchObject([
    {
      at,
      member_uids: ['stu-50301', 'stu-50305'],
      note: '手机集体分·雄鹰组',
      mobile_original_sid: 'point-1',
    },
    { at: '2026-03-03T01:00:00.000Z', ref_id: 'hub-group-point-1', mobile_reversal_sid: 'reverse-point-1' },
  ])
})

// Each case holds a part of the expected refusal, the message, and options to replace. With
// validateGroup failing, the personal row of the same batch must stay unwritten too, because all
// validation comes before the first write. A reversal of null still takes the reversal path, since
// the presence of the member decides.
test.each<[string, unknown, Partial<CommitOptions>?]>([
  ['保存锁不可用', one, { host: {} }],
  ['批次编号或明细不完整', { ...one, sid: 'a b c' }],
  ['批次编号或明细不完整', { ...one, rows: [] }],
  ['日期无效', { ...one, date: '2025-02-30' }],
  ['缺少稳定时间', { ...tap('point-1', { at: '' }), date: '' }],
  ['学生身份或分值不完整', tap('point-1', {}, { delta: 1.5 })],
  ['学生身份或分值不完整', { ...one, rows: [{ ...one.rows[0], delta: ' ' }] }],
  ['小组积分身份', award('point-1', { member_uids: ['a', ' a'] })],
  ['小组积分身份', award('point-1', { point_id: 'hub-group-12345' })],
  ['重复记录编号', { ...group, groupRows: [group.groupRows, group.groupRows].flat() }],
  ['原账无法读取', one, { storage: { getItem: () => '{' } }],
  ['原账格式错误', one, { storage: { getItem: () => '{"c503":1}' } }],
  ['磁盘已满', { ...group, rows: one.rows }, { validateGroup: fail }],
  ['完整读回不一致', one, { writePersonal: () => undefined }],
  ['缺少可核对的原积分关联', { ...one, reversal: null }],
  ['缺少可核对的原积分关联', { ...reversalOf(one), rows: [] }],
  ['缺少可核对的原积分关联', { ...reversalOf(one), date: '2026-03-03' }],
  ['只允许关联一条', reversalOf(two)],
  ['只允许关联一条', reversalOf(tap('point-1', { delta: 0 }))],
  ['原积分不存在', reversalOf(one)],
])('refuses with %s, and nothing is written', async (words, data, changes) => {
  const { commit, deltas } = computer()
  await expect(commit(data, changes)).rejects.toThrow(words)
  expect(deltas()).toEqual([])
})

test('a batch that was cut off is completed by its resend, but not by other content', async () => {
  const { commit, personal, deltas } = computer()
  // The first write finds the ledger empty and succeeds; the second finds one row and fails, which
  // leaves the batch half booked.
  await expect(
    commit(two, { writePersonal: (row) => (personal.length ? fail() : personal.push(row)) }),
  ).rejects.toThrow('磁盘已满')
  // The same id with 3 points instead of the stored 2 is a conflict, not a correction.
  await expect(commit(tap('point-1', { delta: 3 }, {}))).rejects.toThrow(
    '已撤销：hub-point-1-0，请在电脑核对',
  )
  await commit(two)
  expect(deltas()).toEqual([2, 2])
})

test('a batch begun in the earlier form is finished in it; a mixed one is refused', async () => {
  const { commit, personal } = computer()
  await commit(two)
  // Rebuilds the first row as the earlier form has it: no scope, and the row's own time instead of
  // noon.
  const { scope: _, ...earlier } = { ...personal[0], at: '2026-03-02T01:00:00.000Z' }
  personal[0] = earlier
  // Row 0 now matches the earlier form and row 1 the current one, so no single form fits the
  // batch.
  await expect(commit(two)).rejects.toThrow('混用不同历史口径')
  personal.pop()
  // A reversal compares with the current form alone, so it does not accept a row stored in the
  // earlier one.
  await expect(commit(reversalOf(one))).rejects.toThrow('班级、对象或分值不一致')
  // With the current row gone, the remaining one decides: the missing row is written in the
  // earlier form as well.
  await commit(two)
  expect(personal[1]).toEqual({ ...earlier, point_id: 'hub-point-1-1', student_uid: 'stu-50302' })
})

test('a reversal counts by what the ledger holds, not by what its writer says', async () => {
  const { commit, personal, deltas } = computer()
  await commit(one)
  await expect(commit(reversalOf(one), { writePersonal: fail })).rejects.toThrow('磁盘已满')
  // The writer returns without writing, so the failure comes from the read-back and carries the
  // committed mark.
  await expect(commit(reversalOf(one), { writePersonal: () => undefined })).rejects.toMatchObject({
    pointsCommitted: true,
  })
  // push returns the new length, which is never 0 here, so fail runs after the row is in. The
  // commit succeeds because the reversal is found on reading again.
  await commit(reversalOf(one), { writePersonal: (row) => personal.push(row) && fail() })
  await commit(tap('point-2'))
  // reverse-point-1 already marks the reversal of point-1 and cannot serve for point-2.
  await expect(commit(reversalOf(tap('point-2'), 'reverse-point-1'))).rejects.toThrow('已关联其他积分')
  expect(deltas()).toEqual([2, -2, 2])
})

test('what the computer reversed or deleted is not deducted again', async () => {
  const { commit, personal, groups, storage, store, host, deltas } = computer()
  await commit(one)
  // A reversal made without a phone message has no mobile_reversal_sid, so it cannot pass for the
  // phone's own.
  personal.push(...personal.map(undoRecord))
  await expect(commit(reversalOf(one))).rejects.toThrow('不能再次扣分')

  await commit(award('point-2'))
  const expected = { group_id: 'group-1', group_name: '雄鹰组', rule_id: 'pe_help', delta: 2 }
  const undo = { host, storage, classId, pointId: 'hub-group-point-2', expected }
  await expect(commitGroupUndo({ ...undo, expected: { ...expected, delta: 1 } })).rejects.toThrow('已变化')
  expect(await commitGroupUndo(undo)).toMatchObject({ point_id: 'undo-hub-group-point-2', delta: -2 })
  await expect(commitGroupUndo(undo)).rejects.toThrow('这条小组积分已撤销')
  await expect(commit(reversalOf(award('point-2')))).rejects.toThrow('不能再次扣分')

  await commit(award('point-3'))
  // The award's row stays in the list; its id among the deleted ones is enough to refuse, whatever
  // value stands beside it.
  store({ [classId]: groups(), __deleted_point_ids_v1: { [classId]: { 'hub-group-point-3': 0 } } })
  await expect(commit(reversalOf(award('point-3')))).rejects.toThrow('原小组积分已删除')
  expect(deltas()).toEqual([2, -2, 2, -2, 2])
})
