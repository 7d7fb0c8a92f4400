/** What was read from a score file, before anybody has decided anything about it. */
export interface FinalFilePreview {
  /** No issue is an error. */
  ok: boolean
  projects: FinalFileProject[]
  students: FinalFileStudent[]
  /** Each class as the rows spell it. */
  classes: { name: string; count: number }[]
  issues: FinalImportIssue[]
  tableCount: number
}

/** One column of one table. */
export interface FinalFileProject {
  /** "p1", "p2", ... through the whole file. */
  key: string
  name: string
  header: string
  /** A result, or a score that is already converted. */
  kind: 'raw' | 'score'
  table: string
}

export interface FinalFileStudent {
  name: string
  className: string
  studentNumber: string
  /** As the file has it: never a uid of the computer's until the review has confirmed it. */
  studentUid: string
  gender: string
  grade: string
  values: { projectKey: string; raw: string }[]
  missingProjects: string[]
  source: Place
}

/** The table is empty for the whole file, the row 0 for a whole table. */
export interface Place {
  table: string
  row: number
}

export interface FinalImportIssue extends Place {
  severity: 'error' | 'warning'
  code: string
  message: string
}

export interface PreviewOptions {
  /** The class of rows that name none. */
  className?: string | undefined
  /** The file is to stay on the phone, where a student needs no number. */
  localOnly?: boolean | undefined
}

export const WHOLE_FILE: Place = { table: '', row: 0 }

export function errorAt({ table, row }: Place, code: string, message: string): FinalImportIssue {
  return { severity: 'error', code, table, row, message }
}

export function warningAt({ table, row }: Place, code: string, message: string): FinalImportIssue {
  return { severity: 'warning', code, table, row, message }
}

export function hasNoError(issues: readonly FinalImportIssue[]): boolean {
  return issues.every(({ severity }) => severity !== 'error')
}
