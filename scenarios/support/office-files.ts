import { CFB, utils, write } from '@e965/xlsx'

type Cells = readonly (readonly (string | number)[])[]

/** A cell of a Word table: its text, or a text that spans columns or begins or continues a merge downwards. */
export type WordCell = string | { text?: string; columns?: number; down?: 'restart' | 'continue' }

/** A workbook with a sheet of each name. */
export function xlsxOf(sheets: Record<string, Cells>): Buffer {
  const workbook = utils.book_new()
  for (const [name, rows] of Object.entries(sheets)) {
    utils.book_append_sheet(workbook, utils.aoa_to_sheet(rows.map((row) => [...row])), name)
  }
  return write(workbook, { type: 'buffer', bookType: 'xlsx' })
}

/** A csv as spreadsheet programs on Chinese systems save it. */
export function gb18030CsvOf(rows: Cells): Buffer {
  // Node can only decode it, so the table of two-byte codes is read backwards.
  const decoder = new TextDecoder('gb18030')
  const codes = new Map<string, number[]>()
  for (let lead = 0x81; lead <= 0xfe; lead++) {
    for (let trail = 0x40; trail <= 0xfe; trail++)
      codes.set(decoder.decode(Uint8Array.of(lead, trail)), [lead, trail])
  }
  const text = rows.map((row) => row.join(',')).join('\r\n')
  return Buffer.from([...text].flatMap((letter) => codes.get(letter) ?? [letter.charCodeAt(0)]))
}

/** A Word file of one table. */
export function docxOf(rows: readonly (readonly WordCell[])[]): Buffer {
  const table = rows.map((row) => `<w:tr>${row.map(wordCell).join('')}</w:tr>`).join('')
  const namespace = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
  const body = `<w:document xmlns:w="${namespace}"><w:body><w:tbl>${table}</w:tbl></w:body></w:document>`
  const archive = CFB.utils.cfb_new()
  CFB.utils.cfb_add(archive, '/word/document.xml', Buffer.from(body))
  return Buffer.from(CFB.write(archive, { type: 'buffer', fileType: 'zip' }))
}

function wordCell(cell: WordCell): string {
  const { text = '', columns = 1, down } = typeof cell === 'string' ? { text: cell } : cell
  const merges = `<w:gridSpan w:val="${columns}"/>${down ? `<w:vMerge w:val="${down}"/>` : ''}`
  return `<w:tc><w:tcPr>${merges}</w:tcPr><w:p><w:r><w:t>${text}</w:t></w:r></w:p></w:tc>`
}
