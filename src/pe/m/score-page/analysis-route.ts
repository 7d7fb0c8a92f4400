import type { Env } from '../../../kit/env/env.ts'
import { fieldsOf, textOf } from '../../../kit/plain-data.ts'
import { pageLink } from '../score-entry/page-link.ts'

export const ANALYSIS_KINDS = ['fitness', 'final', 'entrance', 'team'] as const

export type AnalysisKind = (typeof ANALYSIS_KINDS)[number]

/** What the analysis page is to show, and where its way back leads. */
export interface AnalysisRoute {
  kind: AnalysisKind
  from: 'class' | 'records'
  /** Both may be empty. */
  className: string
  classId: string
}

const ROUTE_KEY = 'pe-m-analysis-route.v1'
const ROUTE_LIFE_MS = 10 * 60_000

export const analysisAddress = (className: string): string => pageLink('analysis', { c: className })

/** Leaves the route for the analysis page. Call it right before `analysisAddress` is opened, by a link or otherwise. */
export function leaveAnalysisRoute(
  { session, clock }: Pick<Env, 'session' | 'clock'>,
  { kind, from, className, classId }: AnalysisRoute,
): void {
  try {
    session.set(ROUTE_KEY, JSON.stringify({ kind, from, className, classId, at: clock.now() }))
  } catch {
    // The analysis page then begins with its own choice.
  }
}

/** The route that was left a moment ago, if any. It is given only once. */
export function takeAnalysisRoute({
  session,
  clock,
}: Pick<Env, 'session' | 'clock'>): AnalysisRoute | undefined {
  try {
    const text = session.get(ROUTE_KEY)
    session.remove(ROUTE_KEY)
    const { kind, from, className, classId, at } = fieldsOf(JSON.parse(text ?? 'null'))
    const known = ANALYSIS_KINDS.find((name) => name === kind)
    const fresh = typeof at === 'number' && Math.abs(clock.now() - at) <= ROUTE_LIFE_MS
    if (!known || !fresh) return undefined
    return {
      kind: known,
      from: from === 'class' ? 'class' : 'records',
      className: textOf(className),
      classId: textOf(classId),
    }
  } catch {
    return undefined
  }
}
