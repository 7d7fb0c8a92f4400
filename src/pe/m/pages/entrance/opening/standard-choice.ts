import { fieldsOf, textOf } from '../../../../../kit/plain-data.ts'
import type { Catalogue } from '../../../../entrance/catalogue/catalogue.ts'
import { withCustom } from '../../../../entrance/catalogue/with-custom.ts'
import { isReferenceStandard } from '../../../../entrance/scoring/identity.ts'
import type { EntranceStandard } from '../../../../entrance/standard.ts'
import type { HubConfig } from '../../../hub/records.ts'
import type { RegionOverride } from './region-override.ts'

/** The standard that a class is scored by; without projects where its region has no table. */
export interface StandardChoice {
  standard: EntranceStandard
  /** Chosen on the phone, not on the computer. */
  overridden: boolean
}

export interface ChoiceSources {
  catalogue: Pick<Catalogue, 'getStandard'>
  override: RegionOverride | undefined
  year: number
}

const HANGZHOU = '330100'

export function chooseStandard(
  config: HubConfig,
  { catalogue, override, year }: ChoiceSources,
): StandardChoice {
  const { settings, customStandards } = fieldsOf(config['entrance'])
  const { region, cohort } = fieldsOf(settings)
  const base = catalogue.getStandard(
    override?.region || textOf(region) || HANGZHOU,
    override?.cohort || Number(cohort) || year,
  )
  return { standard: withCustom(base, customStandards), overridden: override !== undefined }
}

export function regionLine({ standard, overridden }: StandardChoice): string {
  return `${standard.region_name} · ${standard.cohort_year} 届${overridden ? '（手机自选）' : '（跟随电脑）'}`
}

/** Why the standard's scores are to be taken with care; empty when they are not. */
export function standardWarning(standard: EntranceStandard): string {
  if (isReferenceStandard(standard)) {
    return `当届规则待发布；单项预估沿用 ${standard.reference_from} 届参考，不作为正式总评。登记保留成绩。`
  }
  const isUnverified = standard.verification_status === 'pending_verification' && standard.is_custom !== true
  return isUnverified ? '该地区评分表仍在官方核验中：换算结果仅供参考，请以教育局公布文件为准。' : ''
}
