import type { Pupil } from '../work/pupils.ts'

/** A student who takes the project, and the attempts so far: without the one that is being saved. */
export interface Tested {
  pupil: Pupil
  today: number
  earlier: number
}

/**
 * Who comes after `saved` in the order of the list; nothing when all others have had more attempts today, and it stays
 * their turn. Students without any attempt come first, until somebody is tested again who was on an earlier day: then
 * only today's attempts count.
 */
export function turnAfter(saved: Pupil, tested: readonly Tested[]): Pupil | undefined {
  const at = tested.findIndex(({ pupil }) => pupil === saved)
  const own = tested[at]
  if (!own) return undefined
  const others = [...tested.slice(at + 1), ...tested.slice(0, at)]

  const isNewPractice = own.earlier > 0 || others.some(({ today, earlier }) => today > 0 && earlier > 0)
  const untested = others.find(({ today, earlier }) => today + earlier === 0)
  if (untested && !isNewPractice) return untested.pupil
  const fewest = Math.min(...others.map(({ today }) => today))
  return fewest > own.today + 1 ? undefined : others.find(({ today }) => today === fewest)?.pupil
}
