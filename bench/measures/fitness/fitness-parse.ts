/*
 * Reads the made-up district workbook once while preparing, then times finding its sheets and
 * parsing each of them.
 */
import * as XLSX from '@e965/xlsx'
import { FitCore } from '../../../src/pe/fitness/fitness-core.ts'
import { primarySchool } from '../../../stand-ins/computer/school/fitness/samples.ts'
import { districtWorkbook } from '../../../stand-ins/computer/school/fitness/workbooks.ts'
import type { CodeMeasure } from '../../measure.ts'

/** Making records of a school's workbook, against the library's reading of the file. */
const fitnessParse: CodeMeasure = {
  of: 'parsing 2,400 students',
  limit: { times: 1 },
  prepare() {
    // FitCore needs the library before it is handed to the workbook builder and used in the run.
    FitCore.setXLSX(XLSX)
    const file = districtWorkbook(FitCore, primarySchool())
    // Read outside the run, so that the run carries no cost of opening the file.
    const workbook = XLSX.read(file)
    return {
      run: () =>
        FitCore.detectFormat(workbook).sheets.map((sheet) => FitCore.parseGradeSheet(workbook, sheet)),
      reference: () => XLSX.read(file),
    }
  },
}

export default fitnessParse
