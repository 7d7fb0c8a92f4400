import { entryOf } from '../../../kit/plain-data.ts'
import { ITEM_ALIAS, type ItemKey } from '../items.ts'
import { strip } from '../sheets/cell-text.ts'

/** The columns that say who a row is. */
export type BaseColumn = 'name' | 'cls' | 'gender' | 'sid' | 'grade'

export type BaseColumns = Partial<Record<BaseColumn, number>>

/** A short Chinese name as the whole text. */
export const NAME_RE = /^[\u4e00-\u9fa5·]{2,4}$/

const UNIT = /\((?:cm|kg|ml|毫升|厘米|s|sec|秒|min|分|分\/个|个\/分|个|米|次|分\.秒|分:秒)(?:·[男女])?\)$/
const SUB_HEADS = ['成绩', '得分', '等级', 'BMI', '总分']

/** A header cell without white space and unit, its usual spellings made one. */
export function normHeader(cell: unknown): string {
  return strip(cell)
    .replaceAll('（', '(')
    .replaceAll('）', ')')
    .replace(UNIT, '')
    .replace(/[一1]分钟(跳绳|仰卧起坐)/g, '$1')
    .replace(/50米[×xX]8(?:往返跑)?/g, '50米×8')
    .replace(/身高标准体重|体重指数(?:bmi)?/gi, 'BMI')
}

/** The item that a header cell names, or null. */
export function aliasOf(cell: unknown): ItemKey | null {
  const header = normHeader(cell)
  return (
    entryOf(ITEM_ALIAS, strip(cell)) ??
    entryOf(ITEM_ALIAS, header) ??
    entryOf(ITEM_ALIAS, header.toLowerCase()) ??
    null
  )
}

/** Whether a cell is one of the words that stand below an item's name. */
export function isSubHeadWord(cell: unknown): boolean {
  return SUB_HEADS.includes(normHeader(cell))
}

/** The base column that a header of any school's layout names, as far as it is not found yet. */
export function baseColumnOf(header: string, found: BaseColumns): BaseColumn | undefined {
  if (header.includes('姓名')) return 'name'
  if ((header.includes('班级') || header === '班别') && found.cls === undefined) return 'cls'
  if (header === '性别' && found.gender === undefined) return 'gender'
  if (header.includes('学籍') && found.sid === undefined) return 'sid'
  return header === '年级' && found.grade === undefined ? 'grade' : undefined
}
