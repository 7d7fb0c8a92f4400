import type { FileReaders } from '../../standard-file/collaborators.ts'
import { type ChosenFile, readFile as readTables } from '../../standard-file/read-file.ts'
import { MAX_FILE_BYTES } from './limits.ts'
import type { FinalFilePreview, PreviewOptions } from './preview.ts'
import { previewSource } from './preview-source.ts'
import { withSizeGuards } from './size-guards.ts'

/** The preview of a spreadsheet or Word file. Fails, in the teacher's words, for one that is too large to open. */
export async function readFile(
  file: ChosenFile & { size?: number },
  readers: FileReaders = {},
  options: PreviewOptions = {},
): Promise<FinalFilePreview> {
  if ((file.size ?? 0) > MAX_FILE_BYTES) throw new Error('文件超过 8 MB，请拆分后再导入')
  return previewSource(await readTables(file, withSizeGuards(readers)), options)
}
