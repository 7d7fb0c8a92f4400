import type { Env } from '../../../kit/env/env.ts'
import { DAY_MS } from '../../../kit/time/cloud-days.ts'
import { localDate } from '../../../kit/time/local-date.ts'

const LONGEST_REST_MS = 14 * DAY_MS

/** Nobody is expected to go on with a test that had its last result before this day. */
export const earliestToGoOn = (clock: Env['clock']): string => localDate(clock, clock.now() - LONGEST_REST_MS)
