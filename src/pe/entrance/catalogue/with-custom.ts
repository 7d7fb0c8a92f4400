import { entryOf, fieldsOf, isMap, listOf } from '../../../kit/plain-data.ts'
import type { EntranceProject, EntranceStandard } from '../standard.ts'

/**
 * The catalogue's standard under the computer's own one of exactly its id, where there is one. Region and cohort stay
 * the catalogue's, whatever that one says of itself.
 */
export function withCustom(base: EntranceStandard, customStandards: unknown): EntranceStandard {
  const { standard_id, region_code, region_name, cohort_year } = base
  const custom = entryOf(fieldsOf(customStandards), standard_id)
  if (!isMap(custom)) return base
  const merged: EntranceStandard = { ...base, ...custom }
  const projects: EntranceProject[] = listOf(merged.projects).filter(Boolean)
  return { ...merged, projects, standard_id, region_code, region_name, cohort_year, is_custom: true }
}
