/*
 * Works out what the child's page shows from the growth report, without drawing components or
 * keeping state. It gives the change in scores, the latest tests with their tags, a match told
 * from the child's side, and the trend chart as a data address. Whether a high score is good comes
 * from isHigherBetter, which recentTests calls itself and trendPicture is told by its caller.
 */
import { toBase64 } from '../../../../kit/bytes/encodings.ts'
import type { ChildGrowthReport, ChildMatch, ScorePoint } from '../../../api/endpoints/child-report.ts'
import { EVENT_HIGHER_BETTER } from '../../../catalogue/sports.ts'

export interface RecentTest extends ScorePoint {
  tag: string | undefined
}

const RECENT_TESTS = 3

/** The change since the first test, in whole percent of it. */
export function improvementShare({ first, count, improvement }: ChildGrowthReport['scoreStats']): number {
  // A first score of zero or none would make the division meaningless, and a single test has
  // nothing to compare with, so both give 0. Dividing by the absolute value keeps the sign of the
  // improvement: -0.4 from 8 gives -5.
  return first && count >= 2 ? Math.round((100 * improvement) / Math.abs(first)) : 0
}

/**
 * Without an event higher counts as better, but an event that the table lacks counts as lower is
 * better.
 */
export const isHigherBetter = ({ event }: ChildGrowthReport['athlete']): boolean =>
  !event || EVENT_HIGHER_BETTER[event] === true

/** The newest first. Without a rank, the newest is called the best only when it is. */
export function recentTests({
  athlete,
  scoreStats: { points },
  topPercent,
}: ChildGrowthReport): RecentTest[] {
  // Taken over all points, not just the three listed, so an older test can keep the newest from
  // being the best. With no points this is an infinity that nothing reads.
  const best = (isHigherBetter(athlete) ? Math.max : Math.min)(...points.map(({ score }) => score))
  // Compared with null because a rank of 0 is a real one and reads 前 0%.
  const newestTag = (score: number) =>
    topPercent != null ? `前 ${topPercent}%` : score === best ? '最佳' : undefined
  // Relies on points running from oldest to newest. The slice makes a copy, so reversing it does
  // not disturb the order that the trend chart reads.
  return points
    .slice(-RECENT_TESTS)
    .reverse()
    .map((point, place) => ({ ...point, tag: place === 0 ? newestTag(point.score) : '平均' }))
}

/** Names and score in the same order. */
export function ownTeamFirst(match: ChildMatch): { teams: string; score: string } {
  const sides = [
    { name: match.teamAName, score: match.scoreA },
    { name: match.teamBName, score: match.scoreB },
  ]
  // Whole sides are reversed, so each score stays with its team: 30:10 seen from side B reads
  // 10:30. Any value other than A puts team B first.
  if (match.mySide !== 'A') sides.reverse()
  return {
    teams: sides.map(({ name }) => name).join(' vs '),
    score: sides.map(({ score }) => score).join(':'),
  }
}

/** The address of an area chart with the best score at the top; nothing for fewer than two scores. */
export function trendPicture(scores: readonly number[], higherBetter: boolean): string | undefined {
  const lowest = Math.min(...scores)
  // Equal scores would give a span of 0 and a division by zero; with 1 instead, each height is 0
  // and the line is flat.
  const span = Math.max(...scores) - lowest || 1
  const spots = scores.map((score, place) => {
    const height = (score - lowest) / span
    // Spreads the points from 8 to 292 across a width of 300. The margin of 8 leaves room for the
    // last dot, which reaches 7 from its centre with its stroke. A single score divides 0 by 0
    // here, and the check below throws that result away.
    const x = 8 + (284 * place) / (scores.length - 1)
    // SVG counts y downwards, so the best score needs the smaller y. For times of 13.2 and 12.8,
    // where lower is better, the heights 1 and 0 become 92 and 8.
    return { x: x.toFixed(1), y: (8 + 84 * (higherBetter ? 1 - height : height)).toFixed(1) }
  })
  const [first, middle, last] = [spots[0], spots[Math.floor(spots.length / 2)], spots.at(-1)]
  if (scores.length < 2 || !first || !middle || !last) return undefined

  const line = spots.map(({ x, y }, place) => `${place === 0 ? 'M' : 'L'}${x},${y}`).join(' ')
  const dot = ({ x, y }: typeof last, radius: number) =>
    `<circle cx="${x}" cy="${y}" r="${radius}" fill="#c9dafd" stroke="#2864f0" stroke-width="2"/>`
  const picture = [
    '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="100" viewBox="0 0 300 100" preserveAspectRatio="none">',
    '<linearGradient id="fade" x2="0" y2="1"><stop stop-color="#b3cbfb" stop-opacity="0.8"/>',
    '<stop offset="1" stop-color="#b3cbfb" stop-opacity="0"/></linearGradient>',
    `<path d="${line} L${last.x},100 L${first.x},100 Z" fill="url(#fade)" opacity="0.3"/>`,
    `<path d="${line}" fill="none" stroke="#2864f0" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"/>`,
    dot(middle, 4),
    dot(last, 6),
    '</svg>',
  ].join('')
  // Base64 lets the markup stand in an address without escaping the # of its colours and of the
  // gradient reference.
  return `data:image/svg+xml;base64,${toBase64(new TextEncoder().encode(picture))}`
}
