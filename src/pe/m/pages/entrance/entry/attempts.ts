import type { EntranceProject } from '../../../../entrance/standard.ts'
import type { Attempt } from '../work/state.ts'
import { scoreOf } from './results.ts'

/** By score, then by result; of equal ones the earlier. It is the phone's view, and changes nothing that is sent. */
export function bestAttempt(attempts: readonly Attempt[], project: EntranceProject): Attempt | undefined {
  const worth = ({ record }: Attempt) => scoreOf(record, project) ?? Number.NEGATIVE_INFINITY
  const isBetter = (one: Attempt, other: Attempt) => {
    if (worth(one) !== worth(other)) return worth(one) > worth(other)
    const [raw, otherRaw] = [one.record.raw, other.record.raw]
    return project.direction === 'lower_is_better' ? raw < otherRaw : raw > otherRaw
  }
  return attempts.reduce<Attempt | undefined>(
    (best, one) => (!best || isBetter(one, best) ? one : best),
    undefined,
  )
}
