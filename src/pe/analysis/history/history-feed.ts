/*
 * Assembles the whole feed from one mirror, together with a meta record of warnings, gaps and
 * counts. It first settles where the data comes from, by school name and a hash of the roster's
 * uids, then runs the four section builders. They share one list of warnings, which therefore
 * starts with those about the source. The scope does not change the feed's shape, only which
 * builders get to see the mirror.
 */
import { fieldsOf, textOf } from '../../../kit/plain-data.ts'
import { type AnalysisFeed, FEED_FORMAT, FEED_VERSION } from '../feed/feed.ts'
import { buildEntrance, type EntranceEngines } from './entrance.ts'
import { buildFinal } from './final.ts'
import { buildFitness } from './fitness.ts'
import { listSlot, type MirrorPayload, ROSTER_KEY, recordSlot } from './mirror.ts'
import { workspaceHashOf } from './roster.ts'
import { buildTeam } from './team.ts'
import { isScalar } from './whitelist.ts'

export type Business = 'fitness' | 'final' | 'entrance' | 'team'

/**
 * The feed is dated by exportedAt if given, else by mirrorAt, else with an empty text.
 */
export interface HistoryOptions {
  scope?: Business | 'all'
  mirrorAt?: string
  exportedAt?: string
}

/** For the producer; it does not travel with the feed. */
export interface HistoryFeedMeta {
  school: string
  workspaceHash: string
  incomplete: Record<Business | 'source', boolean>
  warnings: string[]
  counts: Record<
    'fitnessBatches' | 'fitnessRecords' | 'finalBatches' | 'entranceRecords' | 'teamRows',
    number
  >
}

export interface HistoryFeedResult {
  feed: AnalysisFeed
  meta: HistoryFeedMeta
}

/** Never refuses: what is damaged, missing or beyond a limit makes a thinner section that says so. */
export function buildAnalysisFeed(
  payload: MirrorPayload | null | undefined,
  { scope = 'all', mirrorAt, exportedAt }: HistoryOptions = {},
  engines: EntranceEngines = {},
): HistoryFeedResult {
  // No payload counts as an empty mirror: its keys are missing, not damaged, so the feed comes out
  // empty and complete.
  const mirror = payload ?? {}
  const warnings: string[] = []
  const warn = (text: string) => void warnings.push(text)
  const covers = (business: Business) => scope === 'all' || scope === business
  // A business outside the scope is built from nothing: empty and complete.
  const mirrorOf = (business: Business) => (covers(business) ? mirror : {})

  // Roster and profile are read from the full mirror, whatever the scope, because every feed
  // states its source.
  const roster = listSlot(mirror, ROSTER_KEY)
  const profile = recordSlot(mirror, 'mingtai.profile.v3')
  // A profile without a school is sound and gives an empty name; only a damaged profile or a value
  // that is not scalar counts as lost.
  const named = profile.value['school'] ?? ''
  const nameLost = profile.invalid || !isScalar(named)
  if (nameLost) warn('电脑来源资料存储损坏，来源名称无法确认')
  // With the final section in scope, buildFinal gives its own warning about the damaged roster, so
  // this one would be the second for the same damage.
  if (roster.invalid && !covers('final')) warn('学生名册存储损坏，来源工作区无法确认')
  const school = nameLost ? '' : textOf(named).trim()
  const workspace = workspaceHashOf(roster.value.map((row) => fieldsOf(row)['student_uid']))
  // This concerns the source alone; a section's own losses stay in its marks and do not show here.
  const incomplete = nameLost || roster.invalid

  const fitness = buildFitness(mirrorOf('fitness'), warn)
  const final = buildFinal(mirrorOf('final'), warn)
  const entrance = buildEntrance(mirrorOf('entrance'), warn, engines)
  const team = buildTeam(mirrorOf('team'), warn)
  const feed: unknown = {
    format: FEED_FORMAT,
    version: FEED_VERSION,
    source: { kind: 'computer', label: '电脑数据', at: exportedAt || mirrorAt || '' },
    identity: {
      workspace,
      computerOrigin: school,
      school,
      incomplete,
      incompleteReason: incomplete ? 'storage-invalid' : '',
    },
    fitness,
    final,
    entrance,
    team,
  }
  // The counts are of what the feed holds after drops and limits, so 20,001 stored fitness rows
  // count as 20,000. Team rows are records and attendance together.
  return {
    // The whitelists vouch for names and plain values; the analysis reads rows as it finds them.
    feed: feed as AnalysisFeed,
    meta: {
      school,
      workspaceHash: workspace,
      incomplete: {
        fitness: fitness.incomplete,
        final: final.incomplete,
        entrance: entrance.incomplete,
        team: team.incomplete,
        source: incomplete,
      },
      warnings,
      counts: {
        fitnessBatches: fitness.batches.length,
        fitnessRecords: fitness.batches.flatMap(({ records }) => records).length,
        finalBatches: final.batches.length,
        entranceRecords: entrance.records.length,
        teamRows: team.records.length + team.attendance.length,
      },
    },
  }
}
