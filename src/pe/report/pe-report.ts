import { publish } from '../../kit/publish.ts'
import { escapeText } from '../../kit/text/escape-text.ts'
import { safeFileName } from './page/file-name.ts'
import { buildHtml } from './page/html.ts'
import { open, reserve } from './page/open.ts'

/** Reports as pages that can be read, folded, annotated, printed and saved without the app. */
export const PE_REPORT = publish('PE_REPORT', { buildHtml, open, reserve, safeFileName, escapeText })
