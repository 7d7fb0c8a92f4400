import { type Fields, fieldsOf, listOf, trimmed } from '../../../kit/plain-data.ts'
import { withoutBracketed } from '../../../kit/text/brackets.ts'
import {
  gradeConflicts,
  laddersOf,
  normalizeTable,
  type Rung,
  type SexKey,
} from '../scoring/conversion-table.ts'
import { normGradeText } from '../scoring/grade-words.ts'
import { type Criterion, type FinalItem, normalizeItem } from '../scoring/item.ts'
import { parseRaw } from '../scoring/raw-result.ts'
import { UNIT_KEYS, type UnitKey, unitKeyOf, unitLabel } from '../scoring/units.ts'
import { numberOf } from '../scoring/values.ts'

/** An item whose ladders are still being collected. */
type OpenItem = Omit<FinalItem, 'table'> & { table: Partial<Record<SexKey, Rung[]>> }

const CRITERIA = new Map<string, Criterion>([
  ['记评', 'graded'],
  ['对照', 'measure'],
])

const SEX_WORDS = new Map<string, SexKey>([
  ['男', '男'],
  ['男生', '男'],
  ['男子', '男'],
  ['女', '女'],
  ['女生', '女'],
  ['女子', '女'],
  ['', ''],
  ['不限', ''],
  ['男女', ''],
  ['男女通用', ''],
  ['通用', ''],
])

/** These in a measured item's table show that it is graded after all. */
const GRADE_WORD = /^(优|优秀|良|良好|及格|合格|需努力|待提高|[A-D])$/

/** The items of a standards workbook, from rows keyed by header. Every row passed over has its warning. */
export function standardsFromRows(
  metaRows: unknown,
  tableRows?: unknown,
): { items: FinalItem[]; warnings: string[] } {
  const items = new Map<string, OpenItem>()
  const warnings = [
    ...listOf(metaRows).map((row) => addItem(items, fieldsOf(row))),
    ...listOf(tableRows).map((row) => addRung(items, fieldsOf(row))),
    ...[...items.values()].flatMap(conflictWarnings),
  ]
  return { items: [...items.values()].map(closeItem), warnings: warnings.filter((text) => text !== null) }
}

/** Gives a warning when the row is not taken. */
function addItem(items: Map<string, OpenItem>, row: Fields): string | null {
  const name = trimmed(cellOf(row, '项目名称', '项目', 'name'))
  if (!name) return null
  if (items.has(name)) return `项目「${name}」在项目表中重复，只保留第一行`
  const item = normalizeItem({
    name,
    maxScore: cellOf(row, '满分', '项目满分', 'maxScore'),
    weight: cellOf(row, '权重（%）', '权重%', '权重', 'weight'),
    unit: unitOf(trimmed(cellOf(row, '单位'))),
    criterion: CRITERIA.get(trimmed(cellOf(row, '类型', '项目类型'))),
  })
  items.set(name, { ...item, table: {} })
  return null
}

/** Gives a warning when the row is not taken. */
function addRung(items: ReadonlyMap<string, OpenItem>, row: Fields): string | null {
  const name = trimmed(cellOf(row, '项目名称', '项目'))
  const item = items.get(name)
  if (!item) return `对照表行「${name}」没有对应项目行，已跳过`
  const sexWord = trimmed(cellOf(row, '性别'))
  const sex = SEX_WORDS.get(sexWord)
  if (sex === undefined) return `「${name}」未知性别：${sexWord}`

  const cell = cellOf(row, '成绩', '原始成绩')
  const score = numberOf(cellOf(row, '得分', '分数', '分值'))
  const measured = item.criterion === 'measure'
  const graded = !measured || GRADE_WORD.test(trimmed(cell))
  const result = graded ? normGradeText(cell) || null : parseRaw(cell, item.unit)
  if (result === null || score === null) {
    const what = measured ? '对照行成绩/得分无法解析' : '对照行等第/得分无法解析'
    return `「${name}」${what}（${cell ?? ''} / ${score ?? '空'}），已跳过`
  }
  if (graded) {
    item.criterion = 'graded'
    item.unit = ''
  }
  item.table[sex] = [...(item.table[sex] ?? []), [result, score]]
  return null
}

/** Asked before normalising, which keeps only the first row of each grade word. */
function conflictWarnings({ name, criterion, table }: OpenItem): string[] {
  if (criterion !== 'graded') return []
  return laddersOf(table)
    .flatMap(([, ladder]) => gradeConflicts(ladder))
    .map(
      ({ word, first, score }) =>
        `「${name}」同一等第（含「优/优秀」这类同义写法）对应多个不同分值（${word}：${first} 与 ${score}），请先统一分值`,
    )
}

function closeItem(item: OpenItem): FinalItem {
  return { ...item, table: normalizeTable(item.table, item.criterion === 'graded') }
}

/** The cell under the first of these headers that the row has, even when it is empty. */
function cellOf(row: Fields, ...headers: string[]): unknown {
  const header = headers.find((name) => Object.hasOwn(row, name))
  return header === undefined ? undefined : row[header]
}

function unitOf(cell: string): UnitKey {
  const label = withoutBracketed(cell, '（', '）').trim()
  return unitKeyOf(cell) || (UNIT_KEYS.find((key) => unitLabel(key) === label) ?? '')
}
