import { groupBy } from '../../../kit/group-by.ts'
import { listOf, textOf } from '../../../kit/plain-data.ts'
import type { AnalysisFeed, FeedEntranceRecord } from './feed.ts'

/** Entrance records that name one and the same standard. */
export interface EntranceGroup {
  key: string
  region: string
  cohort: string
  standardId: string
  records: FeedEntranceRecord[]
}

/** Where a feed is from and how much it holds. */
export function feedIdentity(feed?: Partial<AnalysisFeed> | null) {
  const batches = listOf(feed?.fitness?.batches)
  return {
    kind: textOf(feed?.source?.kind),
    at: textOf(feed?.source?.at),
    label: textOf(feed?.source?.label),
    fileName: textOf(feed?.source?.fileName),
    batches: batches.length,
    finalBatches: listOf(feed?.final?.batches).length,
    entranceRecords: listOf(feed?.entrance?.records).length,
    fitnessRecords: batches.reduce((sum, batch) => sum + listOf(batch?.records).length, 0),
    teamRecords: listOf(feed?.team?.records).length + listOf(feed?.team?.recordPayloads).length,
    workspace: textOf(feed?.identity?.workspace),
  }
}

/** The records that were not deleted, by region, cohort and standard, in order of first appearance. */
export function entranceGroups(records?: readonly FeedEntranceRecord[] | null): EntranceGroup[] {
  const live = listOf(records).filter((record) => record && record.deleted !== true)
  return [...groupBy(live, (record) => JSON.stringify(standardNamedBy(record)))].map(([key, members]) => {
    const [region, cohort, standardId] = standardNamedBy(members[0])
    return { key, region, cohort, standardId, records: members }
  })
}

/** Region, cohort and standard id as texts, each empty where it is missing. */
export function standardNamedBy(
  named: Pick<FeedEntranceRecord, 'region_code' | 'cohort_year' | 'standard_id'>,
): [region: string, cohort: string, standardId: string] {
  return [textOf(named.region_code), textOf(named.cohort_year), textOf(named.standard_id)]
}
