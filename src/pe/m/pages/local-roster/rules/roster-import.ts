import { publish } from '../../../../../kit/publish.ts'
import { alignClasses } from './align.ts'
import { readFile } from './file-limits.ts'
import { merge } from './merge.ts'
import { parse } from './table-check.ts'
import { parseManual } from './typed-list.ts'

/** Turns a typed list or a file into rows of the phone's own roster. It stores and sends nothing. */
export const PE_M_ROSTER_IMPORT = publish('PE_M_ROSTER_IMPORT', {
  parseManual,
  parse,
  alignClasses,
  merge,
  readFile,
})
