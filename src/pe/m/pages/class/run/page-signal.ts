import { browserEnv } from '../../../../../kit/env/browser-env.ts'
import { createStartSignal } from './start-signal.ts'

/** The page's one start signal: the stopwatch plays it too. */
export const startSignal = createStartSignal(browserEnv().page)
