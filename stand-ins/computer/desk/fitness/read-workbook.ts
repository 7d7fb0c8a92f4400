/*
 * Turns the bytes of a workbook into scored records, exemptions and readable remarks. The detected
 * format decides which parser each sheet goes to; the results of all sheets are then joined, rid
 * of statistics rows and scored together.
 */
import { read } from '@e965/xlsx'
import type { Remark } from '../../../../src/pe/fitness/import/remarks.ts'
import type { FitnessDetailRecord } from '../../../../src/pe/fitness/record.ts'
import type { Core } from '../../school/fitness/workbooks.ts'

/** A file's students, scored and ready to be saved, and what there is to say about its rows. */
export function readWorkbook(core: Core, bytes: Uint8Array) {
  const workbook = read(bytes)
  const { format, sheets, probe } = core.detectFormat(workbook)
  const results = sheets.map((sheet) => {
    if (format === 'guojia') return { sheet, ...core.parseNationalSheet(workbook, sheet) }
    // The probe may know nothing of a sheet; the parser then gets undefined for each of these
    // options.
    const { headerRow, headerMode, grade, gradeSource } = probe?.[sheet] ?? {}
    return { sheet, ...core.parseGradeSheet(workbook, sheet, { headerRow, headerMode, grade, gradeSource }) }
  })
  const { keep } = core.splitStatRows(results.flatMap<FitnessDetailRecord>(({ records }) => records))
  // Nothing is taken from the return value: the scores reach the caller through the records in
  // `keep`, so this has to come before they are handed on.
  core.autoScoreBatch(keep)
  return {
    format,
    records: keep,
    exempt: core.parseSchoolInfo(workbook).exempt,
    errors: results.flatMap(({ sheet, errors = [] }) => errors.map((error) => inWords(sheet, error))),
    warnings: results.flatMap(({ sheet, warnings }) => warnings.map((warning) => inWords(sheet, warning))),
  }
}

/**
 * A remark that is already text stays as it is. Otherwise the sheet and row go in front: row 3 of
 * sheet `A` gives `A 第 3 行：…`, and a null row gives `A：…`.
 */
function inWords(sheet: string, remark: string | Remark): string {
  if (typeof remark === 'string') return remark
  return `${sheet}${remark.row === null ? '' : ` 第 ${remark.row} 行`}：${remark.msg}`
}
