/*
 * Tells the layout of a workbook from the top rows of its sheets alone. Three tests run from the
 * narrowest to the loosest: national headers, then the district's template, then the probe for
 * other layouts. The first that finds a sheet settles the format for the whole workbook.
 */
import { strip } from '../sheets/cell-text.ts'
import { sheetHeadRows, type Workbook } from '../sheets/reader.ts'
import { GRADE_SHEET } from '../sheets/score-sheets.ts'
import { probeDataSheet, type SheetProbe } from './probe.ts'

export interface FormatDetection {
  /** The national upload, the district's template, another school's layout, or none of them. */
  format: 'guojia' | 'quishi' | 'generic' | 'unknown'
  /** The sheets that hold students. */
  sheets: string[]
  /**
   * Set for the district and generic formats only; a national result leaves it out even where it
   * passed over sheets.
   */
  omitted?: string[]
  probe?: Record<string, SheetProbe>
}

/** The layout of a workbook, told from the heads of its sheets. */
export function detectFormat(workbook: Workbook): FormatDetection {
  const names = workbook.SheetNames
  const others = (sheets: readonly string[]) => names.filter((name) => !sheets.includes(name))

  const national = names.filter((name) => isNational(workbook, name))
  if (national.length > 0) return { format: 'guojia', sheets: national }

  const district = names.filter((name) => isDistrict(workbook, name))
  if (district.length > 0) return { format: 'quishi', sheets: district, omitted: others(district) }

  const probes = names.flatMap((name) => {
    const probe = probeDataSheet(sheetHeadRows(workbook, name), name)
    return probe ? [[name, probe] as const] : []
  })
  const sheets = probes.map(([name]) => name)
  if (sheets.length === 0) return { format: 'unknown', sheets, probe: {} }
  return { format: 'generic', sheets, probe: Object.fromEntries(probes), omitted: others(sheets) }
}

function isNational(workbook: Workbook, name: string): boolean {
  const [header = []] = headTexts(workbook, name, 1)
  const has = (word: RegExp) => header.some((text) => word.test(text))
  // 学籍号 alone is not enough, since other layouts have an id column too.
  return has(/^年级编号/) || (has(/学籍号/) && has(/民族代码/))
}

function isDistrict(workbook: Workbook, name: string): boolean {
  if (!GRADE_SHEET.has(name)) return false
  const [first, second, third] = headTexts(workbook, name, 3)
  if (first?.[2] !== '姓名' || !second || !third) return false
  // A cell that is just 男 or 女 shows that students already begin in the second row, so this cannot
  // be the template with two header rows.
  const isStudent = second.includes('男') || second.includes('女')
  return !isStudent && second.some((text) => /成绩|得分|等级|单位/.test(text))
}

function headTexts(workbook: Workbook, name: string, count: number): string[][] {
  return sheetHeadRows(workbook, name, count).map((row) => row.map(strip))
}
