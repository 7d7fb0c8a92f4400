import type { ItemKey, Scheme } from '../items.ts'
import { strip } from '../sheets/cell-text.ts'
import type { Row } from '../sheets/reader.ts'
import { aliasOf, type BaseColumn, type BaseColumns } from './header-words.ts'

export type ItemField = 'raw' | 'value' | 'score' | 'grade' | 'grade2'

export type ValueKey = `${ItemKey}.${ItemField}` | `total.${Scheme}.${'score' | 'grade'}`

/** Which column holds what, in the order in which the columns were found. */
export type HeaderMap = BaseColumns & Partial<Record<ValueKey, number>> & { __unmappedCols?: NamedColumn[] }

export interface NamedColumn {
  col: number
  header: string
}

const BASE_WORDS = `序号 编号 学号 学籍号 姓名 性别 班级 班级名称 所在班级 年级 民族 民族代码 出生 出生日期
  家庭 住址 身高 体重 身高(cm) 体重(kg)`.split(/\s+/)

/** Whether a header without white space names no item and is not missed. */
export const isBaseWord = (header: string): boolean => BASE_WORDS.includes(header)

const BASE_HEADERS: readonly (readonly [BaseColumn, RegExp])[] = [
  ['cls', /^班级$/],
  ['name', /^姓名$/],
  ['gender', /^性别$/],
  ['sid', /^学籍/],
]

const SUB_FIELDS: ReadonlyMap<string, ItemField> = new Map([
  ['BMI', 'value'],
  ['得分', 'score'],
  ['等级', 'grade'],
])

/** The columns of the district's template: item names in the first row, sub-heads in the second. */
export function buildHeaderMap(row1: Row = [], row2: Row = []): HeaderMap {
  const map: HeaderMap = {}
  const headers = Array.from(row1, strip)
  const unknown: NamedColumn[] = []
  let item: ItemKey | null = null
  let scheme: Scheme | null = null

  for (const [col, header] of headers.entries()) {
    const subHead = strip(row2[col])
    if (header !== '' && header !== '序号') {
      // An unknown header ends the group too: its sub-columns must not count for the item before it.
      item = aliasOf(header)
      scheme = !item && header.startsWith('总评') ? schemeOf(header) : null
      if (!item && !scheme && !isBaseWord(header)) unknown.push({ col, header })
      if (item && subHead === '' && takesOwnColumn(map, item)) map[resultKey(item)] = col
    }
    const key = item ? subHeadKey(map, item, subHead) : scheme && totalKey(scheme, subHead)
    if (key) map[key] = col
  }

  for (const [key, form] of BASE_HEADERS) {
    const column = headers.findIndex((header) => form.test(header))
    if (column >= 0) map[key] = column
  }
  map.__unmappedCols = unknown.filter(({ col }) => col !== map.sid)
  return map
}

/** The scheme that the header of a total names. */
export function schemeOf(header: string): Scheme {
  if (header.includes('国家')) return 'national'
  return header.includes('市区') ? 'city' : 'single'
}

/** Where an item's own column belongs: a file shows the BMI rounded. */
export function resultKey(item: ItemKey): ValueKey {
  return item === 'bmi' ? 'bmi.value' : `${item}.raw`
}

/** What a sub-head of an item stands for. Templates put a second "成绩" above the grade word. */
export function subHeadKey(map: HeaderMap, item: ItemKey, subHead: string): ValueKey | null {
  if (subHead === '成绩') return map[`${item}.raw`] === undefined ? `${item}.raw` : `${item}.grade2`
  const field = SUB_FIELDS.get(subHead)
  return field ? `${item}.${field}` : null
}

function takesOwnColumn(map: HeaderMap, item: ItemKey): boolean {
  return item !== 'rope_skip_bonus' && map[`${item}.raw`] === undefined && map[`${item}.value`] === undefined
}

function totalKey(scheme: Scheme, subHead: string): ValueKey | null {
  if (subHead === '总分' || subHead === '成绩') return `total.${scheme}.score`
  return subHead === '等级' ? `total.${scheme}.grade` : null
}
