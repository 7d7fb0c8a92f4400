/*
 * Checks the pure functions behind ledger, rules and levels, without a database. Ledgers are built
 * tap by tap with `addRecord`, reversals with `undoRecord`, and rules come from presets, lists and
 * a stub storage.
 */
import { expect, test } from 'vitest'
import { addRecord, type StoredRow, undoRecord, undoStatus } from './ledger.ts'
import { levelOf } from './levels.ts'
import { applyRules, RULES_KEY, rulesFromLS } from './rules.ts'

const START = Date.UTC(2026, 2, 2, 1)
const tap = { class_id: 'c1', student_uid: 's1', rule_id: 'pe_help', delta: 2 }

// Taps are milliseconds after `START`; the last list holds the taps folded into each row. A merge
// moves the row's time to the new tap, so four taps 2000 apart become one row. The tap at 1000
// after one at 9000 has a gap of -8000 and stays separate.
test.each<[string, [ms: number, change?: StoredRow][], number[]]>([
  ['at the end of the window', [[0], [2500]], [2]],
  ['just after it', [[0], [2501]], [1, 1]],
  ['in a run longer than the window', [[0], [2000], [4000], [6000]], [4]],
  ['before the latest row, though close to an older one', [[0], [9000], [1000]], [1, 1, 1]],
  ['around another student', [[0], [10, { student_uid: 's2' }], [20]], [2, 1]],
  ['around a fixed batch', [[0], [10, { point_id: 'ptb-1' }], [20]], [2, 1]],
  ['after a reversal', [[0, { point_id: 'a' }], [0, { source: 'undo', ref_id: 'a' }], [20]], [1, 1, 1]],
])('repeated taps %s', (_, taps, counts) => {
  // Freezing makes `addRecord` throw if it changes the array it was given.
  const rows = taps.reduce<StoredRow[]>(
    (ledger, [ms, change]) => addRecord(Object.freeze(ledger), { ...tap, ...change }, START + ms),
    [],
  )
  expect(rows.map(({ count, delta }) => [count, delta])).toEqual(counts.map((count) => [count, 2 * count]))
})

test('a row is reversed once, and never past a reversal that names no row', () => {
  const row = { ...tap, point_id: 'a', at: '2026-03-02T01:00:00.000Z' }
  const reversal = undoRecord(row)
  expect(reversal).toMatchObject({ point_id: 'undo-a', ref_id: 'a', delta: -2, at: row.at })
  expect(undoStatus([row], row)).toBe('')
  expect(undoStatus([row, reversal], row)).toBe('这条积分已撤销')
  expect(undoStatus([row, reversal], reversal)).toBe('撤销流水不可再撤销')
  // This reversal lacks class and rule, which rules nothing out, so it blocks; a different student
  // does rule it out.
  expect(undoStatus([row, { source: 'undo', student_uid: 's1' }], row)).toContain('旧撤销流水缺少关联')
  expect(undoStatus([row, { source: 'undo', student_uid: 's2' }], row)).toBe('')
})

test('saved rules replace presets or join them, and overrides win', () => {
  const rules = applyRules(
    [{ rule_id: ' pe_answer ', delta: '2.5', sort: 3 }, { name: '无编号' }, { rule_id: 'own', delta: 1 }],
    [{ rule_id: 'own', delta: -2.5 }],
  )
  // 32 presets plus `own`; `pe_answer` replaces its preset once trimmed, and the rule without an
  // id is dropped. Halves round up: 2.5 to 3, -2.5 to -2.
  expect(rules).toHaveLength(33)
  expect(rules.slice(0, 2)).toMatchObject([{ rule_id: 'own', delta: -2 }, { rule_id: 'break2-exercise' }])
  expect(rules.filter(({ rule_id }) => rule_id === 'pe_answer')).toMatchObject([{ delta: 3 }])
  const storing = (stored: string) => ({ getItem: (key: string) => (key === RULES_KEY ? stored : null) })
  expect(
    ['[{"rule_id":"own"},null]', '{', '{}'].map((stored) => rulesFromLS(storing(stored)).length),
  ).toEqual([33, 32, 32])
})

// 299.5 rounds to 300 and so reaches the last level, where nothing is missing; text counts as 0.
test.each([
  [-5, '新芽', 1, 10],
  ['很多', '新芽', 1, 10],
  [10, '成长', 2, 20],
  [299.5, '传奇', 8, 0],
])('%s points are the level %s', (total, name, level, next) => {
  expect(levelOf(total)).toMatchObject({ name, level, next })
})
