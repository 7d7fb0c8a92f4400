/*
 * Checks periods, rankings, groups and the shop, mostly against one small ledger shared by the
 * tests. Its rows are chosen so that each filter has something to drop: another class, an
 * unreadable time, a redemption, an undone award. Adding or moving a row changes totals and orders
 * in several tests at once.
 */
import { expect, test } from 'vitest'
import type { StoredRow } from '../ledger.ts'
import { memoryStorage } from '../testing/storage.ts'
import { autoGroups, groupOf, groupsFromLS, groupsToLS, groupTotals } from './groups.ts'
import { periodRange } from './periods.ts'
import { progressRank, rankRows, ruleBreakdown } from './ranking.ts'
import { balanceOf, redeem, SHOP_RULE_ID, shopFromLS, shopToLS } from './shop.ts'

function given(student_uid: string, delta: number, day: string, more: StoredRow = {}): StoredRow {
  return { class_id: 'c1', student_uid, rule_id: 'help', delta, at: `2025-${day}T12:00:00`, ...more }
}

const rows = [
  given('b', 5, '05-30'),
  given('a', 30, '06-02', { count: 3, rule_id: 'demo' }),
  given('a', -10, '06-03', { rule_id: SHOP_RULE_ID }),
  given('c', 2, '06-03'),
  given('c', -2, '06-03', { source: 'undo' }),
  given('d', 5, '06-08'),
  given('x', 99, '06-03', { class_id: 'c2' }),
  given('b', 99, '06-03', { at: '不详' }),
]
const class_id = 'c1'

// Sunday 1 June closes the week begun on 26 May. January belongs to the term begun the September
// before, which ends on a leap day here. An August day gets the coming term, although it lies
// before its first day. A date that does not exist and an unknown kind give nothing.
test.each([
  ['week', '2025-06-01', '2025-05-26', '2025-06-01'],
  ['week', '2025-06-02', '2025-06-02', '2025-06-08'],
  ['month', '2024-02-10', '2024-02-01', '2024-02-29'],
  ['term', '2024-01-15', '2023-09-01', '2024-02-29'],
  ['term', '2025-07-31', '2025-03-01', '2025-07-31'],
  ['term', '2025-08-20', '2025-09-01', '2026-02-28'],
  ['day', '2025-02-30', undefined, undefined],
  ['year', '2025-06-01', undefined, undefined],
])('the %s of %s', (kind, day, from, to) => {
  expect(periodRange(kind, day)).toEqual(from && { from, to })
})

// For `a`, 30 - 10 = 20 from 3 + 1 taps; without the redemption, 30 from 3. `b` and `d` tie and
// keep the order of their rows. The undone award leaves `c` at 0 but with two taps.
test('boards count one class and period; spending costs no place and equals keep their order', () => {
  const board = (options: object) =>
    rankRows(rows, { class_id, ...options }).map((row) => `${row.student_uid} ${row.total}/${row.count}`)
  expect(board({})).toEqual(['a 20/4', 'b 5/1', 'd 5/1', 'c 0/2'])
  expect(board({ excludeShop: true, excludeUids: [' c'], from: '2025-06-02', to: '2025-06-08' })).toEqual([
    'a 30/3',
    'd 5/1',
  ])
  // The rule `help` leads with four taps although `demo` moved more points, since frequency is
  // compared first.
  expect(ruleBreakdown(rows, { class_id })).toMatchObject([
    { rule_name: 'help', delta: 10, count: 4 },
    { rule_name: 'demo' },
    { rule_name: SHOP_RULE_ID },
  ])
  // The week runs from 2 to 8 June. `b` has points only in the week before and still appears, with
  // 0 - 5 = -5.
  const progress = progressRank(rows, { class_id, today: '2025-06-04' })
  expect(progress.map((row) => `${row.student_uid} ${row.diff}`)).toEqual(['a 20', 'd 5', 'c 0', 'b -5'])
})

// Repeated and blank members fall away, as does the group without an id. `a` brings 30 to both
// groups, since redemptions are left out, and `b` adds 5 to `g2`. Saving the second class leaves
// the first untouched.
test('groups are kept class by class, and a student counts fully in each of them', () => {
  const storage = memoryStorage()
  groupsToLS(storage, 'c1', [
    { group_id: 'g0', name: '空组' },
    { group_id: 'g1', member_uids: ['a', ' a', ''] },
    { group_id: 'g2', member_uids: ['a', 'b'] },
    { name: '无编号' },
  ])
  groupsToLS(storage, 'c2', [])
  const groups = groupsFromLS(storage, 'c1')
  expect(groupTotals(rows, groups).map((row) => [row.group_id, row.members, row.total])).toEqual([
    ['g2', 2, 35],
    ['g1', 1, 30],
    ['g0', 0, 0],
  ])
  expect(groupOf(groups, 'a')?.group_id).toBe('g1')
  const full = () => {
    throw new Error('full')
  }
  expect(groupsToLS({ ...storage, setItem: full }, 'c1', [])).toBe(false)
})

// Dealing is random, so only sizes and the absence of repeats can be checked. Four entries with
// one repeated make three students, hence three groups instead of five; a negative count makes
// none.
test.each([
  ['0123456789', 3, [4, 3, 3]],
  ['0121', 5, [1, 1, 1]],
  ['012', -1, []],
])('%s dealt into %s groups', (ids, count, sizes) => {
  const members = autoGroups([...ids], count).map((group) => group.member_uids)
  expect(members.map(({ length }) => length)).toEqual(sizes)
  expect(new Set(members.flat()).size).toBe(members.flat().length)
})

test('the shop sells down to the last point and the last item', () => {
  const storage = memoryStorage()
  shopToLS(storage, 'c1', [{ item_id: 'ball', name: '足球', cost: 20, icon: '', stock: 1 }])
  const items = shopFromLS(storage, 'c1')
  expect(redeem(rows, items, 'ball', 'b')).toMatchObject({ reason: 'insufficient', balance: 5 })
  expect(redeem(rows, items, 'kite', 'a')).toMatchObject({ reason: 'no_item' })
  // The class is passed so that the record carries it; otherwise the balance by class below would
  // miss the purchase.
  const sold = redeem(rows, items, 'ball', 'a', { class_id })
  if (!sold.ok) throw new Error(sold.reason)
  expect(balanceOf([...rows, sold.record], 'a', { class_id })).toBe(0)
  // The old rows still give `a` enough points, so it is the stock, now 0, that refuses.
  expect(redeem(rows, sold.items, 'ball', 'a')).toMatchObject({ reason: 'out_of_stock' })
  shopToLS(storage, 'c1', [])
  expect(shopFromLS(storage, 'c1')).toHaveLength(8)
})
