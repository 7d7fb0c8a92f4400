import { publish } from '../../../kit/publish.ts'
import { checkRows } from './score-text-check.ts'
import { looksLikeScore } from './score-text-detect.ts'
import { parseScores } from './score-text-parse.ts'
import { readValue, unitLabel } from './score-text-value.ts'

/** Reads lists of names and results. It only reads and checks; who asks also scores and saves. */
export const PE_SCORE_TEXT = publish('PE_SCORE_TEXT', {
  parse: parseScores,
  value: readValue,
  check: checkRows,
  unitLabel,
  looksLikeScore,
})
