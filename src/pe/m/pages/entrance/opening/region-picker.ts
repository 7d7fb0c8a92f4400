/*
 * Asks for a region in one sheet, or in two when the teacher switches the cohort first. The result
 * is an override that the caller may store; nothing is stored here.
 */
import type { Catalogue } from '../../../../entrance/catalogue/catalogue.ts'
import type { EntranceStandard } from '../../../../entrance/standard.ts'
import type { MHub, SheetAction } from '../../../hub/mhub-api.ts'
import type { RegionOverride } from './region-override.ts'

interface Deps {
  hub: Pick<MHub, 'sheet'>
  catalogue: Pick<Catalogue, 'listRegionsWithStandard'>
  year: number
}

const SWITCH_YEAR = 'switch-year'
const REGION = 'r:'
const NO_REGION: SheetAction = { k: 'none', label: '该届暂无内置评分表，请在电脑端导入官方文件' }

/** Asks for another region, of the cohort in use or of the next one; nothing when the teacher chooses none. */
export async function askForRegion(
  { hub, catalogue, year }: Deps,
  { region_code, cohort_year }: EntranceStandard,
): Promise<RegionOverride | undefined> {
  const ask = (cohort: number, switchLabel: string) => {
    const regions = catalogue.listRegionsWithStandard(cohort).map(({ code, name }) => ({
      k: REGION + code,
      label: code === region_code ? `${name}（当前）` : name,
      hint: code,
    }))
    const offered = regions.length > 0 ? regions : [NO_REGION]
    return hub.sheet(`选择地区（${cohort} 届）`, [...offered, { k: SWITCH_YEAR, label: switchLabel }])
  }
  // The prefix separates regions from the other rows, so the placeholder row or an undefined
  // answer yields no choice.
  const choiceOf = (answer: string | undefined, cohort: number) =>
    answer?.startsWith(REGION) ? { region: answer.slice(REGION.length), cohort } : undefined

  // The set drops a repeated year: for year 2026 and cohort 2026 the list is 2026, 2027.
  const cohorts = [...new Set([year, year + 1, cohort_year])].sort((one, other) => one - other)
  const answer = await ask(cohort_year, `换一届（${cohorts.join(' / ')}）`)
  if (answer !== SWITCH_YEAR) return choiceOf(answer, cohort_year)
  // The remainder leads from the last cohort to the first: in 2026, 2027, 2029, cohort 2029 has
  // index 2, and (2 + 1) % 3 gives 2026.
  const next = cohorts[(cohorts.indexOf(cohort_year) + 1) % cohorts.length] ?? year
  return choiceOf(await ask(next, '再换一届'), next)
}
