/*
 * Turns the raw fields of team members into the labels, badges, groups and bests that the views
 * show. The functions keep no state and answer missing or unknown values with a fallback instead
 * of failing. Positions are compared as plain text, so the keeper's name must be the same in the
 * football list, the group order and the choice of bests.
 */
import { entryOf, textOf } from '../../../../kit/plain-data.ts'
import type { TeamMember } from '../../../api/endpoints/teams.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { EVENT_LABELS } from '../../../catalogue/sports.ts'
import { findSubEvent } from '../../../catalogue/sub-events.ts'
import type { Athlete } from '../../../store/state.ts'

const KEEPER = '门将'
const NO_POSITION = '未分配位置'

const TEAM_POSITION_NAMES: Readonly<Record<string, readonly string[]>> = {
  basketball: ['控球后卫', '得分后卫', '小前锋', '大前锋', '中锋'],
  football: [KEEPER, '后卫', '中场', '前锋'],
}

const MEMBER_STATUS_BADGES = {
  active: { label: '在训', tone: 'good' },
  injured: { label: '伤病', tone: 'bad' },
  leave: { label: '休训/请假', tone: 'warn' },
  archived: { label: '已退出', tone: 'neutral' },
} as const

const METRICS = {
  basketball: { keys: ['bb_rim_touch', 'bb_shooting_1min'], none: '暂无体测数据' },
  keeper: { keys: ['fb_gk_saves', 'fb_gk_rating'], none: '暂无门将专项数据' },
  outfield: { keys: ['fb_dribble_shoot', 'fb_sprint_30m'], none: '暂无体测数据' },
}

/**
 * A sport without an entry gets an empty list, by which the view leaves out the chips.
 */
export const positionsOf = (sport: string): readonly string[] => entryOf(TEAM_POSITION_NAMES, sport) ?? []

/**
 * A missing or unknown status reads as 在训.
 */
export const statusBadgeOf = ({ status = '' }: TeamMember) =>
  entryOf(MEMBER_STATUS_BADGES, status) ?? MEMBER_STATUS_BADGES.active

export const jerseyOf = ({ jerseyNo }: TeamMember): string => textOf(jerseyNo)

/**
 * Tries the general event labels first, then the single items, so an unknown key still gets a
 * readable text.
 */
export function mainEventLabel({ mainEvent }: TeamMember): string {
  if (!mainEvent) return '未设主项'
  return EVENT_LABELS[mainEvent] ?? findSubEvent(mainEvent)?.label ?? '其他主项'
}

/** Who could still join: neither a former athlete nor a member, be it a former one. */
export function candidatesFor(members: readonly TeamMember[], athletes: readonly Athlete[]): Athlete[] {
  const inTeam = new Set(members.map(({ athleteId }) => athleteId))
  return athletes.filter(({ id, status }) => status !== 'archived' && !inTeam.has(id))
}

/** Keepers first, those without a position last, the others as they first occur. */
export function byPosition(members: readonly TeamMember[]): { position: string; members: TeamMember[] }[] {
  // An empty position counts as none, just like a missing one.
  const positionOf = ({ position }: TeamMember) => position || NO_POSITION
  // Gives -1 for keepers, 1 for those without a position and 0 for the others. The sort is stable,
  // so equal ranks keep the order in which the set met them: '', 前锋, 门将 become 门将, 前锋, 未分配位置.
  const rank = (position: string) => Number(position === NO_POSITION) - Number(position === KEEPER)
  return [...new Set(members.map(positionOf))]
    .sort((one, other) => rank(one) - rank(other))
    .map((position) => ({ position, members: members.filter((member) => positionOf(member) === position) }))
}

/** The two personal bests by which a member is picked for a position. */
export function metricOf(sport: string, member: TeamMember, bests: Athlete['eventPbs'] | undefined): string {
  // A member without a position counts as an outfield player.
  const onPitch = member.position === KEEPER ? METRICS.keeper : METRICS.outfield
  const { keys, none } = sport === 'basketball' ? METRICS.basketball : onPitch
  const parts = keys.flatMap((key) => {
    const best = bests?.[key]
    const { label = key, unit = '' } = findSubEvent(key) ?? {}
    // Only a missing best is dropped; a best of 0 is still shown.
    return best == null ? [] : `${label} ${formatScore(best, unit)}`
  })
  return parts.join(' · ') || none
}
