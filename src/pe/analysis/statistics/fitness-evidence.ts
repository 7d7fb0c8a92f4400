import { publish } from '../../../kit/publish.ts'
import { comparisonBasis } from './comparison-basis.ts'
import { exemptForScope } from './exempt.ts'
import { source } from './result-source.ts'
import { groups } from './sample-groups.ts'

/** What stands behind the fitness figures: the records, their origin, and whether two may be compared. */
export const PE_FITNESS_EVIDENCE = publish('PE_FITNESS_EVIDENCE', {
  groups,
  source,
  exemptForScope,
  comparisonBasis,
})
