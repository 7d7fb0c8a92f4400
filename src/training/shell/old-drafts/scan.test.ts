/*
 * Runs the scan over a map that stands for the storage, and compares the finished summary lines.
 */
import { expect, test } from 'vitest'
import { readLegacyTeamDrafts, summaryLine } from './scan.ts'

const rows = (count: number) => ({ pending: Array.from({ length: count }) })

test('counts the drafts of the team page that hold something, each score and athlete once, and no cloud drafts', () => {
  // `lj` is the open item and stands in both places, so it counts max(5, 5) = 5; `100m` adds 2,
  // which makes 7. Athlete `a` is absent and late but is one of only 2 marked.
  const draft = {
    ...rows(5),
    date: '2026-09-07',
    event: 'lj',
    eventDrafts: { lj: rows(5), '100m': rows(2) },
    absent: { a: 1 },
    late: { a: 1, b: 1 },
    ids: ['a', 'b', 'c'],
  }
  // Spread over `draft`, this leaves the date, event and names, which alone are not enough to be
  // listed.
  const untouched = { pending: [], eventDrafts: { lj: rows(0) }, rawValue: '', absent: {}, late: {} }
  // A typed score keeps the draft in the list, though its pending count is 0.
  const typed = { ...untouched, eventDrafts: { lj: rows(0), '100m': { ...rows(0), rawValue: '13.4' } } }
  const stored = new Map([
    ['pe-m-form-draft:team:pc:team:1', JSON.stringify(draft)],
    ['pe-m-form-draft:team:pc:team:2', '[]'],
    ['pe-m-form-draft:team:pc:team:3:cloud:u', '{}'],
    ['pe-m-form-draft:team:other', '{}'],
    ['pe-m-form-draft:team:pc:team:4', JSON.stringify({ ...draft, ...untouched })],
    ['pe-m-form-draft:team:pc:team:5', JSON.stringify({ ...draft, ...typed })],
  ])
  const found = readLegacyTeamDrafts({
    keys: () => [...stored.keys()],
    get: (key) => stored.get(key) ?? null,
  })
  expect(found?.map((row, index) => summaryLine(row, index + 1))).toEqual([
    '登记草稿 1：2026-09-07 · 项目 跳远 · 待录成绩 7 · 考勤标记 2 · 名单 3 人',
    '登记草稿 2：原文格式待核对',
    '登记草稿 3：2026-09-07 · 项目 跳远 · 待录成绩 0 · 考勤标记 0 · 名单 3 人',
  ])
})
