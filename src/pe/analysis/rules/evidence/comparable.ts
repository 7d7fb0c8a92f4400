/*
 * Decides whether results may be set against each other, and whether a list repeats a student.
 * Entrance tests are reduced to a text that describes how each total was made, and there must be
 * just one such text. Team results are held to one team and one unit instead. Both need at least
 * two results, each on a day of its own.
 */
import { entryOf, fieldsOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { AnalyzedRecord } from '../../../entrance/record.ts'
import { isNumber } from '../../../fitness/analysis/figures.ts'
import type { Records } from '../../../fitness/analysis/record.ts'
import type { FeedTeamRecord } from '../../feed/feed.ts'
import { timeOf } from '../../times.ts'
import type { TeamProgress } from '../team/boards.ts'

type EntranceTest = Partial<AnalyzedRecord> & { date?: string }

/**
 * Lets a unit written as a word match the symbol in an event's definition.
 */
const UNIT_WORDS = { 秒: 's', 厘米: 'cm' }

/** Whether a list holds one student twice; rows without an id never count. */
export function duplicateStudent(rows: Records<{ student_uid?: unknown }>): boolean {
  // Ids u, u and an empty one leave two ids but one distinct value, so the answer is true.
  const uids = listOf(rows).flatMap((row) => row?.student_uid || [])
  return new Set(uids).size < uids.length
}

/** Whether a student's tests have formal totals, made alike under one version of a standard, on different days. */
export function entranceComparable(rows: Records<EntranceTest>, uid: string | null | undefined): boolean {
  const tests = listOf(rows).filter((row) => uid && row?.student_uid === uid)
  return (
    onDifferentDays(tests.map((test) => test.test_date || test.date)) &&
    tests.every(hasFormalTotal) &&
    new Set(tests.map(basisOf)).size === 1
  )
}

/** Whether a member's results in an event are from one team, in one unit, and on different days. */
export function teamComparable(
  progress: Partial<TeamProgress> | null | undefined,
  records: Records<FeedTeamRecord>,
  eventDefinition?: { unit?: string } | null,
): boolean {
  // Checked before the records, as progress without a member or between equal dates has nothing to
  // compare.
  if (!progress?.memberId || !onDifferentDays([progress.from, progress.to])) return false
  // All of the member's results in the event count, not just those on the two days, so one stray
  // result makes the whole comparison invalid.
  const results = listOf(records).filter(
    ({ member_id, event }) => member_id === progress.memberId && event === progress.event,
  )
  const team = results[0]?.team_id
  const ownUnits = results.map(({ unit }) => entryOf(UNIT_WORDS, textOf(unit)) ?? unit)
  // Missing units are ignored, and no unit at all is accepted. A definition in cm with a result in
  // 厘米 gives one unit, with a result in m two.
  return (
    onDifferentDays(results.map(({ date }) => date)) &&
    results.every(({ team_id, raw_value }) => team && team_id === team && isNumber(raw_value)) &&
    new Set([eventDefinition?.unit, ...ownUnits].filter(Boolean)).size <= 1
  )
}

function onDifferentDays(dates: readonly unknown[]): boolean {
  // A single unreadable or repeated date fails the whole list.
  return (
    dates.length >= 2 && dates.every((date) => timeOf(date) !== null) && new Set(dates).size === dates.length
  )
}

function hasFormalTotal(test: EntranceTest): boolean {
  return (
    isNumber(test.total) &&
    test.std_pending !== true &&
    projectsOf(test).length > 0 &&
    Boolean(test.standard_fingerprint && test.standard_snapshot_key) &&
    (test.total_source === 'official_input' || test.total_source === 'rule_calculated')
  )
}

/**
 * Values and scores are left out on purpose of the comparison: they may change between tests,
 * while the basis may not. Text is used so that equal content collapses in a set.
 */
function basisOf(test: EntranceTest): string {
  const { total_source, standard_fingerprint, standard_snapshot_key, max_score, gender } = test
  return JSON.stringify([
    total_source,
    standard_fingerprint,
    standard_snapshot_key,
    max_score,
    gender,
    projectsOf(test),
  ])
}

function projectsOf({ selected_project_ids, raw }: EntranceTest): string[] {
  // Copied because sorting works in place and would reorder the record's own list. Sorting makes
  // the order of projects irrelevant; the keys of `raw` serve only when nothing was selected.
  const selected = [...listOf(selected_project_ids)]
  return (selected.length > 0 ? selected : Object.keys(fieldsOf(raw))).sort()
}
