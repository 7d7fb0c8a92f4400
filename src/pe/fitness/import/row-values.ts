/*
 * Builds a reader for the rows of a sheet from its header map. The map's keys are split into item
 * and field once, and the returned function then uses that list for each row. Totals are looked up
 * separately, by their full keys, for each of the three schemes.
 */
import { entryOf } from '../../../kit/plain-data.ts'
import { BMI_MAP, GRADE_MAP, ITEM_KEYS, type ItemKey, type Scheme } from '../items.ts'
import type { FitnessItemValue, FitnessRecord, FitnessTotal } from '../record.ts'
import { num, strip } from '../sheets/cell-text.ts'
import { cellAt, type Row } from '../sheets/reader.ts'
import type { HeaderMap } from './header-map.ts'
import { readResult } from './times.ts'

export interface RowValues {
  items: NonNullable<FitnessRecord['items']>
  total: Record<Scheme, FitnessTotal>
}

/** Reads the results, scores and words of a sheet's rows. A cell that says nothing leaves its field absent. */
export function valueReader(colOf: HeaderMap): (row: Row) => RowValues {
  // A map may come from outside: keys that name no item are not followed.
  const columns = Object.entries(colOf).flatMap(([key, column]) => {
    // A key without a dot has the empty field, which `readField` answers with nothing.
    const [name, field = ''] = key.split('.')
    const item = ITEM_KEYS.find((known) => known === name)
    return item && typeof column === 'number' ? [{ item, field, column }] : []
  })
  const totalOf = (row: Row, scheme: Scheme): FitnessTotal => {
    const score = num(cellAt(row, colOf[`total.${scheme}.score`]))
    const grade = entryOf(GRADE_MAP, strip(cellAt(row, colOf[`total.${scheme}.grade`])))
    // Tested against null, so that a score of 0 is kept.
    return { ...(score !== null && { score }), ...(grade && { grade }) }
  }

  return (row) => {
    const items: RowValues['items'] = {}
    for (const { item, field, column } of columns) {
      const value = readField(item, field, row[column])
      // Columns of one item are merged into one object, so raw and score can stand side by side.
      // `grade` and `grade2` fill the same field: the later readable one wins.
      if (value) items[item] = Object.assign(items[item] ?? {}, value)
    }
    const total = {
      national: totalOf(row, 'national'),
      city: totalOf(row, 'city'),
      single: totalOf(row, 'single'),
    }
    return { items, total }
  }
}

function readField(item: ItemKey, field: string, cell: unknown): FitnessItemValue | undefined {
  if (cell == null) return undefined
  if (field === 'grade' || field === 'grade2') {
    const word = strip(cell)
    // Only for BMI may the word also come from its own map, after the general one.
    const grade = entryOf(GRADE_MAP, word) ?? (item === 'bmi' ? entryOf(BMI_MAP, word) : undefined)
    return grade && { grade }
  }
  const value = field === 'score' ? num(cell) : readResult(item, cell)
  if (value === null) return undefined
  if (field === 'raw') return { raw: value }
  if (field === 'score') return { score: value }
  return field === 'value' ? { value } : undefined
}
