import type { CodeMeasure } from '../../measure.ts'
import { submitOnce } from './submit.ts'

/** The same hand-over on a phone that is full of records: nothing may grow with the school year. */
const submitSchoolYear: CodeMeasure = {
  of: 'submit after a school year',
  phone: 'school year',
  limit: { times: 2 },
  prepare: () => ({ run: submitOnce() }),
}

export default submitSchoolYear
