/*
 * Works out what the score analysis page compares: the bars of the improvement chart, the note
 * beside it and the leading improvers. These are pure functions over rows and athletes already
 * loaded. The bars and the note use the same test for an unknown direction, so what the chart
 * omits for that reason is what the note counts.
 */
import { ALL } from '../../../catalogue/class-labels.ts'
import { EVENT_HIGHER_BETTER } from '../../../catalogue/sports.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import { trainingGain } from '../../../records/gain.ts'
import { directionPendingLabel, isDirectionUnknown, type ScoreSeries } from '../../../records/records-api.ts'
import type { Athlete } from '../../../store/state.ts'
import type { HBar } from '../../../widgets/charts/h-bars.tsx'

const STARS = 3

/**
 * Basketball and football teams start on their own event; another sport, or no team, starts with
 * everything.
 */
export const defaultEventFilter = (sport: string | undefined): string =>
  sport === 'basketball' || sport === 'football' ? sport : ALL

/** An item that the catalogue does not know goes by its key. */
export const itemWords = (key: string): { label: string; unit: string } =>
  findSubEvent(key) ?? { label: key, unit: '' }

/** Who has changed, the largest improvement first. */
export function improvementBars(rows: readonly ScoreSeries[]): HBar[] {
  return rows
    .flatMap((row) => {
      const { name, first, last, improvementPct: value } = row
      // Drops a zero as well as a missing percentage. A row of unknown direction goes too, since
      // its sign could not be read as better or worse.
      if (!value || isDirectionUnknown(row)) return []
      const { label, unit } = itemWords(row.event)
      // The sign already means better or worse, not larger or smaller, so a shorter running time
      // is positive and gets the good colour.
      const color = value > 0 ? 'var(--track)' : 'var(--bad)'
      return { label: `${name}·${label}`, value, hint: `${first}→${last}${unit}（${value}%）`, color }
    })
    .sort((one, other) => other.value - one.value)
}

export function improvementNote(rows: readonly ScoreSeries[]): string {
  const unknown = rows.filter(isDirectionUnknown).length
  const leftOut = unknown > 0 ? `；另有 ${unknown} 项${directionPendingLabel}，未计入对比` : ''
  return `正值表示进步（跑步用时缩短 / 跳投距离增加）${leftOut}`
}

/** The three whose best lies furthest beyond their first result. */
export function progressStars(athletes: readonly Athlete[]): { athlete: Athlete; gain: number }[] {
  return athletes
    .map((athlete) => {
      const { initialScore, pb, event } = athlete
      // The direction is that of the athlete's main event. A gain that cannot be worked out
      // becomes 0 and is removed by the filter below, together with those who fell back.
      return { athlete, gain: trainingGain(initialScore, pb, EVENT_HIGHER_BETTER[event]) ?? 0 }
    })
    .filter(({ gain }) => gain > 0)
    .sort((one, other) => other.gain - one.gain)
    .slice(0, STARS)
}
