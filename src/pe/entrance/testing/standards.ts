/*
 * Supplies tests with real tables from the built-in catalogue and with small made-up projects and
 * standards. The lookups share one catalogue, while each call of a builder returns a new object
 * whose defaults the caller overrides.
 */
import { BUILT_IN_EXAMS } from '../catalogue/built-in.ts'
import { createCatalogue } from '../catalogue/catalogue.ts'
import type { EntranceProject, EntranceStandard } from '../standard.ts'

const catalogue = createCatalogue()

export const builtIn = (regionCode: string, cohort = 2026) => catalogue.getStandard(regionCode, cohort)

/** The tables of every year. */
export const allBuiltIn = () => BUILT_IN_EXAMS.map(({ code, cohort }) => builtIn(code, cohort))

export function builtInProject(id: string, cohort = 2026): EntranceProject {
  // Ids are unique only within a standard, so the first match among the cohort's tables wins.
  const found = allBuiltIn()
    .filter(({ cohort_year }) => cohort_year === cohort)
    .flatMap((standard) => standard.projects)
    .find((project) => project.project_id === id)
  // Returning undefined would hide a mistyped id, since `longRunSeconds` also answers undefined
  // for an absent project.
  if (!found) throw new Error(`No built-in project ${id}`)
  return found
}

export const TAIZHOU = '331000'

/** A boy's results that are worth 9, 8, 9, 10 and 8 in Taizhou, where they total 35. */
export const TAIZHOU_RESULTS = {
  tz_m_1000m: 225,
  tz_m_pullup: 8,
  tz_m_long_jump: 2.42,
  tz_rope: 185,
  tz_volleyball: 40,
}

/** A project in a group of its own name, out of 10. */
export function aProject(id: string, more: Partial<EntranceProject> = {}): EntranceProject {
  // `more` is spread last and replaces whole members. With the default empty ladder `scoreProject`
  // gives null, so a test that needs scores must pass `thresholds`.
  return {
    project_id: id,
    name: id,
    group_id: id,
    unit: '次',
    direction: 'higher_is_better',
    capability: '',
    max_score: 10,
    thresholds: [],
    ...more,
  }
}

export function aStandard(more: Partial<EntranceStandard> = {}): EntranceStandard {
  return {
    standard_id: 'pe-exam-900100-2026',
    region_code: '900100',
    region_name: '某市',
    cohort_year: 2026,
    title: '某市体育中考',
    scheme: '',
    verification_status: 'verified',
    calculation_mode: 'raw_and_official_score',
    max_score: 30,
    projects: [],
    sources: [],
    ...more,
  }
}
