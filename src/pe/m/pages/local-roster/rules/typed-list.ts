import { normClass } from '../../../../class-key.ts'
import { type RosterReview, reviewOf } from './rows.ts'
import { isGender, isNameHeader, parse } from './table-check.ts'

const GRADE =
  /^(?:[1-9]|1[0-4]|(?:小学?)?(?:[一二三四五六七八九]|十[一二]?|[1-9]|1[0-2])年级|(?:[初高][一二三]|大[一二三四])(?:年级)?)$/

const GENDER_BEHIND = /\s([男女])(?=(?:\s\d+)?$)/

const HEADER = ['学号', '姓名', '班级', '性别', '年级']

/**
 * Reads a list of one student a line, all of one class: typed, or copied from a chat or a spreadsheet. `knownGrades`
 * are those that the class has already: files write them in ways that nobody would type.
 */
export function parseManual(
  text: string,
  className: string,
  knownGrades: readonly string[] = [],
): RosterReview {
  const issues: string[] = []
  const grid = [HEADER]
  for (const [index, line] of text.split(/\r?\n/).entries()) {
    if (!line.trim() || line.split(/[\s,，]+/).some(isNameHeader)) continue
    const cells = cellsOf(line)
    const refuse = (why: string) => issues.push(`第 ${index + 1} 行：${why}`)
    if (cells.length > 4) {
      refuse('每人最多填写学号、姓名、性别、年级四项')
      continue
    }
    const [first = '', second = '', gender = '', grade = ''] = beginsWithNumber(cells)
      ? cells
      : ['', ...cells]
    // Many lists have the name before the number.
    const isNameFirst = first !== '' && !isNumber(first) && isNumber(second)
    const [number, name] = isNameFirst ? [second, first] : [first, second]
    // From a spreadsheet it comes with the empty cells beside it.
    if (isTitle(name || number, className)) refuse('这是标题，不是学生姓名')
    const isGrade = grade === '' || GRADE.test(grade) || knownGrades.includes(grade)
    if (!isGrade) refuse('年级请填“五年级”“初二”“高一”或“大一”等')
    grid.push([number, name, className, gender, grade])
  }
  return issues.length > 0 ? reviewOf([], issues) : parse({ tables: [{ name: '手填名单', grid }] }, className)
}

/** The cells of a typed line. A name that would be more than one stands behind a tab. */
export function cellsOf(line: string): string[] {
  // Not trimmed first: a line without a number may begin with a tab.
  if (line.includes('\t')) return line.split('\t').map((cell) => cell.trim())
  const [first = '', ...others] = line.split(/[,，]/).map((cell) => cell.trim())
  return [...chatCells(first), ...others]
}

/** Lists in chats have lines as "1、甲 男", "甲 1 男" or "甲 男 1". Any other blank belongs to the name. */
function chatCells(text: string): string[] {
  const [, number, rest = text] = /^(\d+)[、.．\s]+(.*)$/.exec(text) ?? []
  const [, gender] = GENDER_BEHIND.exec(rest) ?? []
  const named = rest.replace(GENDER_BEHIND, '')
  const [, name = named, numberBehind] = (!number && /^(.+)\s(\d+)$/.exec(named)) || []
  return [number ?? numberBehind, name.trim(), gender].filter((cell) => cell !== undefined)
}

function beginsWithNumber({ length, 1: second, 2: third }: readonly string[]): boolean {
  return length === 4 || (length === 3 && isGender(third)) || (length === 2 && !isGender(second))
}

/** Also as the registers write it: G3201…, …012X or 5号. */
const isNumber = (cell: string) => /^g?\d+[x号]?$/i.test(cell)

const isTitle = (name: string, className: string) =>
  name.includes('名单') || normClass(name) === normClass(className)
