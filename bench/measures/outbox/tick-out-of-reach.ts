import { browserEnv } from '../../../src/kit/env/browser-env.ts'
import type { CodeMeasure } from '../../measure.ts'
import { openPairedHub } from '../../paired-phone.ts'
import { tickOf } from './tick.ts'

/** The waiting records are for a computer that nobody can reach now. */
const outOfReach: CodeMeasure = {
  of: 'tick, computer out of reach',
  phone: 'paired school year',
  limit: { times: 2 },
  longestBlock: 16,
  prepare: async () => ({ run: tickOf(await openPairedHub(browserEnv(), 'out of reach')) }),
}

export default outOfReach
