import { THRESHOLD_REFERENCE_ITEMS } from '../../../src/training/catalogue/sports.ts'
import type { SchoolDb } from '../ground/school-rows.ts'
import { isHigherBetter } from './sports.ts'
import { type Athlete, records, type ScoreRecord } from './tables.ts'

/** All results of one athlete in one item. */
export interface Series {
  event: string
  /** Oldest first. */
  points: ScoreRecord[]
  /** Nothing where the better direction is unknown. */
  higherBetter: boolean | undefined
  best: number | null
}

export function seriesOf(school: SchoolDb, athleteId: string): Series[] {
  const results = school(records)
    .where((record) => record.athleteId === athleteId)
    .sort((one, other) => one.date - other.date || one.id - other.id)
  return [...new Set(results.map(({ event }) => event))].map((event) => {
    const points = results.filter((record) => record.event === event)
    const higherBetter = isHigherBetter(school, event)
    const scores = points.map(({ score }) => score)
    const best = higherBetter ? Math.max(...scores) : Math.min(...scores)
    return { event, points, higherBetter, best: higherBetter === undefined ? null : best }
  })
}

/** The athlete as clients get one. Bests follow the records, so a revoked result leaves none behind. */
export function withBests(school: SchoolDb, athlete: Athlete) {
  const known = seriesOf(school, athlete.id).flatMap(({ event, best }) =>
    best === null ? [] : [[event, best] as const],
  )
  const eventPbs = Object.fromEntries(known)
  const mainItem = THRESHOLD_REFERENCE_ITEMS[athlete.event]?.find((key) => key in eventPbs)
  return { ...athlete, eventPbs, pb: eventPbs[mainItem ?? ''] ?? null }
}
