import { onDemand } from '../../kit/on-demand.ts'
import type { DocxConverter, FileReaders, SpreadsheetReader } from './collaborators.ts'
import { fileKindOf } from './read-file.ts'
import { unreadableText } from './unreadable.ts'

const spreadsheetLibrary = onDemand('表格读取组件', () => import('@e965/xlsx'))
const wordLibrary = onDemand('Word 读取组件', () => import('mammoth'))

/**
 * The real readers for a file of this name: only the library of its kind is fetched, and none for a file that
 * `readFile` refuses. Fails with `NotFetched` while the library is out of reach.
 */
export async function readersFor(fileName: string): Promise<FileReaders> {
  const kind = fileKindOf(fileName)
  if (!kind) return {}
  // What a `DOMParser` makes runs no script and loads no picture as long as it is attached to no page.
  return kind === 'docx'
    ? { docx: await docxConverter(), html: new DOMParser() }
    : { spreadsheet: await spreadsheetReader() }
}

async function spreadsheetReader(): Promise<SpreadsheetReader> {
  const { read, utils } = await spreadsheetLibrary.get()
  return {
    utils,
    read(content, options) {
      try {
        return read(content, options)
      } catch (cause) {
        throw unreadable('表格', cause)
      }
    },
  }
}

async function docxConverter(): Promise<DocxConverter> {
  const { default: library } = await wordLibrary.get()
  return {
    convertToHtml: (file) =>
      library.convertToHtml(file).catch((cause: unknown) => {
        throw unreadable('Word ', cause)
      }),
  }
}

function unreadable(what: string, cause: unknown): Error {
  return new Error(unreadableText(what), { cause })
}
