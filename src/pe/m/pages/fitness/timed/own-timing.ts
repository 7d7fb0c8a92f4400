import type { Env } from '../../../../../kit/env/env.ts'
import { fieldsOf } from '../../../../../kit/plain-data.ts'
import {
  type OpenTiming,
  ownTiming,
  type StopwatchState,
  type TimingOrigin,
} from '../../../timing/stopwatch/record.ts'
import type { FitnessTest } from '../opening/open-test.ts'
import { baseDraftId } from '../work/find-draft.ts'

/** The page as a timing knows it. */
export interface TimingPlace {
  env: Pick<Env, 'local' | 'page'>
  formScope: string
}

const PREFIX = 'fitness:'
/** Where versions whose timings carried no context kept it. */
const LEGACY_PREFIX = 'pe-m-fitness-timer-origin:'

export const timingKey = (item: string): string => PREFIX + item

/** The fitness item that a timing was started for; empty for that of another page. */
export const timedItem = ({ key }: TimingOrigin): string =>
  key.startsWith(PREFIX) ? key.slice(PREFIX.length) : ''

/** Ties a timing to class, batch, item, and task or grade. */
export const fitnessContextFor = (test: FitnessTest, batchId: string, item: string): string =>
  baseDraftId(test, batchId, item) + (test.task ? '' : `:grade=${test.grade}`)

/** Whether a timing, a lap or a result is of this test and batch, under this account and computer. */
export function fitnessTimerMatches(
  place: TimingPlace,
  test: FitnessTest,
  batchId: string,
  timing: TimingOrigin,
): boolean {
  const item = timedItem(timing)
  if (!test.projects.some(({ k }) => k === item)) return false
  const { scope, contextId } = startOf(place, timing)
  return scope === place.formScope && contextId === fitnessContextFor(test, batchId, item)
}

/** The address of the page that an open timing belongs to, where the teacher may be sent there. */
export function timerOrigin(place: TimingPlace, state: StopwatchState | null): string | undefined {
  const timing = ownTiming(state)
  if (!timing) return undefined
  const here = place.env.page.address()
  const isFitness = timedItem(timing) !== ''
  const { scope, url } = isFitness ? startOf(place, timing) : { scope: undefined, url: timing.origin }
  try {
    const there = new URL(String(url))
    const isNear = there.href.startsWith(new URL('.', here).href)
    const isRight = !isFitness || (there.pathname === here.pathname && scope === place.formScope)
    return isNear && isRight ? there.href : undefined
  } catch {
    return undefined
  }
}

/** Where other pages send the teacher back to while this one times. */
export function returnAddress(here: URL, item: string, batchId: string, token: string): string {
  if (here.searchParams.has('task')) return here.href
  const query = new URLSearchParams({ p: item })
  for (const name of ['c', 'cid']) {
    const value = here.searchParams.get(name)
    if (value !== null) query.set(name, value)
  }
  if (token) query.set('t', token)
  query.set('b', batchId)
  return new URL(`?${query}${here.hash}`, here).href
}

function startOf({ env }: TimingPlace, timing: TimingOrigin & Partial<Pick<OpenTiming, 'origin'>>) {
  const { key, formContext, businessContext, origin } = timing
  if (businessContext) return { scope: formContext, contextId: businessContext, url: origin }
  try {
    const entry: unknown = JSON.parse(env.local.get(LEGACY_PREFIX + key) ?? '{}')
    const { scope, contextId, url } = fieldsOf(entry)
    return { scope, contextId, url }
  } catch {
    return { scope: undefined, contextId: undefined, url: undefined }
  }
}
