import type { Env } from '../../../../../kit/env/env.ts'
import { listOf } from '../../../../../kit/plain-data.ts'

const KEY = 'pe-m-team-recent-events'
const MOST = 3

/** The events that were sent last, the latest first. */
export function readRecentEvents({ local }: Pick<Env, 'local'>): string[] {
  try {
    const stored: unknown = JSON.parse(local.get(KEY) ?? '[]')
    return listOf(stored)
      .filter((key) => typeof key === 'string')
      .slice(0, MOST)
  } catch {
    return []
  }
}

export function rememberEvent(env: Pick<Env, 'local'>, event: string): void {
  const others = readRecentEvents(env).filter((key) => key !== event)
  try {
    env.local.set(KEY, JSON.stringify([event, ...others].slice(0, MOST)))
  } catch {
    // The list of events is only in another order without it.
  }
}
