/*
 * Runs the published rules with the real engines over generated demo data and small handmade
 * batches, and pins the figures and verdicts they must give. The demo cases hold whole-batch
 * counts, while the handmade ones isolate a single edge, such as two versions of one mark. Counts
 * like 41 tested or 120 entrance records depend on the generator as well, so a change there can
 * fail a test although no rule has changed.
 */
import { describe, expect, test } from 'vitest'
import { deepFreeze } from '../../../kit/plain-data.ts'
import { PE_ENTRANCE_STANDARDS } from '../../entrance/entrance-standards.ts'
import { type DemoOptions, generate, generateAsync } from '../demo/generate.ts'
import { emptyFeed } from '../feed/empty-feed.ts'
import { PE_FITNESS_ANALYSIS } from '../statistics/fitness-analysis.ts'
import { ENGINES } from './engines.ts'
import { PE_M_ANALYSIS_EVIDENCE as evidence } from './evidence/pe-m-analysis-evidence.ts'
import { PE_M_ANALYSIS as rules } from './pe-m-analysis.ts'

/** Frozen, so that a rule which writes into its input fails. */
const demo = (kind: string, options?: DemoOptions) => deepFreeze(generate(kind, options) ?? emptyFeed())

describe('fitness', () => {
  const [spring, autumn] = demo('fitness-school-1000').fitness.batches

  // The five groups add up: 41 tested, 1 exempt, 1 abnormal and 17 pending make the 60 expected.
  // Both rates divide by the 41, not by the 60.
  test('the demo class: nobody exempt, anomalous or pending is in a denominator', () => {
    const analysis = rules.analyzeFitnessBatch(demo('fitness-class-60').fitness.batches[0], ENGINES)
    expect(analysis.denoms).toEqual({ expected: 60, tested: 41, exempt: 1, abnormal: 1, pendingTotal: 17 })
    expect(analysis.rates).toMatchObject({
      avgScore: 79,
      _meta: { yRate: { text: '20/41' }, okRate: { text: '40/41' } },
    })
    const exempt = rules.fitnessPerson(analysis, analysis._exemptRows[0]?.student_uid ?? '')
    expect(exempt).toMatchObject({ exempt: true, total: null })
  })

  // With the batches swapped, the later one stands first and no pair passes the order check, hence
  // 0 人 in the reason. The 550 rows must still come back, because results are shown side by side
  // even when no trend can be drawn.
  test('the demo school has a trend, but not backwards in time', () => {
    expect(rules.compareFitnessBatches(spring, autumn, ENGINES).summary?.n).toBe(299)
    const backwards = rules.compareFitnessBatches(autumn, spring, ENGINES)
    expect(backwards).toMatchObject({
      comparable: false,
      pairs: null,
      reason: expect.stringContaining('不足（0 人）'),
    })
    expect(backwards._comparisonRows).toHaveLength(550)
  })

  test('a school report reads each grade under its own scheme', () => {
    // The added record has a grade but no results, so it must leave the count equal to that of the
    // batch rates.
    const { _scored, rates } = rules.analyzeFitnessBatch(autumn, ENGINES)
    expect(PE_FITNESS_ANALYSIS.schoolReport([{ grade: 1 }, ..._scored]).summary.n).toBe(rates.n)
  })

  test('an item above the good line is not told to be short of it', () => {
    // Five records are the fewest that let an item be ranked; with four, `weak` would be empty.
    // Their average of 100 is past 80, so the text stops at the pass line and gives no distance to
    // the good one.
    const records = Array.from({ length: 5 }, () => ({ gender: 1, grade: 5, items: { run_50m_s: 8 } }))
    const { weak } = rules.analyzeFitnessBatch({ batch_id: 'b', records }, ENGINES)
    expect(weak[0]?.gapText).toBe('全班均分 100 分已过及格线：50米跑用时变短（秒，越小越好）即涨分')
  })

  test('an item named __proto__ changes no shared object, and damaged provenance is reported', () => {
    // Parsed from text on purpose: `JSON.parse` makes `__proto__` an own property, while an object
    // literal would set the prototype instead.
    const record = JSON.parse(
      '{"gender":1,"grade":5,"items":{"__proto__":{"score":70},"constructor":{"score":70}}}',
    )
    rules.analyzeFitnessBatch({ batch_id: 'b', records: [record] }, ENGINES)
    // A plain lookup of `constructor` on an ordinary object reaches the global `Object`, so a
    // grade written through it would show up here.
    expect('grade' in Object).toBe(false)
    const damaged = rules.analyzeFitnessBatch(
      { batch_id: 'b', records: [{ ...record, _scoreMeta: {} }] },
      ENGINES,
    )
    expect(damaged).toMatchObject({ scoreReport: { error: 'FITNESS_SCORE_META_INVALID' } })
  })
})

