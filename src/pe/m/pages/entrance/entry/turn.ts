import type { Pupil } from '../work/pupils.ts'

/**
 * Whose turn it is after `saved`: the next in order with fewer attempts, or else with as many; nothing when it is nobody
 * else's. `earlier` and `today` are those whose attempts were saved before, one after the other. Earlier days count
 * until somebody is tested again who was there on one.
 */
export function turnAfter(
  saved: Pupil,
  listed: readonly Pupil[],
  earlier: readonly Pupil[],
  today: readonly Pupil[],
): Pupil | undefined {
  const attempts = new Map<Pupil, number>()
  const had = (pupil: Pupil) => attempts.get(pupil) ?? 0
  const behind = (pupil: Pupil) => listed.slice(listed.indexOf(pupil) + 1)
  const nextTo = (pupil: Pupil) => {
    const others = [...behind(pupil), ...listed.slice(0, listed.indexOf(pupil))]
    return others.find((one) => had(one) < had(pupil)) ?? others.find((one) => had(one) === had(pupil))
  }

  const isNewPractice = [...today, saved].some((pupil) => earlier.includes(pupil))
  // The round goes on behind `last`. Whoever tries again while others are still to come doesn't move it, unless the
  // class goes on behind them: then those others are absent.
  let [last, before] = [saved, saved]
  for (const pupil of [...(isNewPractice ? [] : earlier), ...today, saved]) {
    const isAgain = had(pupil) >= had(last) && behind(last).some((one) => had(one) < had(last))
    if (!isAgain || pupil === nextTo(before)) last = pupil
    attempts.set(pupil, had(pupil) + 1)
    before = pupil
  }
  return nextTo(last)
}
