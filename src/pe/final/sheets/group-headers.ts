import { listOf, trimmed } from '../../../kit/plain-data.ts'

export interface GroupHeader {
  /** One for each column, empty ones included. */
  headers: string[]
  /** The first row under the header, counted from 0. */
  dataStart: number
}

const SUB_HEADER = /^(成绩|分数|得分|等级|等第|评价)$/
const IDENTITY = /^(编号|班级|班别|学号|学籍号|姓名|性别|身高|体重|备注|序号)$/

/** So many rows of a sheet are tried as the upper row. */
const SEARCHED_ROWS = 6

/** A header of two rows (跳绳 over 成绩 and 得分) as one; null when the sheet has none. */
export function mergeGroupHeaders(rows: unknown): GroupHeader | null {
  const head = listOf(rows)
    .slice(0, SEARCHED_ROWS + 1)
    .map((row) => Array.from(listOf(row), trimmed))
  for (const [place, top] of head.entries()) {
    const sub = head[place + 1]
    if (sub && isGroupHeader(top, sub))
      return { headers: numberRepeats(joinRows(top, sub)), dataStart: place + 2 }
  }
  return null
}

function isGroupHeader(top: readonly string[], sub: readonly string[]): boolean {
  const groups = top.filter((cell) => cell && !SUB_HEADER.test(cell) && !IDENTITY.test(cell))
  return groups.length >= 2 && sub.filter((cell) => SUB_HEADER.test(cell)).length >= 2
}

function joinRows(top: readonly string[], sub: readonly string[]): string[] {
  let group = ''
  return Array.from({ length: Math.max(top.length, sub.length) }, (_, column) => {
    const upper = top[column] ?? ''
    const lower = sub[column] ?? ''
    group = upper || group
    return SUB_HEADER.test(lower) ? group + lower : upper || lower
  })
}

function numberRepeats(headers: readonly string[]): string[] {
  const taken = new Set<string>()
  return headers.map((header) => {
    let unique = header
    for (let number = 2; header && taken.has(unique); number++) unique = `${header}·${number}`
    taken.add(unique)
    return unique
  })
}
