/*
 * Flattens items into plain rows for two sheets: one row per item, and one row per step of an
 * item's score ladders. Both lists are made from the same normalized items, so they agree on names
 * and order.
 */
import { listOf } from '../../../kit/plain-data.ts'
import { laddersOf } from '../scoring/conversion-table.ts'
import { criterionLabel, type FinalItem, normalizeItem } from '../scoring/item.ts'
import { formatRaw } from '../scoring/raw-result.ts'
import { isLowerBetter, unitLabel } from '../scoring/units.ts'

type ItemRow = [
  name: string,
  criterion: string,
  unit: string,
  direction: string,
  maxScore: number | null,
  weight: number | null,
]

type TableRow = [name: string, sex: string, result: string, score: number]

/** The rows of the two sheets of a standards workbook, without their headers. */
export function standardsToRows(items: unknown): { meta: ItemRow[]; tableRows: TableRow[] } {
  // The name is tested after normalizing, so an item left without one is missing from both sheets.
  const named = listOf(items)
    .map(normalizeItem)
    .filter(({ name }) => name)
  return { meta: named.map(itemRow), tableRows: named.flatMap(tableRows) }
}

function itemRow(item: FinalItem): ItemRow {
  const direction = isLowerBetter(item) ? '越小越好' : '越大越好'
  // The direction is shown only for an item with a table; the others get a dash.
  return [
    item.name,
    criterionLabel(item),
    unitLabel(item.unit) || '—',
    item.table ? direction : '—',
    item.maxScore,
    item.weight,
  ]
}

function tableRows({ name, unit, criterion, table }: FinalItem): TableRow[] {
  // Graded results are written as they stand, while other results are formatted by the item's
  // unit.
  return laddersOf(table).flatMap(([sex, ladder]) =>
    ladder.map(
      ([result, score]): TableRow => [
        name,
        sex || '不限',
        criterion === 'graded' ? String(result) : formatRaw(result, unit),
        score,
      ],
    ),
  )
}
