import { publish } from '../../../../kit/publish.ts'
import { isDemo } from '../../feed/empty-feed.ts'
import { groupsHtml } from './audit-card.ts'
import { duplicateStudent, entranceComparable, teamComparable } from './comparable.ts'
import { sourceInfo } from './source-note.ts'

/** Tells the teacher what the numbers of the analysis rest on. */
export const PE_M_ANALYSIS_EVIDENCE = publish('PE_M_ANALYSIS_EVIDENCE', {
  isDemo,
  sourceInfo,
  groupsHtml,
  duplicateStudent,
  entranceComparable,
  teamComparable,
})
