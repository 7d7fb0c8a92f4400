import { errorText } from '../../../../../kit/text/error-text.ts'
import { standardErrorText } from '../../../../final/ingest/standard-error-text.ts'
import type { FinalFilePreview, PreviewOptions } from '../../../../final/score-file/preview.ts'
import { readFile } from '../../../../final/score-file/read-file.ts'
import { StandardError } from '../../../../final/scoring/standard-error.ts'
import { readersFor } from '../../../../standard-file/readers.ts'

/** Reads a score file on the phone; the library for its kind is fetched now. */
export async function readScoreFile(file: File, options: PreviewOptions): Promise<FinalFilePreview> {
  return readFile(file, await readersFor(file.name), options)
}

/** A failure in the teacher's words: the engine's own are code words. */
export function failureText(error: unknown): string {
  return error instanceof StandardError ? standardErrorText(error.message) : errorText(error, '未知错误')
}
