/*
 * Pins down when two results may be compared as progress, for entrance tests and for team events.
 * Each case starts from a pair that is comparable and changes the second result in one respect, so
 * a failing case points at a single condition.
 */
import { expect, test } from 'vitest'
import type { AnalyzedRecord } from '../../../entrance/record.ts'
import type { FeedTeamRecord } from '../../feed/feed.ts'
import { entranceComparable, teamComparable } from './comparable.ts'

test.each<[Partial<AnalyzedRecord>, boolean]>([
  [{ raw: { rope: 170, run: 240 } }, true],
  [{ student_uid: 'another' }, false],
  [{ test_date: '2026-03-15' }, false],
  [{ test_date: '' }, false],
  [{ total: null }, false],
  [{ std_pending: true }, false],
  [{ total_source: 'official_input' }, false],
  [{ standard_snapshot_key: 'newer' }, false],
  [{ max_score: 30 }, false],
  [{ raw: { run: 240, jump: 2 } }, false],
])('a second entrance test with %j is comparable: %s', (change, comparable) => {
  // The first entrance case lists its projects in another order and with other values, and stays
  // comparable because only the set of projects matters.
  const first: Partial<AnalyzedRecord> = {
    student_uid: 'u',
    test_date: '2026-03-15',
    raw: { run: 250, rope: 160 },
    total: 34,
    max_score: 40,
    total_source: 'rule_calculated',
    standard_fingerprint: 'print',
    standard_snapshot_key: 'key',
  }
  // The change is spread last, so a case with its own `test_date` replaces the later day given
  // here.
  expect(entranceComparable([first, { ...first, test_date: '2026-05-10', ...change }], 'u')).toBe(comparable)
})

test.each<[Partial<FeedTeamRecord>, boolean]>([
  [{ unit: '厘米' }, true],
  [{ unit: 'm' }, false],
  [{ team_id: 'another' }, false],
  [{ date: '2026-09-01' }, false],
  [{ raw_value: null }, false],
])('a second jump with %j is comparable: %s', (change, comparable) => {
  const first = {
    record_id: 'r',
    team_id: 't',
    member_id: 'm',
    event: 'slj',
    raw_value: 185,
    date: '2026-09-01',
  }
  // The progress keeps its two different days in every case, so a changed date is caught in the
  // records themselves.
  const progress = { memberId: 'm', event: 'slj', from: first.date, to: '2026-09-08' }
  const records = [first, { ...first, date: progress.to, ...change }]
  expect(teamComparable(progress, records, { unit: 'cm' })).toBe(comparable)
})
