import { type RosterReview, reviewOf } from './rows.ts'
import { isGender, parse } from './table-check.ts'

const GRADE =
  /^(?:[1-9]|1[0-4]|(?:小学?)?(?:[一二三四五六七八九]|十[一二]?|[1-9]|1[0-2])年级|(?:[初高][一二三]|大[一二三四])(?:年级)?)$/

const HEADER = ['学号', '姓名', '班级', '性别', '年级']

/** Reads a list of one student a line, all of one class. */
export function parseManual(text: string, className: string): RosterReview {
  const issues: string[] = []
  const grid = [HEADER]
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (!line.trim()) continue
    // Not trimmed first: a line without a number may begin with a tab.
    const cells = line.split(line.includes('\t') ? '\t' : /[,，]/).map((cell) => cell.trim())
    if (cells.length > 4) {
      issues.push(`第 ${index + 1} 行：每人最多填写学号、姓名、性别、年级四项`)
      continue
    }
    const [number = '', name = '', gender = '', grade = ''] = beginsWithNumber(cells) ? cells : ['', ...cells]
    if (grade && !GRADE.test(grade)) issues.push(`第 ${index + 1} 行：年级请填“五年级”“初二”“高一”或“大一”等`)
    grid.push([number, name, className, gender, grade])
  }
  return issues.length > 0 ? reviewOf([], issues) : parse({ tables: [{ name: '手填名单', grid }] }, className)
}

function beginsWithNumber(cells: readonly string[]): boolean {
  return cells.length === 4 || (cells.length === 2 && !isGender(cells[1]))
}
