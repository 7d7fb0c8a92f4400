import type { EntranceStandard } from '../standard.ts'
import { createLocalRegions, type LocalRegions, type RegionStore } from './local-regions.ts'
import { type CrowdList, createRecords } from './records.ts'
import { CITIES, PROVINCES, type RegionEntry } from './regions.ts'
import { hasMaterial, standardOf } from './standard-of.ts'

export interface NamedRegion {
  code: string
  name: string
}

/** The directory of regions and their standards. */
export interface Catalogue {
  getRegion(code: string): RegionEntry | null
  /** A province's cities, then those that teachers registered in it. */
  getChildren(code: string): RegionEntry[]
  /** Whether a standard is chosen for the province itself or for one of its cities. */
  selectionMode(code: string): 'city' | 'province'
  registerLocalRegion: LocalRegions['register']
  /** Whether the region has a standard for any cohort. */
  regionHasMaterial(regionCode: string): boolean
  /** The regions with a table of exactly this cohort, by name. */
  listRegionsWithStandard(cohortYear: number | string): NamedRegion[]
  /** Always a standard; where there is no table, its status says why. Its rows are shared: only read them. */
  getStandard(regionCode: string, cohortYear: number | string): EntranceStandard
}

export interface CatalogueDeps {
  /** Keeps the regions that teachers register. */
  store?: RegionStore | undefined
  crowd?: CrowdList | undefined
}

export function createCatalogue({ store, crowd }: CatalogueDeps = {}): Catalogue {
  const local = createLocalRegions(store)
  const records = createRecords(crowd)

  const getRegion = (code: string) =>
    [...PROVINCES, ...CITIES, ...local.all()].find((region) => region.code === code) ?? null
  const getChildren = (code: string) => [...CITIES, ...local.all()].filter((city) => city.parent === code)

  function listRegionsWithStandard(cohortYear: number | string): NamedRegion[] {
    const codes = new Set(records.keys.map((key) => key.replace(/:.*/, '')))
    const regions = [...codes].flatMap((code) => {
      const record = records.find(code, Number(cohortYear))
      return record?.projects.length
        ? [{ code, name: getRegion(code)?.name || record.region_name || code }]
        : []
    })
    return regions.sort((a, b) => a.name.localeCompare(b.name, 'zh-CN'))
  }

  return {
    getRegion,
    getChildren,
    selectionMode: (code) => (getChildren(code).length > 0 ? 'city' : 'province'),
    registerLocalRegion: local.register,
    regionHasMaterial: (code) => hasMaterial(code, records),
    listRegionsWithStandard,
    getStandard: (code, cohort) => standardOf({ code, name: getRegion(code)?.name ?? code, cohort }, records),
  }
}
