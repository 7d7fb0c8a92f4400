import { publish } from '../../../../kit/publish.ts'
import { checkRows } from './check.ts'
import { looksLikeScore } from './detect.ts'
import { parseScores } from './parse.ts'
import { readValue, unitLabel } from './value.ts'

/** Reads lists of names and results. It only reads and checks; who asks also scores and saves. */
export const PE_SCORE_TEXT = publish('PE_SCORE_TEXT', {
  parse: parseScores,
  value: readValue,
  check: checkRows,
  unitLabel,
  looksLikeScore,
})
