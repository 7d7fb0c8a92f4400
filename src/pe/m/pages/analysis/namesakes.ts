import { groupBy } from '../../../../kit/group-by.ts'

/**
 * What tells rows apart that would have one title: "第 3 行" of the whole list, whatever is filtered. Rows whose
 * title is their own have nothing here.
 */
export function rowMarks<Row>(list: readonly Row[], titleOf: (row: Row) => string): ReadonlyMap<Row, string> {
  const numbered = list.map((row, at) => ({ row, mark: `第 ${at + 1} 行` }))
  const alike = [...groupBy(numbered, ({ row }) => titleOf(row)).values()].filter(({ length }) => length > 1)
  return new Map(alike.flat().map(({ row, mark }) => [row, mark]))
}
