import { listOf, textOf } from '../../../kit/plain-data.ts'

export type FileRole = 'sheet' | 'image' | 'text' | 'doc' | 'other'

const ROLES: readonly (readonly [FileRole, RegExp])[] = [
  ['sheet', /\.(xlsx|xls|csv)$/],
  ['image', /\.(png|jpg|jpeg|webp)$/],
  ['text', /\.(txt|md)$/],
  ['doc', /\.(doc|docx|pdf|wps|pages)$/],
]

/** What a file that is offered as the source of a standard is, by its name. */
export function guessStdFileRole(fileName: string): FileRole {
  const name = textOf(fileName).toLowerCase()
  return ROLES.find(([, ending]) => ending.test(name))?.[0] ?? 'other'
}

/** Whether a text is a score book that names students. It must reach no AI request and no shared standard. */
export function hasStudentInfo(text: string): boolean {
  const lines = textOf(text).split(/[\r\n]/)
  return lines.some(
    (line) => /学籍号|身份证/.test(line) || (line.includes('姓名') && /学号|编号|考号/.test(line)),
  )
}

/** A sheet as the text of an AI request. Nothing is cut, so that checks of length and privacy see all of it. */
export function sheetMatrixForAi(rows: readonly (readonly unknown[])[]): string {
  return Array.from(listOf(rows), (cells, index) => `r${index}: ${listOf(cells).join(' | ')}`).join('\n')
}
