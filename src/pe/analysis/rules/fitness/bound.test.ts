/*
 * Tests that batches bound to frozen rules keep the scores they carry, and that incomplete ones
 * are refused. The comparison cases start from two batches of ten students with matching ids and
 * change one thing at a time.
 */
import { expect, test } from 'vitest'
import type { FeedFitnessBatch, FeedFitnessRecord } from '../../feed/feed.ts'
import { ENGINES } from '../engines.ts'
import { analyzeBoundFitnessBatch } from './analysis.ts'
import { compareBoundFitnessBatches } from './comparison.ts'

/** Today's tables would give this run 100 points. */
const runner = (place: number, total = 70): FeedFitnessRecord => ({
  student_uid: `u${place}`,
  grade: 8,
  gender: 1,
  items: { run_50m_s: { raw: 6.5, score: 62, grade: '及' } },
  total: { single: { score: total, grade: '及' } },
})

/**
 * Ids run from u0 upwards in every batch, which is what lets students of two batches be paired.
 */
const runners = (count: number) => Array.from({ length: count }, (_, place) => runner(place))

/**
 * Only gender 1 in grade 8 has an expected list, so a student of another gender has an unknown
 * expectation.
 */
const batchOf = (records: FeedFitnessRecord[], test_date = '2026-05-12'): FeedFitnessBatch => ({
  batch_id: test_date,
  test_date,
  boundRuleKey: 'frozen',
  boundExpected: { 1: { 8: ['run_50m_s'] } },
  records,
})

test('a bound batch keeps the scores of its own rules', () => {
  expect(analyzeBoundFitnessBatch(batchOf(runners(5)), ENGINES)).toMatchObject({
    ruleVersion: 'frozen',
    rates: { n: 5, avgScore: 70 },
    weak: [{ gapText: expect.stringMatching(/^原规则下项目平均得分 62 分/) }],
  })
})

// An expected item without a result is missing, or pending if its review says so. Where the
// review, the coverage or the expected list is unknown, both counts are null instead of 0.
test.each<[Partial<FeedFitnessRecord>, number | null, number | null]>([
  [{}, 1, 0],
  [{ _itemReview: { run_50m_s: 'pending' } }, 0, 1],
  [{ _itemReview: { run_50m_s: 'unknown' } }, null, null],
  [{ _itemCoverageUnknown: true }, null, null],
  [{ gender: 2 }, null, null],
])('a student without a result and with %j: missing %s, pending %s', (marks, missing, pending) => {
  const batch = batchOf([runner(0), { ...runner(1), items: {}, total: {}, ...marks }])
  expect(analyzeBoundFitnessBatch(batch, ENGINES).items).toMatchObject([{ missing, pending }])
})

test('a batch without its rules, or with an unscored record, is refused', () => {
  const analyzing = (batch: FeedFitnessBatch) => () => analyzeBoundFitnessBatch(batch, ENGINES)
  // This batch has no records, so the refusal can come only from the blank key.
  expect(analyzing({ ...batchOf([]), boundRuleKey: '' })).toThrow('BOUND_RULE_KEY_REQUIRED')
  expect(analyzing(batchOf([{ items: {} }]))).toThrow('BOUND_RECORD_INVALID')
})

test('half a point either way is no change', () => {
  // The changes are 0.5, -0.5, 0.51, -0.6, 10 and five zeros. Only 0.51 and 10 count as gains and
  // -0.6 as a loss; the sum of 9.91 over 10 students rounds to 0.99.
  const later = [70.5, 69.5, 70.51, 69.4, 80, 70, 70, 70, 70, 70].map((total, place) => runner(place, total))
  const { summary } = compareBoundFitnessBatches(batchOf(runners(10)), batchOf(later, '2026-10-12'), ENGINES)
  expect(summary).toMatchObject({ n: 10, improved: 2, declined: 1, same: 7, avgDelta: 0.99 })
})

// The last case repeats u0 in the later batch. Ten students are still common to both, but the
// repeated one can't be paired, which leaves 9.
test.each<[string, Partial<FeedFitnessBatch>]>([
  ['绑定规则不同', { boundRuleKey: 'newer' }],
  ['有一批没有数据', { records: [] }],
  ['学段构成不同（初中 vs 初中,小学）', { records: [...runners(10), { ...runner(10), grade: 5 }] }],
  ['共同学生（9 人）', { records: runners(9) }],
  ['有效总评不足（9 人）', { records: [...runners(10), runner(0)] }],
])('no trend where %s', (reason, change) => {
  const later = { ...batchOf(runners(10), '2026-10-12'), ...change }
  expect(compareBoundFitnessBatches(batchOf(runners(10)), later, ENGINES)).toMatchObject({
    comparable: false,
    summary: null,
    reason: expect.stringContaining(reason),
  })
})
