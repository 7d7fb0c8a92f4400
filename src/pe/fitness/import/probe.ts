/*
 * Looks for the header of a sheet whose layout is unknown by trying each of the first rows in
 * turn. A candidate needs a name column and enough item columns, and the rows below it must look
 * like students. Those that pass are compared by a confidence score, and the sheet's grade is
 * inferred from the columns of each new leader.
 */
import { isBlank, isSet } from '../../../kit/plain-data.ts'
import { isStatRowName } from '../batch/rows.ts'
import { strip } from '../sheets/cell-text.ts'
import { cellAt, type Row } from '../sheets/reader.ts'
import { normGender } from './classes.ts'
import {
  aliasOf,
  type BaseColumns,
  baseColumnOf,
  isSubHeadWord,
  NAME_RE,
  normHeader,
} from './header-words.ts'
import { type GradeInference, inferGrade } from './infer-grade.ts'

/** Where the students of a sheet of unknown layout begin. */
export interface SheetProbe {
  isData: true
  headerRow: number
  headerMode: 'two' | 'single'
  confidence: number
  colOf: BaseColumns
  /**
   * Named rows among the first 50 below the header, not the size of the whole sheet.
   */
  dataRows: number
  grade: number | null
  gradeSource: GradeInference['source']
}

const HEADER_CANDIDATES = 6
const FEWEST_ITEMS = 3
const ROWS_LOOKED_AT = 50
const SHARE_OF_NAMES = 0.6

const PLACEHOLDER = /^(请|填写|填报|说明|备注|示例|样例|占位|序号|编号|未填|待填|无姓名|姓名)/
const ANY_NAME = /^[A-Za-z\u3400-\u9fff\u{20000}-\u{2fa1f}][A-Za-z\d\u3400-\u9fff\u{20000}-\u{2fa1f}·-]*$/u

/** The most convincing header among a sheet's first rows; null when no students stand below any. */
export function probeDataSheet(rows: readonly Row[], sheetName?: string): SheetProbe | null {
  let best: SheetProbe | null = null
  for (const [headerRow, header] of rows.slice(0, HEADER_CANDIDATES).entries()) {
    const { items, colOf } = readHeader(header ?? [])
    if (items < FEWEST_ITEMS || colOf.name === undefined) continue

    const two = (rows[headerRow + 1] ?? []).some(isSubHeadWord)
    const start = headerRow + (two ? 2 : 1)
    const data = rows.slice(start, start + ROWS_LOOKED_AT).filter((row) => {
      const name = cellAt(row, colOf.name)
      return isSet(name) && !isStatRowName(name)
    })
    // Eight items, 40 named rows and a second header line make 16 + 40 + 1 = 57. On a tie the
    // earlier header stays, since a later one must score higher.
    const confidence = 2 * items + data.length + (two ? 1 : 0)
    if (!areStudents(data, colOf) || (best && confidence <= best.confidence)) continue

    const { grade, source } = inferGrade(sheetName, rows, colOf, start)
    const headerMode = two ? 'two' : 'single'
    best = {
      isData: true,
      headerRow,
      headerMode,
      confidence,
      colOf,
      dataRows: data.length,
      grade,
      gradeSource: source,
    }
  }
  return best
}

function readHeader(row: Row): { items: number; colOf: BaseColumns } {
  const colOf: BaseColumns = {}
  let items = 0
  for (const [column, cell] of row.entries()) {
    const base = baseColumnOf(normHeader(cell), colOf)
    // A cell that names an item is never also a base column, and of several columns for the same
    // base the leftmost is kept.
    if (aliasOf(cell)) items += 1
    else if (base) colOf[base] ??= column
  }
  return { items, colOf }
}

function areStudents(rows: readonly Row[], colOf: BaseColumns): boolean {
  const names = rows.filter((row) => namesSomebody(row, colOf)).length
  const sexes = rows.map((row) => cellAt(row, colOf.gender)).filter((cell) => !isBlank(cell))
  const readable = sexes.filter(normGender).length
  const needed = rows.length >= 3 ? SHARE_OF_NAMES : 1
  // No rows at all fail on the first test, before the division. Below three rows each must name
  // somebody; with five, three are enough. At least half of the filled sex cells must be readable,
  // and a sheet with none filled passes.
  return names > 0 && names / rows.length >= needed && sexes.length - readable <= readable
}

/** An unusual name counts when a sex or a class stands beside it. */
function namesSomebody(row: Row, colOf: BaseColumns): boolean {
  const cell = cellAt(row, colOf.name)
  const name = strip(cell)
  // Must come before the name test, so that a hint or a repeated heading in the name column isn't
  // taken for a person.
  if (PLACEHOLDER.test(name)) return false
  if (NAME_RE.test(name)) return true
  const supported =
    normGender(cellAt(row, colOf.gender)) || /班|^\d{1,3}$/.test(strip(cellAt(row, colOf.cls)))
  return Boolean(supported) && typeof cell === 'string' && ANY_NAME.test(name)
}
