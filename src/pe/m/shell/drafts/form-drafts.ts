import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { publish } from '../../../../kit/publish.ts'
import { MHUB } from '../../hub/hub-entry.ts'
import { createFormDrafts } from './store.ts'

/** The phone's store of form drafts. */
export const MFORM = publish('MFORM', createFormDrafts(browserEnv(), MHUB))
