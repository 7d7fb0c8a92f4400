import { browserEnv } from '../../../kit/env/browser-env.ts'
import { publish, published } from '../../../kit/publish.ts'
import type { MHub } from '../hub/mhub-api.ts'
import { createFormDrafts } from './form-drafts-store.ts'

/** The phone's store of form drafts. */
export const MFORM = publish(
  'MFORM',
  createFormDrafts(browserEnv(), () => published<MHub>('MHUB')),
)
