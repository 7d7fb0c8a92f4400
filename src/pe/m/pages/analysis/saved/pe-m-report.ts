import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { publish } from '../../../../../kit/publish.ts'
import { PE_M_IDENTITY } from '../identity/pe-m-identity.ts'
import { browserFiles } from './browser-files.ts'
import { createSavedReports } from './saved-reports.ts'

/** Saved analysis reports, and their exports as text and as a picture. */
export const PE_M_REPORT = publish(
  'PE_M_REPORT',
  createSavedReports({ env: browserEnv(), identity: PE_M_IDENTITY, files: browserFiles }),
)
