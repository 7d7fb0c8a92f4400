import type { Env } from '../../../kit/env/env.ts'
import { pageLink } from '../score-entry/page-link.ts'

export type AnalysisKind = 'fitness' | 'final' | 'entrance' | 'team'

/** What the analysis page is to show, and where its way back leads. */
export interface AnalysisRoute {
  kind: AnalysisKind
  from: 'class' | 'records'
  /** Both may be empty. */
  className: string
  classId: string
}

const ROUTE_KEY = 'pe-m-analysis-route.v1'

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
