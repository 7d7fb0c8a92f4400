/*
 * Pins down the wording of old records where data is missing or odd: which head count wins, which
 * results count, what is cut from an address and how days are joined. `entry` builds a record with
 * just the fields a case needs.
 */
import { expect, test } from 'vitest'
import type { TransferSource } from '../../../hub/mhub-api.ts'
import { daysText, originalAddress, rollcallLabel, scoreLabel } from './recovery-words.ts'

const at = '2026-09-07T08:00:00.000Z'
const entry = (type: string, data: object, more: Partial<TransferSource> = {}): TransferSource => ({
  qid: 'q-1',
  type,
  at,
  data: { ...data },
  ...more,
})

// A `count` of 0 is a real answer and wins over 40, while 1.5 is no head count and gives way to
// the total.
test.each([
  [{ className: '五(1)班', date: '2026-09-01', count: 0, total: 40 }, '五(1)班 · 2026-09-01 · 0 人'],
  [{ count: 1.5, total: 40 }, '班级待核对 · 2026-09-07 · 40 人'],
  [{ rosterUids: ['a', 'b'] }, '班级待核对 · 2026-09-07 · 2 人'],
  [{}, '班级待核对 · 2026-09-07 · 人数待核对'],
])('an old roll call of %j', (data, label) => {
  expect(rollcallLabel(entry('rollcall', data))).toBe(label)
})

test('old scores say how many results they hold', () => {
  // 0 and `12.3` count as results, the empty text and the missing value do not: 2 of 4.
  const rows = [{ raw: 0 }, { raw: '' }, {}, { raw: '12.3' }]
  expect(scoreLabel(entry('final', { rows, itemName: '跳绳' }, { at: '?' }))).toBe(
    '期末成绩 · 时间未记录 · 2 人 · 跳绳',
  )
  expect(scoreLabel(entry('fitness', { records: [{}] }, { at: '?' }))).toBe('体质健康 · 时间未记录 · 1 人')
})

test('the port of an earlier computer stays in its address, the key does not', () => {
  const of = (originalDestination: string) => originalAddress(entry('points', {}, { originalDestination }))
  expect([of('http://192.168.1.9:8765:1a2b'), of('http://192.168.1.9:8765:0')]).toEqual([
    'http://192.168.1.9:8765',
    'http://192.168.1.9:8765',
  ])
})

// Days are in local time; these hours fall on the same date from UTC-4 to UTC+14.
test.each([
  [['2026-10-09T04:00:00Z', '?', '2026-09-07T04:00:00Z'], '（9月7日 至 10月9日）'],
  [[at, at], '（9月7日）'],
  [['?'], ''],
])('records of %j', (times, text) => {
  expect(daysText(times.map((time) => ({ at: time })))).toBe(text)
})
