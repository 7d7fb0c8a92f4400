/*
 * Computes the numbers of the profile page from the athlete list alone, without touching any
 * state. Athletes and improvements earn points, which give the level and the energy; the rest are
 * counts, shares and one entry per pet type.
 */
import { classLabelsOf } from '../../../catalogue/class-labels.ts'
import { EVENT_HIGHER_BETTER } from '../../../catalogue/sports.ts'
import { trainingGain } from '../../../records/gain.ts'
import type { Athlete } from '../../../store/state.ts'

export interface CoachFigures {
  athletes: number
  classes: number
  level: number
  /** These three are whole percentages. */
  energy: number
  activeRate: number
  improvementRate: number
  pets: { type: string; level: number; unlocked: boolean }[]
}

const PET_TYPES = ['疾风豹', '磐石熊', '闪电鸟']
const POINTS = { athlete: 40, improved: 60, level: 300 }
const TOP_LEVEL = 9

export function coachFigures(athletes: readonly Athlete[]): CoachFigures {
  const improved = athletes.filter(hasImproved).length
  // Eight athletes of whom three improved give 320 + 180 = 500 points: level 2, with 200 of the
  // next 300 points, so 67 energy. At the top level the energy still wraps every 300 points.
  const points = POINTS.athlete * athletes.length + POINTS.improved * improved
  return {
    athletes: athletes.length,
    classes: classLabelsOf(athletes).length,
    level: Math.min(TOP_LEVEL, 1 + Math.floor(points / POINTS.level)),
    energy: percent(points % POINTS.level, POINTS.level),
    activeRate: percent(athletes.filter(({ status }) => status === 'active').length, athletes.length),
    improvementRate: percent(improved, athletes.length),
    pets: PET_TYPES.map((type) => {
      const levels = athletes.filter(({ pet }) => pet.type === type).map(({ pet }) => pet.level ?? 1)
      // The leading 1 matters when nobody has this pet, as `Math.max()` of nothing is -Infinity.
      return { type, level: Math.max(1, ...levels), unlocked: levels.length > 0 }
    }),
  }
}

function hasImproved({ initialScore, pb, event }: Athlete): boolean {
  // A gain that cannot be worked out counts as no improvement.
  return (trainingGain(initialScore, pb, EVENT_HIGHER_BETTER[event]) ?? 0) > 0
}

function percent(part: number, whole: number): number {
  // An empty team gives 0 instead of NaN.
  return whole === 0 ? 0 : Math.round((100 * part) / whole)
}
