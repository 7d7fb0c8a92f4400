import { normClass } from '../../../../class-key.ts'
import type { Grid } from '../../../../standard-file/source.ts'
import {
  MOST_COLUMNS,
  MOST_IN_CLASS,
  MOST_ROWS,
  MOST_TABLES,
  type RosterImportRow,
  type RosterReview,
  reviewOf,
} from './rows.ts'

type Field = keyof RosterImportRow

interface Table {
  name?: string
  grid: Grid
}

/** A row with the words that lead a message to it. */
interface PlacedRow {
  row: RosterImportRow
  place: string
}

const FIELDS: readonly { field: Field; headers: readonly string[]; longest: number }[] = [
  { field: 'name', headers: ['姓名', '学生姓名', '名字', 'name'], longest: 40 },
  { field: 'className', headers: ['班级', '班别', '班级名称', 'className'], longest: 50 },
  { field: 'number', headers: ['学号', '学生学号', '学生编号', 'student_number'], longest: 64 },
  { field: 'gender', headers: ['性别'], longest: 8 },
  { field: 'grade', headers: ['年级'], longest: 30 },
]

const HEADER_WITHIN = 8
const MOST_PEOPLE = 2000
const NAME_HEADERS = ['姓名', '学生姓名']
/** A spreadsheet would run such a text when the roster is exported again. */
const FORMULA = /^[=+@]/

export const isGender = (text: string | undefined): boolean => text === '男' || text === '女'

/** Whether a cell stands above names, and is none itself. */
export const isNameHeader = (text: string): boolean => NAME_HEADERS.includes(text)

/** The students in some tables, and what is wrong with them. Throws where the tables are too large to look at. */
export function parse({ tables }: { tables: readonly Table[] }, fallbackClass = ''): RosterReview {
  requireSize(tables)
  const rows: RosterImportRow[] = []
  const issues: string[] = []
  const seen = new Set<string>()
  for (const table of tables) {
    for (const { row, place } of rowsOf(table, fallbackClass.trim(), issues)) {
      const fault = faultOf(row)
      if (fault) {
        issues.push(place + fault)
        continue
      }
      const identity = JSON.stringify([normClass(row.className), row.number, row.number ? '' : row.name])
      if (seen.has(identity)) issues.push(`${place}同班学号或无学号姓名重复，请先核对`)
      seen.add(identity)
      if (rows.push(row) > MOST_PEOPLE) throw new Error('名单超过 2000 人，请分批导入')
    }
  }
  return reviewOf(rows, [...issues, ...issuesOfWhole(rows)])
}

function requireSize(tables: readonly Table[]): void {
  if (tables.length === 0 || tables.length > MOST_TABLES) throw new Error('请提供不超过 20 张表的名单文件')
  if (tables.some(({ grid }) => grid.length > MOST_ROWS || grid.some((row) => row.length > MOST_COLUMNS))) {
    throw new Error('单张名单最多 1000 行、40 列')
  }
}

/** The rows under the table's header. What is wrong with the header is added to `issues`. */
function rowsOf(table: Table, fallbackClass: string, issues: string[]): PlacedRow[] {
  const title = table.name || '表格'
  // New workbooks come with more sheets than anybody fills in.
  if (!table.grid.some(holdsText)) return []
  const heads = table.grid.slice(0, HEADER_WITHIN).map((cells) => cells.map(fieldOf))
  const top = heads.findIndex(
    (head) => head.includes('name') && (fallbackClass || head.includes('className')),
  )
  const head = heads[top]
  if (!head) {
    issues.push(`${title}：缺少“姓名”列，或没有班级列且未填写班级名称`)
    return []
  }
  for (const { field } of FIELDS) {
    if (head.indexOf(field) !== head.lastIndexOf(field)) issues.push(`${title}：重复的身份列 ${field}`)
  }
  return table.grid.flatMap((cells, index) => {
    const cell = (field: Field) => inOneLine(cells[head.indexOf(field)] ?? '')
    if (index <= top || !holdsText(cells) || isNameHeader(cell('name'))) return []
    const row = {
      name: cell('name'),
      className: cell('className') || fallbackClass,
      number: cell('number'),
      gender: cell('gender'),
      grade: cell('grade'),
    }
    return [{ row, place: `${title}第 ${index + 1} 行：` }]
  })
}

/** Narrow columns break a name in two, and a typed list has one student a line. */
function inOneLine(text: string): string {
  const lines = text.split(/[\r\n]+/).map((line) => line.trim())
  const joined = lines.filter(Boolean).join('\n')
  return joined.replace(/(\p{Script=Latin})\n(?=\p{Script=Latin})/gu, '$1 ').replaceAll('\n', '')
}

const holdsText = (cells: readonly string[]) => cells.some((text) => text.trim())

const fieldOf = (cell: string) => FIELDS.find(({ headers }) => headers.includes(cell.trim()))?.field

function faultOf(row: RosterImportRow): string | undefined {
  if (!row.name || !row.className) return '姓名或班级为空'
  if (FIELDS.some(({ field, longest }) => row[field].length > longest || FORMULA.test(row[field]))) {
    return '身份字段过长或含公式样式文本'
  }
  return row.gender && !isGender(row.gender) ? '性别请填写男或女' : undefined
}

function issuesOfWhole(rows: RosterImportRow[]): string[] {
  if (rows.length === 0) return ['没有读到可导入的学生']
  const namesOf = (numbered: boolean) =>
    new Set(
      rows
        .filter(({ number }) => (number !== '') === numbered)
        .map(({ className, name }) => JSON.stringify([normClass(className), name])),
    )
  const numbered = namesOf(true)
  const mixed = [...namesOf(false)].filter((name) => numbered.has(name))
  const crowded = Object.entries(reviewOf(rows, []).classes).filter(([, count]) => count > MOST_IN_CLASS)
  return [
    ...mixed.map(() => '同班同名学生有的有学号、有的没有，请先在文件中核对身份'),
    ...crowded.map(([name]) => `「${name}」超过每班 200 人`),
  ]
}
