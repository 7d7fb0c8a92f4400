import { listOf } from '../../kit/plain-data.ts'
import type { TrainingTeam } from '../api/endpoints/teams.ts'
import { SPORT_EVENTS } from '../catalogue/sports.ts'
import { getSubEvents, type SubEvent, withoutRepeats } from '../catalogue/sub-events.ts'
import type { ScoreRecord } from '../records/records-api.ts'

export interface DeskMember {
  id: string
  name: string
  className: string
  mainEvent: string | undefined
  status: string | undefined
}

/** By athlete id. */
export type MemberMap = ReadonlyMap<string, DeskMember>

export const NO_NAME = '未命名队员'
export const NO_CLASS = '未分班'

export const inChineseOrder = new Intl.Collator('zh-CN').compare

/** Those who have left the team are not in it. */
export function memberMapOf(team: Pick<TrainingTeam, 'members'> | null | undefined): MemberMap {
  const present = listOf(team?.members).filter(({ athleteId, status }) => athleteId && status !== 'archived')
  return new Map(
    present.map(({ athleteId: id, name, className, mainEvent, status }) => [
      id,
      {
        id,
        name: name || NO_NAME,
        className: className || NO_CLASS,
        mainEvent: mainEvent || undefined,
        status,
      },
    ]),
  )
}

/** By class, then by name. */
export function sortedMembers(members: MemberMap): DeskMember[] {
  return [...members.values()].sort((one, other) =>
    inChineseOrder(one.className + one.name, other.className + other.name),
  )
}

/** All that a team of this sport can be measured in; the first is its primary item. */
export function desktopSubEvents(sport: string): SubEvent[] {
  const events = SPORT_EVENTS[sport] ?? SPORT_EVENTS.track
  return withoutRepeats(events.flatMap(getSubEvents).filter(({ key }) => key))
}

/** Newest first. */
export function recordsForTeam(records: readonly ScoreRecord[], memberIds: readonly string[]): ScoreRecord[] {
  const ids = new Set(memberIds)
  return records
    .filter(({ athleteId }) => ids.has(String(athleteId)))
    .sort((one, other) => other.date - one.date || other.id - one.id)
}

/** Each athlete's last score in one item, from records that stand newest first. */
export function latestScores(records: readonly ScoreRecord[], subEvent: string): Map<string, number> {
  const oldestFirst = records.filter(({ event }) => event === subEvent).reverse()
  return new Map(oldestFirst.map(({ athleteId, score }) => [athleteId, score]))
}

/** Whose record it is, as far as the roster knows. */
export function ownerOf(
  members: MemberMap,
  { athleteId }: ScoreRecord,
): Pick<DeskMember, 'name' | 'className'> {
  return members.get(athleteId) ?? { name: '队员', className: NO_CLASS }
}
