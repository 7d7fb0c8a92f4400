import type { CodeMeasure } from '../../measure.ts'
import { scoringOf, students } from './fitness-batch.ts'

/** Records that come from phones. Most of the time goes into writing down what each held before its first score. */
const noHistory: CodeMeasure = {
  of: 'fitness batch without history',
  prepare: () => scoringOf(students()),
}

export default noHistory
