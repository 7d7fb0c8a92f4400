/*
 * Assembles the standards catalogue and the import functions into one object and publishes it as
 * PE_ENTRANCE_STANDARDS. Most functions pass through unchanged, while the three that can check
 * formal-total rules are wrapped so that they receive the injected checker. The remaining
 * dependencies go to the catalogue. The instance at the end is built once, as the module loads.
 */
import { publish, published } from '../../kit/publish.ts'
import { type CatalogueDeps, createCatalogue } from './catalogue/catalogue.ts'
import { localRegionCode, type RegionStore } from './catalogue/local-regions.ts'
import { requiredMaterials } from './catalogue/pending-materials.ts'
import type { CrowdList } from './catalogue/records.ts'
import { CITY_GROUPS, PROVINCES } from './catalogue/regions.ts'
import { statusLabel } from './catalogue/status-words.ts'
import { PE_ENTRANCE_RULE } from './entrance-rule.ts'
import { type AiDraftOptions, mergeAiDrafts, parseAiStandardDraft } from './import/ai/ai-draft.ts'
import { validateStandard } from './import/ai/validate-standard.ts'
import { parseCustomStandard } from './import/custom/custom-standard.ts'
import type { RuleChecker, StandardDraft } from './import/draft.ts'
import { guessStdFileRole, hasStudentInfo, sheetMatrixForAi } from './import/file-guards.ts'
import { mergeStandardDrafts } from './import/merge/merge-drafts.ts'
import { COMMON_PROJECT_LIB, matchProjectLib } from './import/project-library.ts'
import { matchScoreColumns, normScoreHeader, templateHeaders } from './import/score-columns.ts'
import { ambiguousSecondsNote, toSeconds } from './import/seconds.ts'
import { parseStandardSource } from './import/source-file.ts'
import { blankStandardSheets } from './import/template.ts'

export interface StandardsDeps extends CatalogueDeps {
  /**
   * Without a checker, an AI draft that lacks its rules is still reported, but rules that are
   * present are not validated.
   */
  rule?: RuleChecker
}

const platformStore: RegionStore = {
  // The storage is looked up inside each call, so building this object touches no localStorage.
  get: (key) => globalThis.localStorage.getItem(key),
  set: (key, text) => globalThis.localStorage.setItem(key, text),
}

/** The catalogue and the import of a teacher's own. Made without an interpreter, it checks no formal rules. */
export function createEntranceStandards({ rule, ...world }: StandardsDeps = {}) {
  return {
    PROVINCES,
    CITY_GROUPS,
    ...createCatalogue(world),
    localRegionCode,
    requiredMaterials,
    statusLabel,
    COMMON_PROJECT_LIB,
    matchProjectLib,
    toSeconds,
    ambiguousSecondsNote,
    blankStandardSheets,
    parseCustomStandard,
    parseAiStandardDraft: (input: unknown, options?: AiDraftOptions) =>
      parseAiStandardDraft(input, options, rule),
    validateStandard: (standard: unknown) => validateStandard(standard, rule),
    mergeAiDrafts,
    parseStandardSource,
    // The wrapper accepts the drafts alone, so an extra argument from a caller can never land in
    // the rule parameter.
    mergeStandardDrafts: (drafts: readonly StandardDraft[]) => mergeStandardDrafts(drafts, rule),
    guessStdFileRole,
    hasStudentInfo,
    sheetMatrixForAi,
    templateHeaders,
    normScoreHeader,
    matchScoreColumns,
  }
}

export const PE_ENTRANCE_STANDARDS = publish(
  'PE_ENTRANCE_STANDARDS',
  createEntranceStandards({
    rule: PE_ENTRANCE_RULE,
    store: platformStore,
    crowd: published<CrowdList>('PE_ENTRANCE_STANDARDS_CROWD'),
  }),
)
