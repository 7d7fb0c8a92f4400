/*
 * Compares old scores with what the cloud holds, in three steps that throw on the first
 * disagreement. The roster read yields the context for validating drafts and the names for the
 * second step, which matches the old names by id. The last step searches the cloud's records for a
 * score that a restored one would duplicate. Nothing is written here.
 */
import { dayRangeUtc8 } from '../../../../catalogue/utc8-dates.ts'
import { EARLIEST_DATE } from '../../../../records/records-api.ts'
import type { EntryPlace, EntryServices } from '../place.ts'
import type { LegacyScoreCandidate } from './candidate.ts'
import type { LegacyCheckContext } from './keys.ts'

/** The members' names by their ids. */
export type RosterNames = ReadonlyMap<string, string>

/** The team as the cloud has it now. Fails unless that is the team which the page shows. */
export async function readLegacyRoster(
  { env, store, teamsApi }: EntryServices,
  { userId, schoolId, teamId, date, item }: EntryPlace,
): Promise<{ context: LegacyCheckContext; names: RosterNames }> {
  const { success, data: team } = await teamsApi.detail(teamId ?? '')
  if (!success || team?.id !== teamId || team.schoolId !== schoolId || !Array.isArray(team.members)) {
    throw new Error('当前队伍名单未能核对，请重试')
  }
  const names = new Map<string, string>()
  // Archived members are dropped first, so an incomplete entry among them does not fail the read.
  for (const member of team.members.filter(({ status }) => status !== 'archived')) {
    const { athleteId, name } = member
    if (!athleteId || member.teamId !== teamId || !name || names.has(athleteId)) {
      throw new Error('队伍名单不完整或有重复，请先刷新名单')
    }
    // The second element is there just to detect that the local store holds the same id twice.
    const [known, twice] = store.athletes.peek().filter(({ id }) => id === athleteId)
    if (known?.name !== name || twice) throw new Error('名单已有变化，请先刷新当前队伍再核对旧成绩')
    names.set(athleteId, name)
  }
  const memberIds = [...names.keys()].sort()
  // Both sides are sorted so that order cannot matter. The store's list is copied first, because
  // sorting in place would change the shared value.
  if (JSON.stringify(memberIds) !== JSON.stringify([...store.teamMemberIds.peek()].sort())) {
    throw new Error('队员范围已有变化，请先刷新当前队伍')
  }
  return {
    names,
    context: { userId, schoolId, teamId, date, eventKey: item.key, memberIds, now: env.clock.now() },
  }
}

export function checkLegacyNames({ originals }: LegacyScoreCandidate, names: RosterNames): void {
  // An id missing from the roster gives undefined, which differs from the old name and fails as
  // well.
  if (Object.entries(originals).some(([id, { name }]) => names.get(id) !== name)) {
    throw new Error('旧成绩姓名与当前名单不一致，原件保留；请先核对原队员身份')
  }
}

/** Fails unless the cloud certainly has no score of these athletes for the day and item. */
export async function checkLegacyCloudRecords(
  { recordsApi }: EntryServices,
  { date, item, group }: EntryPlace,
  athleteIds: readonly string[],
): Promise<void> {
  if (athleteIds.length === 0) return
  const { success, data: records, truncated } = await recordsApi.list()
  // A truncated list cannot prove that a score is absent, so it counts as a failure.
  if (!success || !Array.isArray(records) || truncated) throw new Error('云成绩原账未能完整读取，请稍后重试')
  const { start, end } = dayRangeUtc8(date)
  for (const record of records) {
    // Checked before the filter by athlete: a record without an id could belong to one of them.
    if (!record.athleteId) throw new Error('云成绩原账身份不完整，请先核对历史')
    if (!athleteIds.includes(record.athleteId)) continue
    if (!Number.isInteger(record.date) || record.date < EARLIEST_DATE || !record.event) {
      throw new Error('云成绩原账日期或项目不完整，请先核对历史')
    }
    // A record filed under the group, such as `sprint`, blocks the item as much as one under the
    // item's own key. One at exactly `end` belongs to the next day.
    if (record.date >= start && record.date < end && [item.key, group].includes(record.event)) {
      throw new Error('云端已有该队员同日同项目成绩，请到“待确认提交”或“历史”核对；本次没有新增成绩')
    }
  }
}
