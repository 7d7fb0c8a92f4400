import { publish } from '../../../kit/publish.ts'
import { normClass } from '../../class-key.ts'
import { defaultComparePair } from '../ingest/compare-pair.ts'
import { matchIngestRow } from '../ingest/match-row.ts'
import { rosterDivergence } from '../ingest/roster-divergence.ts'
import { standardErrorText } from '../ingest/standard-error-text.ts'
import { verifiedWrite } from '../ingest/verified-write.ts'

/** What the phone and the teacher's computer must do alike with term-end batches. */
export const PE_FINAL_APP_UTILS = publish('PE_FINAL_APP_UTILS', {
  normClass,
  matchIngestRow,
  standardErrorText,
  rosterDivergence,
  verifiedWrite,
  defaultComparePair,
})
