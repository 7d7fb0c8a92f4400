import type { CodeMeasure } from '../measure.ts'
import { scoringOf, students } from './fitness-batch.ts'

/** Records that come from phones: the history of each begins before its first score is written. */
const noHistory: CodeMeasure = {
  of: 'fitness batch without history',
  // Reading is part of both times, so this allows three times reading for the scoring itself.
  limit: { times: 4 },
  prepare: () => scoringOf(students()),
}

export default noHistory
