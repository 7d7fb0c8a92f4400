import { publish } from '../../kit/publish.ts'
import { checkAiInput } from './ai-guard.ts'
import { readFile } from './read-file.ts'
import { recognizeTables } from './recognize.ts'
import { fromDocxHtml } from './word-tables.ts'
import { normalizeGender, normalizeUnit } from './words.ts'
import { fromWorkbook } from './workbook.ts'

/** Reads the tables of spreadsheets and Word files, and finds the scoring tables among them. */
export const PE_STANDARD_FILE = publish('PE_STANDARD_FILE', {
  readFile,
  fromWorkbook,
  fromDocxHtml,
  recognizeTables,
  normalizeGender,
  normalizeUnit,
  checkAiInput,
})
