import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { published } from '../../../../../kit/publish.ts'
import { createCatalogue } from '../../../../entrance/catalogue/catalogue.ts'
import type { CrowdList } from '../../../../entrance/catalogue/records.ts'

/** The standards that come with the app, without the means to import others. */
export const STANDARDS = createCatalogue({
  store: browserEnv().local,
  crowd: published<CrowdList>('PE_ENTRANCE_STANDARDS_CROWD'),
})
