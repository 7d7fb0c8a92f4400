import { type Fields, fieldsOf, isMap, isSet } from '../../../../kit/plain-data.ts'
import { asList } from '../cells.ts'
import { type CustomStandardResult, parseCustomStandard } from '../custom/custom-standard.ts'
import type { DraftFacts, RuleChecker } from '../draft.ts'
import { parseAiStandardDraft } from './ai-draft.ts'

export type ValidatedStandard = CustomStandardResult & DraftFacts

/** Checks a whole standard before it is kept or shared: a new import strictly, one of the older kind as a sheet. */
export function validateStandard(given: unknown, rule?: RuleChecker): ValidatedStandard {
  const standard = fieldsOf(given)
  const isNewImport = Boolean(
    standard['calculation_rules'] || standard['calculation_pending'] || standard['ai_import'],
  )
  const draft = parseAiStandardDraft(
    isMap(given) && withoutEstimateMarks(given),
    { allowLegacy: !isNewImport },
    rule,
  )
  const parsed = parseCustomStandard(draft.rows, draft.structure, { strictAi: isNewImport })
  const ok = draft.ok && parsed.ok
  const originals = asList(standard['projects']).filter(isMap)
  return {
    ...parsed,
    ok,
    errors: draft.ok ? parsed.errors : draft.notes,
    projects: ok ? parsed.projects.map((project, at) => ({ ...originals[at], ...project })) : parsed.projects,
    max_score: isSet(standard['max_score']) ? parsed.max_score : null,
    calculation_rules: draft.calculation_rules ?? null,
    unresolved: draft.unresolved ?? [],
    evidence: draft.evidence ?? null,
    region_name: draft.region_name ?? '',
    cohort_year: draft.cohort_year ?? '',
  }
}

/** The catalogue's own mark is no rule of a source. It blocks nothing, and comes back with the other fields. */
function withoutEstimateMarks(standard: Fields) {
  const { projects } = standard
  if (!Array.isArray(projects)) return standard
  return {
    ...standard,
    projects: projects.map((row) => (isMap(row) ? { ...row, estimated: null } : row)),
  }
}
