/*
 * Works out what the grouping page says about events, groups and members, from plain values and
 * the catalogue's tables.
 */
import { EVENT_OPTIONS, EVENT_SPORT, EVENT_UNITS, GROUP_SPREAD_LIMIT } from '../../../catalogue/sports.ts'
import type { Athlete } from '../../../store/state.ts'

/** All events without a sport. */
export const eventChoices = (sport: string | undefined) =>
  EVENT_OPTIONS.filter(({ value }) => !sport || EVENT_SPORT[value] === sport)

/** How far the members' personal bests lie apart, and whether that is too far for one group. */
export function spreadOf(members: readonly (Pick<Athlete, 'pb'> | undefined)[], event: string) {
  // Missing, zero and non-finite bests are left out, or a member without a result would stretch
  // the spread.
  const bests = members.map((member) => member?.pb ?? 0).filter((pb) => Number.isFinite(pb) && pb > 0)
  // Rounded before it is compared, so that floating-point residue cannot tip a spread of exactly
  // 0.5 over the limit.
  const spread = bests.length < 2 ? 0 : Number((Math.max(...bests) - Math.min(...bests)).toFixed(2))
  // An event without a limit is not flagged, however wide the spread.
  return { spread, flagged: spread > (GROUP_SPREAD_LIMIT[event] ?? Number.POSITIVE_INFINITY) }
}

export function memberLine(
  athlete: Pick<Athlete, 'name' | 'pb' | 'event'> | undefined,
  composite: unknown,
): string {
  if (!athlete) return '队员资料未就绪，请刷新核对'
  const { name, pb, event } = athlete
  // A numeric composite takes precedence over the personal best, and a negative one reads as no
  // fitness data.
  if (typeof composite === 'number')
    return composite >= 0 ? `${name} · 体测分 ${composite}` : `${name}（暂无体测数据）`
  return pb && pb > 0 ? `${name} (${pb}${EVENT_UNITS[event] ?? ''})` : `${name}（暂无主项成绩）`
}
