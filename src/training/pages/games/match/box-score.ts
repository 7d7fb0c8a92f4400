import { listOf } from '../../../../kit/plain-data.ts'
import type { MatchMember, MatchRecord, MatchSide } from '../../../api/endpoints/matches.ts'

export const SIDES = ['A', 'B'] as const

export const membersOf = (match: MatchRecord, side: MatchSide): MatchMember[] =>
  listOf(match.members).filter((member) => member.side === side)

export const eventScore = (match: MatchRecord, side: MatchSide): number =>
  membersOf(match, side).reduce((sum, { points }) => sum + points, 0)

/** An official match shows a side's final score as soon as that side has one. */
export function sideScore(match: MatchRecord, side: MatchSide): number {
  return (match.kind === 'official' ? match[`finalScore${side}`] : undefined) ?? eventScore(match, side)
}

export function matchLine({ title, kind, league, date }: MatchRecord): string {
  return [title || (kind === 'official' ? '正式比赛' : '队内对抗'), league, date].filter(Boolean).join(' · ')
}

export function memberLine({ side, points, playSeconds }: MatchMember): string {
  return `${side}队 · ${points}分${playSeconds > 0 ? ` · 出场${Math.floor(playSeconds / 60)}'` : ''}`
}

/** In percent of the longest in the match; a sliver stays for who has not played. */
export function playShare(match: MatchRecord, member: MatchMember): number {
  const longest = Math.max(1, ...listOf(match.members).map(({ playSeconds }) => playSeconds))
  return Math.max(2, Math.round((100 * member.playSeconds) / longest))
}
