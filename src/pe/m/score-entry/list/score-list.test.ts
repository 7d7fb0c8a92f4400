/*
 * Checks that a score is called saved only on a receipt that bears it out, and that the drawn list
 * carries the status words while names and ids stay plain text.
 */
import { expect, test } from 'vitest'
import { PE_SCORE_LIST } from './score-list.tsx'

const { statusOf, summaryText, listHtml } = PE_SCORE_LIST
const committed = { state: 'committed', readback: true, businessId: 'b1' }

// A failed receipt outweighs the outbox. A committed one that lacks its readback or names another
// record falls through: still queued, it reads as queued, otherwise as unknown.
test.each([
  [{ receipt: { state: 'failed' }, queued: true }, 'failed'],
  [{ receipt: committed }, 'committed'],
  [{ receipt: committed, businessId: 'b1' }, 'committed'],
  [{ receipt: committed, businessId: 'b2' }, 'unknown'],
  [{ receipt: committed, businessCommitted: false }, 'unknown'],
  [{ receipt: { ...committed, readback: false }, queued: true, destination: 'pc' }, 'queued'],
  [{ receipt: { state: 'hub_received' }, queued: true }, 'received'],
  [{ queued: true, destination: 'local' }, 'local'],
  [{}, 'unknown'],
])('%j is %s', (input, status) => expect(statusOf(input)).toBe(status))

test('the list says where each score stands, and draws what it is given as text', () => {
  const html = listHtml({
    summary: { entered: 0, unsettled: 2 },
    records: [
      { studentUid: 's1', name: '<b>李明</b>', raw: '0', unit: '次', state: 'failed' },
      { name: '王强', state: 'missing', actions: [{ act: 'enter', recordId: '"q' }] },
    ],
  })
  // Tags become spaces, so the words can be compared in the order a reader meets them.
  const text = html.replace(/<[^>]*>/g, ' ').replace(/\s+/g, ' ')
  expect(text).toContain('已录 0 人 · 电脑还没处理 2 人')
  expect(text).toContain('&lt;b&gt;李明&lt;/b&gt; 0 次 电脑未保存，手机原件保留')
  expect(text).toContain('王强 — 同步状态待核对 操作')
  expect(html).toContain('data-act="enter" data-record-id="&quot;q" data-student-uid=""')
  expect(listHtml({ records: [] })).toContain('还没有登记成绩')
  expect(summaryText()).toBe('')
})
