import { EVENT_HIGHER_BETTER, EventOrder } from '../../../catalogue/sports.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import type { Athlete } from '../../../store/state.ts'

export interface Breakthrough {
  athlete: Athlete
  /** In percent of the initial score. */
  gain: number
}

export interface SchoolFigure {
  label: string
  count: number
  /** In whole percent of all athletes. */
  share: number
}

/** All that the picture shows. The first of the top rows is the largest improvement. */
export interface GrowthReportData {
  date: string
  rings: SchoolFigure[]
  topRows: { name: string; gain: number; event: string }[]
  totalImproved: number
  distribution: { event: string; count: number }[]
}

const TOP_ROWS = 8

export const gainText = (gain: number): string => `+${gain.toFixed(2)}%`

/** Whose best is better than their initial score, the largest gain first; equal gains keep their order. */
export function rankingOf(athletes: readonly Athlete[]): Breakthrough[] {
  return athletes
    .map((athlete) => ({ athlete, gain: gainOf(athlete) }))
    .filter(({ gain }) => gain > 0)
    .sort((one, other) => other.gain - one.gain)
}

export function schoolFigures(athletes: readonly Athlete[]): SchoolFigure[] {
  const figure = (label: string, test: (athlete: Athlete) => boolean) => {
    const count = athletes.filter(test).length
    return { label, count, share: count === 0 ? 0 : Math.round((100 * count) / athletes.length) }
  }
  return [
    figure('突破', (athlete) => gainOf(athlete) > 0),
    figure('进阶', ({ pet }) => (pet.level ?? 1) > 1),
    figure('活跃', ({ status }) => status === 'active'),
  ]
}

/** The date is that of the phone's own time zone. */
export function growthReportData(athletes: readonly Athlete[], now: number): GrowthReportData {
  const today = new Date(now)
  const ranking = rankingOf(athletes)
  return {
    date: `${today.getFullYear()}年${today.getMonth() + 1}月${today.getDate()}日 周${'日一二三四五六'[today.getDay()]}`,
    rings: schoolFigures(athletes),
    topRows: ranking
      .slice(0, TOP_ROWS)
      .map(({ athlete, gain }) => ({ name: athlete.name, gain, event: eventLabel(athlete.event) })),
    totalImproved: ranking.length,
    distribution: EventOrder.map((key) => ({
      event: eventLabel(key),
      count: athletes.filter(({ event }) => event === key).length,
    })).filter(({ count }) => count > 0),
  }
}

function gainOf({ pb, initialScore, event }: Athlete): number {
  if (!isScore(pb) || !isScore(initialScore)) return 0
  return (100 * (EVENT_HIGHER_BETTER[event] ? pb - initialScore : initialScore - pb)) / initialScore
}

const isScore = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0
