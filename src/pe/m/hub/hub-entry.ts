import { browserEnv } from '../../../kit/env/browser-env.ts'
import { publish } from '../../../kit/publish.ts'
import { createHub } from './create-hub.ts'

const made = createHub(browserEnv(), { page: document })

/** The page's road to the teacher's computer, published as `MHUB`. */
export const MHUB = publish('MHUB', made.hub)

/** Tells every module of the page whether the teacher whom it was opened for is still there. */
export const { watchTeacherContext, loadReceipts, loadLiveReceipts, withOutboxStorage } = made
