import { num, strip } from '../sheets/cell-text.ts'
import { type Row, sheetRows, type Workbook } from '../sheets/reader.ts'
import { GRADE_SHEET } from '../sheets/score-sheets.ts'

/** A student who is exempt from testing, or on the books but not at school. */
export interface ExemptEntry {
  /** The student's number in the grade's sheet. */
  seq: number
  grade: number | null
  grade_text: string
  class_text: string
  name: string
  note: string
}

export interface SchoolInfo {
  school: string | null
  teachers: string | null
  report_total: number | null
  actual_total: number | null
  exempt: ExemptEntry[]
}

/** What a district workbook says about the school and its exempt students. */
export function parseSchoolInfo(workbook: Workbook): SchoolInfo {
  const info: SchoolInfo = {
    school: null,
    teachers: null,
    report_total: null,
    actual_total: null,
    exempt: [],
  }
  const rows = sheetRows(workbook, '学校信息')
  for (const [i, row] of rows.entries()) {
    const [label, text, heading = ''] = row.map(strip)
    if (label === '学校') info.school ??= text || null
    if (label === '任课教师') info.teachers ??= text || null
    if (heading.includes('上报总人数')) info.report_total = num(row[3])
    if (heading.includes('实际人数')) info.actual_total = num(row[3])
    if (heading.startsWith('序号(对应年级表格中的序号)')) info.exempt.push(...exemptList(rows.slice(i + 1)))
  }
  return info
}

function exemptList(rows: readonly Row[]): ExemptEntry[] {
  const entries: ExemptEntry[] = []
  for (const row of rows) {
    const seq = num(row[2])
    if (seq === null) break
    const [grade_text = '', class_text = '', name = '', note = ''] = row.slice(3).map(strip)
    const grade = grade_text.endsWith('年级') ? (GRADE_SHEET.get(grade_text) ?? null) : null
    entries.push({ seq, grade, grade_text, class_text, name, note })
  }
  return entries
}
