/*
 * Joins two feeds by pouring both, one after the other, into an empty one. Batches are matched by
 * id, then their rows by student, and the row helpers settle what happens to results that differ.
 * Those helpers change rows in place, so the work is done on copies. Team lists are joined more
 * simply, without comparing results.
 */
import { listOf } from '../../../kit/plain-data.ts'
import { emptyFeed, isDemo } from './empty-feed.ts'
import type { AnalysisFeed, FeedFinalBatch, FeedFitnessBatch, FeedTeam } from './feed.ts'
import { joinFinalStudent, joinFitnessRecord, noteSources, sameStudentIn, withVersion } from './join-rows.ts'

const ITEM_SETTINGS = ['unit', 'maxScore', 'weight', 'criterion', 'table'] as const

/** Two feeds as a new one, in which the second one's results win. Demo data make the whole a demo. */
export function mergeFeed(a: AnalysisFeed, b: AnalysisFeed, now?: number): AnalysisFeed {
  const merged = emptyFeed(isDemo(a) || isDemo(b) ? 'synthetic' : 'queue', { label: '合并' }, now)
  // The order decides who wins: a result from `b` is written over the one from `a`.
  for (const input of [a, b]) {
    // A deep copy, because batches and rows are pushed as they are and changed later. Without it a
    // merge would alter its own inputs.
    const feed: Partial<AnalysisFeed> = JSON.parse(JSON.stringify(input))
    for (const batch of listOf(feed.fitness?.batches)) addFitness(merged.fitness.batches, batch)
    for (const batch of listOf(feed.final?.batches)) addFinal(merged.final.batches, batch)
    // Goes record by record, since each one must be compared with the versions already kept.
    merged.entrance.records = listOf(feed.entrance?.records).reduce(withVersion, merged.entrance.records)
    merged.team = joinedTeam(merged.team, feed.team ?? {})
  }
  return merged
}

function addFitness(batches: FeedFitnessBatch[], added: FeedFitnessBatch): void {
  const batch = batches.find(({ batch_id }) => batch_id === added.batch_id)
  if (!batch) return void batches.push(added)
  noteSources(batch, added.source_qids)
  batch.records ??= []
  for (const record of listOf(added.records)) {
    // Searches the growing list, so two added rows with the same student id also become one.
    const known = sameStudentIn(batch.records, record)
    if (known) joinFitnessRecord(known, record)
    else batch.records.push(record)
  }
}

function addFinal(batches: FeedFinalBatch[], added: FeedFinalBatch): void {
  const batch = batches.find(({ id }) => id === added.id)
  if (!batch) return void batches.push(added)
  batch.items ??= []
  for (const item of listOf(added.items)) {
    const known = batch.items.find(({ name }) => name === item.name)
    if (!known) batch.items.push(item)
    else if (ITEM_SETTINGS.some((field) => JSON.stringify(known[field]) !== JSON.stringify(item[field]))) {
      known.configurationConflict = true
    }
  }
  noteSources(batch, added.source_qids)
  batch.students ??= []
  for (const student of listOf(added.students)) {
    const known = sameStudentIn(batch.students, student)
    if (known) joinFinalStudent(known, student)
    else batch.students.push(student)
  }
}

/**
 * For teams and members the earlier row stays, unlike results, where the later one wins. The other
 * four lists are put end to end, with repeats kept.
 */
function joinedTeam(team: FeedTeam, added: Partial<FeedTeam>): FeedTeam {
  return {
    teams: firstOfEach([...team.teams, ...listOf(added.teams)], 'team_id'),
    members: firstOfEach([...team.members, ...listOf(added.members)], 'member_id'),
    records: team.records.concat(listOf(added.records)),
    attendance: team.attendance.concat(listOf(added.attendance)),
    recordPayloads: team.recordPayloads.concat(listOf(added.recordPayloads)),
    attendPayloads: team.attendPayloads.concat(listOf(added.attendPayloads)),
  }
}

function firstOfEach<T>(rows: readonly T[], id: keyof T): T[] {
  const seen = new Set<unknown>()
  // `add` returns the set, which is truthy, so the first row with an id passes and is noted in one
  // step.
  return rows.filter((row) => !seen.has(row[id]) && seen.add(row[id]))
}
