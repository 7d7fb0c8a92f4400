/*
 * Checks through the published object how held records are parted, named, explained and linked.
 */
import { expect, test } from 'vitest'
import { PE_M_TODO_FLOW as flow } from './flow.ts'

test('parts the records that need the teacher from those on their way', () => {
  const rows = ['queued', 'needs', 'committed', 'received', undefined, 'local'].map((state) => ({ state }))
  // The gap skips `committed`, which must turn up in neither list. A record without a state goes
  // to the teacher, since only `queued` and `received` count as on their way.
  const [queued, needs, , received, unclear, local] = rows
  expect(flow.split([null, ...rows])).toEqual({
    teacher: [needs, unclear, local],
    background: [queued, received],
  })
  expect(flow.split('none' as unknown as [])).toEqual({ teacher: [], background: [] })
})

// The text 'true' is not enough, as the flag is compared strictly. A project label wins over the
// list of projects.
test.each([
  [{ contextAvailable: 'true', className: '三班' }, '归属需在连接页核对'],
  [{ contextAvailable: true, className: '三班', projectLabel: '跳绳', projects: ['50米'] }, '三班 · 跳绳'],
  [{ contextAvailable: true, className: '三班', projects: ['50米', '跳绳'] }, '三班 · 50米、跳绳'],
  [{ contextAvailable: true, projectLabel: '跳绳' }, '跳绳'],
  [{ contextAvailable: true }, '未关联班级或项目'],
])('%o belongs to %s', (row, text) => {
  expect(flow.context(row)).toBe(text)
})

test('says what a record is, why it is listed, and where to look', () => {
  const row = { type: 'points', state: 'needs', status: '', qid: 'q-1' }
  // 'constructor' would find an inherited member in a plain object; the labels are in a Map, so it
  // gets the general title.
  expect([flow.title(row), flow.title({ type: 'constructor' })]).toEqual(['积分', '手机登记'])
  expect([flow.reason(row), flow.reason({ ...row, status: '电脑业务入账失败：重名' })]).toEqual([
    '目标电脑或回执需老师核对',
    '电脑业务入账失败：重名',
  ])
  const longest = 'a'.repeat(160)
  // 160 characters are the most that a link takes; 161, a colon, an empty text and a number each
  // give the plain page.
  const addresses = ['q-1', longest, `${longest}a`, 'q:1', '', 7].map((qid) => flow.href({ qid }))
  const plain = 'connection.html'
  expect(addresses).toEqual([
    'connection.html?qid=q-1#records',
    `connection.html?qid=${longest}#records`,
    ...Array(4).fill(plain),
  ])
})
