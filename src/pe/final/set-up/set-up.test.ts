/*
 * Tests making a request and confirming its receipt, both through `PE_M_FINAL_CONFIG`. One valid
 * wish and one valid receipt serve as the base, and each case overrides part of them to show which
 * check answers.
 */
import { expect, test } from 'vitest'
import { PE_M_FINAL_CONFIG } from '../published/config.ts'

const { confirmed, makePayload } = PE_M_FINAL_CONFIG
const owner = { accountId: 'a', workspaceId: 'w' }
const student = { student_uid: 's1', name: '王浩宇', classId: 'c1', className: '一班', student_number: '1' }
/**
 * What the computer tells; its old exam is there for the clash of name and date.
 */
const config = {
  ok: true,
  owner,
  classes: [{ id: 'c1', name: '一班' }],
  students: [student],
  finalBatches: [{ id: 'old', name: '期中', date: '2024-04-20' }],
}
const rope = { name: '跳绳', kind: 'raw', unit: 'count' }
const wish = {
  config,
  owner,
  classId: 'c1',
  className: '一班',
  students: [student],
  destination: 'there',
  sourceBatchId: 'source-1',
  name: '期末',
  date: '2024-06-20',
  items: [rope],
}

// The rows follow the order of the checks in `makePayload`. Each reason is only a part of the
// message, which is enough for `toThrow`.
test.each([
  [{ owner: { ...owner, workspaceId: 'other' } }, '请先连接原电脑'],
  [{ className: '二班' }, '班级不唯一'],
  [{ students: [student, student] }, '班级不一致'],
  [{ students: [{ ...student, student_number: '2' }] }, '身份不一致'],
  [{ name: '期中', date: '2024-04-20' }, '同名同日期'],
  [{ items: [rope, rope] }, '重复或无效'],
  [{ items: [{ ...rope, unit: '' }] }, '受支持的单位'],
  [{ items: [{ name: '笔记', kind: 'score', unit: '', maxScore: '' }] }, '正数满分'],
])('no request is made with %j', (change, reason) => {
  expect(() => makePayload({ ...wish, ...change })).toThrow(reason)
})

const listed = { name: '跳绳', unit: 'count', criterion: 'measure', maxScore: null }

// A raw item may be listed with a null `maxScore`, but not without one. The last row shows that an
// extra item on the computer also prevents confirmation.
test.each([
  [{}, [listed], 'phone-final-source-1'],
  [{ readback: false }, [listed], null],
  [{ businessId: 'final-config:phone-final-other' }, [listed], null],
  [{}, [{ ...listed, unit: 's' }], null],
  [{}, [{ ...listed, maxScore: undefined }], null],
  [{}, [listed, { ...listed, name: '50米' }], null],
])('a receipt with %j and the items %j confirms %s', (change, items, exam) => {
  const receipt = {
    qid: 'q',
    type: 'final_config',
    destination: 'there',
    state: 'committed',
    readback: true,
    businessId: 'final-config:phone-final-source-1',
    ...change,
  }
  // The exam is present in every case, so with a bad receipt the null comes from the receipt
  // alone.
  const now = { finalBatches: [{ id: 'phone-final-source-1', items }] }
  expect(confirmed(receipt, now, 'q', 'there', [rope], 'source-1')).toBe(exam)
})
