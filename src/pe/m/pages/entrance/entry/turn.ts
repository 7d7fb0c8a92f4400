import type { Pupil } from '../work/pupils.ts'

/**
 * Whose turn it is after the last of `today`: the next in order with fewer attempts, or else with as many. Nothing:
 * nobody else's. `earlier` and `today` are those whose attempts were saved, one after the other. Earlier days count
 * until somebody is tested again who was there on one.
 */
export function turnAfter(
  listed: readonly Pupil[],
  earlier: readonly Pupil[],
  today: readonly Pupil[],
): Pupil | undefined {
  const attempts = new Map<Pupil, number>()
  const had = (pupil: Pupil) => attempts.get(pupil) ?? 0
  const known = new Set(earlier)
  if (!today.some((pupil) => known.has(pupil)))
    for (const pupil of earlier) attempts.set(pupil, had(pupil) + 1)

  let round = 0
  let last = { at: -1, attempts: 0 }
  for (const pupil of today) {
    const at = listed.indexOf(pupil)
    const own = had(pupil) + 1
    attempts.set(pupil, own)
    const isRoundOver = listed.slice(last.at + 1).every((one) => had(one) >= round)
    // The class may be in the next round although its last students, who are absent, never came to this one.
    const before = listed.slice(0, at).filter((one) => had(one) >= round)
    const isNextRound = before.length > 0 && before.every((one) => had(one) >= own)
    // Otherwise the student tries again in the middle of the round, and does not move it.
    if (own > round && !isRoundOver && !isNextRound) continue
    round = Math.max(round, own)
    last = { at, attempts: own }
  }

  const others = [...listed.slice(last.at + 1), ...listed.slice(0, last.at)]
  return others.find((one) => had(one) < last.attempts) ?? others.find((one) => had(one) === last.attempts)
}
