import type { Env } from '../../../../kit/env/env.ts'

export const ACTIVE_KEY = 'pe-m-stopwatch.v1'
export const MIRROR_KEY = 'pe-m-stopwatch-mirror.v1'

/** Whether the stopwatch may hold a timing, for pages that load it only when it is needed. */
export function mayHoldTiming({ session, local }: Pick<Env, 'session' | 'local'>): boolean {
  return session.get(ACTIVE_KEY) !== null || local.get(MIRROR_KEY) !== null
}
