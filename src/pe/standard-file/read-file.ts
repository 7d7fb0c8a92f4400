import type { FileReaders, SpreadsheetReader, Workbook } from './collaborators.ts'
import type { StandardFileSource } from './source.ts'
import { fromDocxHtml } from './word-tables.ts'
import { fromWorkbook, NO_SPREADSHEET_READER } from './workbook.ts'

/** The platform's `File` is one. */
export interface ChosenFile {
  name: string
  arrayBuffer(): Promise<ArrayBuffer>
}

const FILE_KINDS = ['xlsx', 'xls', 'csv', 'docx'] as const

/** Which of the readable kinds a file is by its name; nothing for any other. */
export function fileKindOf(name: string): (typeof FILE_KINDS)[number] | undefined {
  const ending = name.trim().toLowerCase().split('.').pop()
  return FILE_KINDS.find((kind) => kind === ending)
}

/** The tables of a spreadsheet or Word file. It sets no size limit: importers wrap the readers in theirs. */
export async function readFile(file: ChosenFile, readers: FileReaders = {}): Promise<StandardFileSource> {
  const kind = fileKindOf(file.name)
  if (!kind) throw new Error('请选择 xlsx/xls/csv/docx 文件；旧版 doc 请另存为 docx')
  const content = await contentOf(file)
  if (kind === 'docx') return readWord(content, readers)
  const { spreadsheet } = readers
  if (!spreadsheet) throw new Error(NO_SPREADSHEET_READER)
  return fromWorkbook(openWorkbook(new Uint8Array(content), kind === 'csv', spreadsheet), spreadsheet)
}

async function contentOf(file: ChosenFile): Promise<ArrayBuffer> {
  try {
    return await file.arrayBuffer()
  } catch (cause) {
    throw new Error('文件读取失败', { cause })
  }
}

async function readWord(content: ArrayBuffer, { docx, html }: FileReaders): Promise<StandardFileSource> {
  if (!docx) throw new Error('本地 Word 读取组件未就绪')
  const converted = await docx.convertToHtml({ arrayBuffer: content })
  const source = fromDocxHtml(converted.value, html)
  const remarks = converted.messages.map(
    (remark) => (typeof remark === 'object' && remark.message) || String(remark),
  )
  return { ...source, warnings: [...source.warnings, ...remarks] }
}

function openWorkbook(bytes: Uint8Array, isText: boolean, reader: SpreadsheetReader): Workbook {
  const shown = { cellNF: true, cellText: true } as const
  if (!isText) return reader.read(bytes, { ...shown, type: 'array' })
  // Read as written, a student number keeps its leading zeros and "3:40" does not become a time of day.
  return reader.read(decodeCsv(bytes), { ...shown, type: 'string', raw: true })
}

/** Spreadsheet programs on Chinese systems save GB18030 and do not say so. */
function decodeCsv(bytes: Uint8Array): string {
  const text = new TextDecoder('utf-8').decode(bytes)
  return text.includes('\uFFFD') ? new TextDecoder('gb18030').decode(bytes) : text
}
