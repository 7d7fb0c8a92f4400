/*
 * Turns fitness records into the bytes of xlsx files. The headers and rows come from the `core`
 * that the caller passes in; the functions here choose the records, put header and rows together
 * as arrays of cells, and name the sheets. Each workbook then goes through `fileOf`, which writes
 * it out.
 */
import { utils, type WorkSheet, write } from '@e965/xlsx'
import type { FitCore } from '../../../../src/pe/fitness/fitness-core.ts'
import type { FitnessDetailRecord } from '../../../../src/pe/fitness/record.ts'

export type Core = typeof FitCore

type Records = readonly FitnessDetailRecord[]

const GRADE_SHEETS = ['小一', '小二', '小三', '小四', '小五', '小六']

/** The district's report: a sheet for each primary grade, and the statistics. */
export function districtWorkbook(core: Core, records: Records): Uint8Array<ArrayBuffer> {
  const sheets: Record<string, WorkSheet> = {}
  // A grade without students gets no sheet of its own, but it still stands here with an empty
  // list, so the statistics receive all six grades. Records of other grades appear in neither.
  const byGrade: Record<number, Records> = {}
  for (const [i, name] of GRADE_SHEETS.entries()) {
    const grade = i + 1
    const students = records.filter((record) => record.grade === grade)
    // The second argument numbers the students from 1 within their grade.
    const rows = students.map((record, at) => core.gradeRowAoa(record, at + 1, grade))
    if (rows.length > 0) sheets[name] = utils.aoa_to_sheet([...core.gradeHeaderAoa(grade), ...rows])
    byGrade[grade] = students
  }
  return fileOf({ ...sheets, 数据统计: utils.aoa_to_sheet(core.buildStatsSheet(byGrade)) })
}

export function nationalWorkbook(core: Core, records: Records): Uint8Array<ArrayBuffer> {
  const { header } = core.nationalHeaderFor(records)
  // Each row is built against the same header that is written above it, which keeps the columns in
  // line.
  const rows = records.map((record) => core.nationalRowAoa(record, '示范', header))
  return fileOf({ 上报表: utils.aoa_to_sheet([header, ...rows]) })
}

export function rosterWorkbook(core: Core, records: Records): Uint8Array<ArrayBuffer> {
  const options = { withScores: true, identityFromRecords: true, students: [] }
  const { header, rows, tips, colWidths } = core.buildNationalRoster(null, records, options)
  const roster = { ...utils.aoa_to_sheet([header, ...rows]), '!cols': colWidths.map((wch) => ({ wch })) }
  return fileOf({ 登记表: roster, 填写说明: utils.aoa_to_sheet(tips) })
}

export function fileOf(sheets: Record<string, WorkSheet>): Uint8Array<ArrayBuffer> {
  // Sheets appear in the order in which their keys were added, so the statistics come after the
  // grades.
  const workbook = { SheetNames: Object.keys(sheets), Sheets: sheets }
  return new Uint8Array(write(workbook, { type: 'array', bookType: 'xlsx', compression: true }))
}
