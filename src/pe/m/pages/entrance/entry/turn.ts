import type { Pupil } from '../work/pupils.ts'

interface Taken {
  /** All who take the project, in the order of the list. */
  pupils: readonly Pupil[]
  /** When a student has had an attempt at it, without the one that is being saved. */
  daysOf(pupil: Pupil): readonly string[]
  today: string
}

/**
 * Who comes after `saved`; nothing when all others have had more attempts today, and it stays their turn. Students without any
 * attempt come first, until somebody is tested again who was on an earlier day: then only today's attempts count.
 */
export function turnAfter(saved: Pupil, { pupils, daysOf, today }: Taken): Pupil | undefined {
  const at = pupils.indexOf(saved)
  const others = [...pupils.slice(at + 1), ...pupils.slice(0, Math.max(at, 0))]
  const countToday = (pupil: Pupil) => daysOf(pupil).filter((day) => day === today).length
  const isTestedAgain = (pupil: Pupil) => countToday(pupil) > 0 && countToday(pupil) < daysOf(pupil).length

  const untested = others.find((pupil) => daysOf(pupil).length === 0)
  const isNewPractice = countToday(saved) < daysOf(saved).length || others.some(isTestedAgain)
  if (untested && !isNewPractice) return untested
  const fewest = Math.min(...others.map(countToday))
  return fewest > countToday(saved) + 1 ? undefined : others.find((pupil) => countToday(pupil) === fewest)
}
