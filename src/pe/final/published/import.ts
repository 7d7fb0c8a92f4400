import { publish } from '../../../kit/publish.ts'
import { buildLocalBatch } from '../local-batch/build.ts'
import { calculateLocalBatch } from '../local-batch/calculation.ts'
import { updateLocalCell, updateLocalScheme, updateLocalSettings } from '../local-batch/changes.ts'
import { MAX_FILE_BYTES } from '../score-file/limits.ts'
import { previewSource } from '../score-file/preview-source.ts'
import { readFile } from '../score-file/read-file.ts'
import { reviewAgainstConfig } from '../score-file/review.ts'

/** Score files read on the phone, and the batches that the phone keeps by itself. Nothing here sends or stores. */
export const PE_M_FINAL_IMPORT = publish('PE_M_FINAL_IMPORT', {
  MAX_FILE_BYTES,
  readFile,
  previewSource,
  reviewAgainstConfig,
  buildLocalBatch,
  calculateLocalBatch,
  updateLocalCell,
  updateLocalSettings,
  updateLocalScheme,
})
