/*
 * Guards against an item that is added to the measured items but forgotten in a table kept by hand
 * elsewhere. Each entry of `TABLES` reduces one module to a yes-or-no question about an item, and
 * the test puts every question to every measured item. What is missing must equal the accepted
 * exceptions exactly, so closing one of those gaps also fails until the list is shortened.
 */
import { expect, test } from 'vitest'
import { nationalPrefill } from '../final/sheets/national-prefill.ts'
import { TASK_ITEMS } from '../fitness-task/items.ts'
import { isFitnessItem } from '../m/pages/connection/records/words.ts'
import { PROJECTS } from '../m/pages/fitness/opening/projects.ts'
import { GAP_ITEM_NAME } from './analysis/gap-lines.ts'
import { entriesOf, ITEM_ALIAS, type MeasuredItem, SYNC_CHANGE_ITEMS } from './items.ts'
import { physicalRange } from './scoring/plausibility.ts'

/** What tells of fitness items in its own words and order, so that no compiler can ask for a new one. */
const TABLES: Record<string, (item: MeasuredItem) => boolean> = {
  'scoring/plausibility': (item) => physicalRange(item) !== null,
  'analysis/gap-lines': (item) => GAP_ITEM_NAME[item] !== undefined,
  'fitness-task/items': (item) => TASK_ITEMS.some(({ key }) => key === item),
  'final/sheets/national-prefill': hasLadderByName,
  'pages/fitness/opening/projects': (item) => PROJECTS.some(({ k }) => k === item),
  'pages/connection/records/words': isFitnessItem,
}

test('every measured item stands in each table that tells of items', () => {
  // The misses come table by table in the order of `TABLES`, and the comparison below depends on
  // that order.
  const missing = Object.entries(TABLES).flatMap(([table, knows]) =>
    SYNC_CHANGE_ITEMS.filter((item) => !knows(item)).map((item) => `${item} in ${table}`),
  )
  // The district's own item is recorded at the computer alone.
  expect(missing).toEqual([
    'football_dribble_20m_s in fitness-task/items',
    'football_dribble_20m_s in pages/fitness/opening/projects',
    'football_dribble_20m_s in pages/connection/records/words',
  ])
})

/**
 * One hit for any header name, grade and sex is enough, so this does not show that every grade has
 * a ladder.
 */
function hasLadderByName(item: MeasuredItem): boolean {
  const names = entriesOf(ITEM_ALIAS).flatMap(([name, key]) => (key === item ? name : []))
  const grades = Array.from({ length: 14 }, (_, at) => at + 1)
  return names.some((name) =>
    grades.some((grade) => ['男', '女'].some((sex) => nationalPrefill(name, grade, sex)?.code === item)),
  )
}
