import { browserEnv } from '../../../../kit/env/browser-env.ts'
import { soundOnDemand } from '../../../../kit/on-demand.ts'
import address from './audio/rope-60s-single.mp3?url'

/** The recorded start, minute and stop for rope skipping. */
export const minuteRopeSound = soundOnDemand(browserEnv(), address)
