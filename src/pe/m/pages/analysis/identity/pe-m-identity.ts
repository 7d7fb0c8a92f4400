import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { publish } from '../../../../../kit/publish.ts'
import { createIdentity } from './identity.ts'

/** The teacher of the analysis page. The hub finds it by this name, and masks the page when the identity ends. */
export const PE_M_IDENTITY = publish('PE_M_IDENTITY', createIdentity(browserEnv()))
