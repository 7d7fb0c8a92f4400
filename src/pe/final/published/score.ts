import { publish } from '../../../kit/publish.ts'
import { aiPrompt } from '../report/ai-prompt.ts'
import { buildSnapshot } from '../report/snapshot.ts'
import { analyze } from '../scoring/analysis.ts'
import { lookupLadder } from '../scoring/conversion-table.ts'
import { convertScore } from '../scoring/convert-score.ts'
import { GRADED_DEFAULTS, normGradeText } from '../scoring/grade-words.ts'
import { criterionLabel, itemsFingerprint, normalizeItem } from '../scoring/item.ts'
import { DEFAULT_BANDS, gradeGapText, level, normBands, validateBands } from '../scoring/legacy-bands.ts'
import { formatRaw, parseRaw } from '../scoring/raw-result.ts'
import { rejudge } from '../scoring/rejudge.ts'
import { normalizeScheme, schemeGradeGapText, schemeLevel } from '../scoring/scheme.ts'
import { isLowerBetter, unitLabel } from '../scoring/units.ts'
import { validateItems } from '../scoring/validate-items.ts'
import { discoverItems } from '../sheets/discover-items.ts'
import { mergeGroupHeaders } from '../sheets/group-headers.ts'
import { matchItemColumns } from '../sheets/match-columns.ts'
import { normName } from '../sheets/name-key.ts'
import { nationalPrefill } from '../sheets/national-prefill.ts'
import { standardsFromRows } from '../sheets/read-standards.ts'
import { sanitizeSheetName } from '../sheets/sheet-name.ts'
import { standardsToRows } from '../sheets/write-standards.ts'

/** The term-end scoring engine. It brings the national tables along, so pages import its single files instead. */
export const PE_FINAL_SCORE = publish('PE_FINAL_SCORE', {
  parseRaw,
  formatRaw,
  unitLabel,
  isLowerBetter,
  criterionLabel,
  normGradeText,
  GRADED_DEFAULTS,
  normalizeItem,
  lookupLadder,
  convertScore,
  validateItems,
  itemsFingerprint,

  DEFAULT_BANDS,
  normBands,
  validateBands,
  level,
  gradeGapText,
  normalizeScheme,
  schemeLevel,
  schemeGradeGapText,
  analyze,
  rejudge,

  normName,
  matchItemColumns,
  discoverItems,
  mergeGroupHeaders,
  standardsToRows,
  standardsFromRows,
  sanitizeSheetName,
  nationalPrefill,

  buildSnapshot,
  aiPrompt,
})