test('term-end: a missing item gives no total, and neither do raw results alone', () => {
  expect(rules.analyzeFinalBatch(demo('final').final.batches[0], ENGINES).levelsMeta.text).toBe('51/60')
  // The raw result is there but has no score, so the student counts in the denominator and not
  // among the valid totals: 0/1.
  const batch = {
    id: 'b',
    items: [{ name: '跑' }],
    students: [{ student_uid: 'u', raws: { 跑: '8' }, scores: {} }],
  }
  const analysis = rules.analyzeFinalBatch(batch, ENGINES)
  expect(analysis).toMatchObject({ configPending: true, levelsText: '有效总评 0/1' })
  expect(rules.finalPerson(analysis, 'u')).toMatchObject({ rank: null, rows: [{ raw: '8', score: null }] })
})

test('entrance: only a verified standard scores, and only its own records', () => {
  const analysed = (region: string, bound = true) => {
    const standard = PE_ENTRANCE_STANDARDS.getStandard(region, 2026)
    // A fingerprint other than that of the standard makes the records foreign to it, and then no
    // item may be analysed.
    const standardFingerprint = bound ? ENGINES.ENTRANCE.standardFingerprint(standard) : 'another'
    const standardSnapshotKey = ENGINES.ENTRANCE.standardSnapshotKey(standard)
    const { records } = demo('entrance', {
      region,
      standard,
      standardFingerprint,
      standardSnapshotKey,
    }).entrance
    return rules.analyzeEntrance(standard, rules.aggregateEntranceRecords(records), ENGINES)
  }
  const taizhou = analysed('331000')
  expect(taizhou).toMatchObject({ error: null, summary: { count: 120, valid: 0 } })
  expect([taizhou.items?.length, taizhou.gaps?.length]).toEqual([14, 14])
  expect(analysed('331000', false).items).toEqual([])
  expect(analysed('330100')).toMatchObject({
    error: expect.stringContaining('尚未通过核验'),
    rawRows: { length: 120 },
  })
})

test('teams have a rate only from complete attendance', () => {
  const { team } = demo('team')
  const { teams, progress, records } = rules.analyzeTeam(team, ENGINES)
  expect(teams.map(({ attendance }) => attendance.rateText)).toEqual(['236/264', '233/264'])
  expect(evidence.teamComparable(progress[0], records, { unit: 's' })).toBe(true)
  // Two versions of one record. Revision 2 beats 1, so the student is absent: 0/1. With both at 1,
  // and no update time to decide, neither counts and there is no rate.
  const mark = { record_id: 'r', team_id: 'syn-team-1', member_id: 'm', revision: 1, status: 'late' }
  const rateWith = (revision: number) =>
    rules.analyzeTeam({ ...team, attendance: [mark, { ...mark, revision, status: 'absent' }] }, ENGINES)
      .teams[0]?.attendance.rateText
  expect([rateWith(2), rateWith(1)]).toEqual(['0/1', null])
})

test('a cancelled demo and an overtaken run give nothing', async () => {
  expect(await generateAsync('fitness-school-1000', { isCancelled: () => true })).toBeNull()
  const scope = rules.createRequestScope()
  // Both calls to `run` take their number before either operation starts. The first is therefore
  // already stale when it rejects, and yields null instead of failing the whole `Promise.all`.
  expect(await Promise.all([scope.run(() => Promise.reject(new Error())), scope.run(() => 2)])).toEqual([
    null,
    2,
  ])
})

test('a name is text in the audit card', () => {
  // The name reaches a string of HTML, where unescaped angle brackets would become an element.
  const rows = [{ name: '<img src=x>', selectable: true, index: 0 }]
  expect(evidence.groupsHtml('fitness', [{ key: 'k', label: '', note: '', rows }])).toContain(
    '&lt;img src=x&gt;',
  )
})
