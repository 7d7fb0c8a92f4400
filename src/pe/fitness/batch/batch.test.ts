/*
 * Runs the batch operations through FitCore: completing a batch, deriving totals, suggesting
 * scores and comparing a file's scores with the tables. Completing and deriving change the records
 * in place, so many tests look at the record after the call as well as at the report. Where
 * nothing may change, a structuredClone taken beforehand is the yardstick. The provenance tests
 * also cover refusal, which must come before the first record is touched.
 */
import { describe, expect, test } from 'vitest'
import { FitCore } from '../fitness-core.ts'
import type { FitnessRecord } from '../record.ts'
import type { ScoreMeta } from './score-provenance.ts'

/** A boy of grade 1 with a result in every item, changed as a case needs. */
function boy(items: FitnessRecord['items'] = {}, rest: FitnessRecord = {}): FitnessRecord {
  // The spreads are shallow: an item passed in replaces the default whole, so a case that adds a
  // score must repeat the raw value.
  return {
    gender: 1,
    grade: 1,
    items: {
      height_cm: { raw: 120 },
      weight_kg: { raw: 22 },
      vital_capacity_ml: { raw: 1650 },
      run_50m_s: { raw: 10.3 },
      sit_and_reach_cm: { raw: 13 },
      rope_skip_1min: { raw: 120 },
      ...items,
    },
    ...rest,
  }
}

test('completes a batch from raw results, and finds nothing more to do the second time', () => {
  const record = boy()
  // BMI is counted apart, so the four scored items are lung, run, reach and rope.
  expect(FitCore.autoScoreBatch([record])).toEqual({
    bmiCalc: 1,
    itemsScored: 4,
    bmiScored: 1,
    bonusCalc: 1,
    totals: { single: 1, national: 0, city: 0, skippedPartial: 0 },
    skippedGender: 0,
    skippedNoTable: 0,
  })
  // 22 kg at 1.2 m gives 22 / 1.44 = 15.28, shown as 15.3. The rope bonus counts the 11 skips
  // above 109, and its 5 points lift the total from 95.25 to 100.25, so a total may pass 100.
  expect(record).toMatchObject({
    items: {
      bmi: { value: 15.3, score: 100, grade: '正常' },
      run_50m_s: { score: 95, grade: '优' },
      rope_skip_bonus: { raw: 11, score: 5 },
    },
    total: { single: { score: 100.25, grade: '优' } },
  })
  // Scoring works on the record itself, so comparing without a copy would compare it with itself.
  // The second pass skips what already has a value, a score or a word.
  const done = structuredClone(record)
  FitCore.autoScoreBatch([record])
  expect(record).toEqual(done)
})

/**
 * These items have scores but no raw results, so no table is consulted for them; just words and
 * totals can be added.
 */
const scores = (bmi: number, lung: number, run: number, reach: number, rope: number) => ({
  bmi: { score: bmi },
  vital_capacity_ml: { score: lung },
  run_50m_s: { score: run },
  sit_and_reach_cm: { score: reach },
  rope_skip_1min: { score: rope },
})

/**
 * A file's BMI may differ from the computed 15.3 by 0.051 at most: 15.3 keeps its score of 80,
 * while 13 loses it and is judged anew. A gender given as text is no sex, so work on that record
 * stops after the BMI value. The empty bonus object still counts as present and keeps a bonus from
 * being computed. In the last case the word follows the sum before rounding, so 80 appears with 及.
 */
const cases: Record<string, { record: FitnessRecord; becomes: object; lacks?: string[] }> = {
  'an impossible time is held and leaves the total open': {
    record: boy({ run_50m_s: { raw: 3.5 } }),
    becomes: { items: { run_50m_s: { anomaly: 'phys' } } },
    lacks: ['items.run_50m_s.score', 'total'],
  },
  'an impossible rope count earns no bonus': {
    record: boy({ rope_skip_1min: { raw: 1200 } }),
    becomes: { items: { rope_skip_1min: { anomaly: 'phys' } } },
    lacks: ['items.rope_skip_bonus'],
  },
  'a released value is scored': {
    record: boy({ run_50m_s: { raw: 4.9, anomaly: 'cleared' } }),
    becomes: { items: { run_50m_s: { score: 100, anomaly: 'cleared' } } },
  },
  'a hold by the old lung limit is lifted': {
    record: boy({ vital_capacity_ml: { raw: 6100, anomaly: 'phys' } }),
    becomes: { items: { vital_capacity_ml: { score: 100 } } },
    lacks: ['items.vital_capacity_ml.anomaly'],
  },
  'a height in metres gives no BMI': {
    record: boy({ height_cm: { raw: 1.2 } }),
    becomes: { flags: expect.arrayContaining(['range:skip']) },
    lacks: ['items.bmi'],
  },
  "a file's BMI that fits keeps its score": {
    record: boy({ bmi: { value: 15.3, score: 80, grade: '低体重' } }),
    becomes: { items: { bmi: { score: 80, grade: '低体重' } } },
  },
  'one that height and weight contradict is judged again': {
    record: boy({ bmi: { value: 13, score: 80, grade: '低体重' } }),
    becomes: { items: { bmi: { value: 15.3, score: 100, grade: '正常' } } },
  },
  'without a sex only the BMI is computed': {
    record: boy({}, { gender: '1' }),
    becomes: { items: { bmi: { value: 15.3 } } },
    lacks: ['items.bmi.score', 'items.run_50m_s.score', 'total'],
  },
  "a file's scores and total stay": {
    record: boy({ run_50m_s: { raw: 10.3, score: 70 } }, { total: { single: { score: 61 } } }),
    becomes: {
      items: { run_50m_s: { score: 70, grade: '及' } },
      total: { single: { score: 61, grade: '及' } },
    },
  },
  'an empty bonus column means no bonus': {
    record: boy({ rope_skip_bonus: {} }),
    becomes: { total: { single: { score: 95.25 } } },
  },
  'a total a hair below a line shows the line and keeps the lower word': {
    record: { gender: 1, grade: 1, items: scores(80, 100, 74, 78, 74) },
    becomes: { total: { single: { score: 80, grade: '及' } } },
  },
}

describe('one record', () => {
  test.each(Object.entries(cases))('%s', (_, { record, becomes, lacks = [] }) => {
    FitCore.autoScoreBatch([record])
    expect(record).toMatchObject(becomes)
    // toMatchObject ignores extra members, so what must be absent needs its own check by path.
    for (const path of lacks) expect(record).not.toHaveProperty(path)
  })
})

test('without the football result the city total waits, the national one does not', () => {
  const items = { ...scores(100, 90, 90, 90, 90), situps_1min: { score: 90 } }
  const record: FitnessRecord = { gender: 2, grade: 3, items }
  // The football result counts in the city scheme alone. A total with a missing part is skipped
  // and counted as partial, not worked out from the remaining items.
  expect(FitCore.deriveTotals([record], null)).toMatchObject({ national: 1, city: 0, skippedPartial: 1 })
  expect(Object.keys(record.total ?? {})).toEqual(['national'])
})

test('counts all held values and lists the first twenty', () => {
  // 1030 is far outside the range for a 50 m run in seconds, so all 25 values are held; the
  // counter goes on after the list is full.
  const report = FitCore.autoScoreBatch(Array.from({ length: 25 }, () => boy({ run_50m_s: { raw: 1030 } })))
  expect(report.physBad).toBe(25)
  expect(report.physBadItems).toHaveLength(20)
})

describe('provenance', () => {
  test('keeps what was there before and names the operation that derived a total', () => {
    // The record starts without provenance. Scores found there are therefore put down as of
    // unknown origin, and the original has no totals because it is captured before the new one is
    // written.
    const record = boy(scores(80, 80, 80, 80, 80))
    const context = { operationId: '0b0e7d3c-6a53-4c5e-9d1f-2f6a1c3b4d5e', ruleVersion: 'r1' }
    FitCore.deriveTotals([record], null, context)
    const meta = record._scoreMeta as ScoreMeta
    expect(meta.original.totals).toEqual({})
    expect(meta.original.items['run_50m_s']).toEqual({ score: 80 })
    expect(meta.sources.items['run_50m_s']?.['score']?.kind).toBe('legacy-unknown')
    // The context passed in is stored with the derived word, which ties it to its operation.
    expect(meta.sources.totals['single']?.['grade']).toEqual({ kind: 'derived', ...context })
  })

  test.each([
    ['missing', null],
    ['with an unknown member', { extra: 1 }],
    ['without the source of a value', { sources: { items: {}, totals: {} } }],
    [
      'with a source that names no operation',
      { sources: { items: { run_50m_s: { raw: { kind: 'sync' } } } } },
    ],
  ])('%s on one record, it refuses the whole batch unchanged', (_, damage) => {
    const damaged = boy()
    // A first run gives the record valid provenance, so that the case then spoils just one part of
    // it. A null damage sets the provenance to null, which is refused, whereas a record that never
    // had any is accepted.
    FitCore.autoScoreBatch([damaged])
    damaged._scoreMeta = damage && { ...(damaged._scoreMeta as ScoreMeta), ...damage }
    // The sound record stands first on purpose of the check: if provenance were tested record by
    // record during scoring, this one would be changed before the error.
    const batch = [boy(), damaged]
    const before = structuredClone(batch)
    expect(() => FitCore.autoScoreBatch(batch)).toThrow('FITNESS_SCORE_META_INVALID')
    expect(batch).toEqual(before)
  })

  test('refuses an operation without a proper number', () => {
    // The operation number must have the form of a UUID like the one above; a plain 1 is refused
    // with the same error as damaged provenance.
    const context = { operationId: '1', ruleVersion: 'r1' }
    expect(() => FitCore.deriveTotals([boy()], null, context)).toThrow('FITNESS_SCORE_META_INVALID')
  })
})

test('suggested scores follow what changed between preview and writing', () => {
  // The lung value of 250 gets no suggestion. Unlike the batch run, the preview does not mark
  // anything as held, so the record stays equal to its copy.
  const record = boy({ vital_capacity_ml: { raw: 250 } }, { flags: [] })
  const untouched = structuredClone(record)
  const { rows, apply } = FitCore.prescoreMissing([record])
  expect(rows.map(({ item, scoreCalc }) => [item, scoreCalc])).toEqual([
    ['run_50m_s', 95],
    ['sit_and_reach_cm', 90],
    ['rope_skip_1min', 100],
  ])
  expect(record).toEqual(untouched)
  // Between preview and writing the run becomes slower and the reach gets a score of its own.
  Object.assign(record.items ?? {}, { run_50m_s: { raw: 10.6 }, sit_and_reach_cm: { raw: 13, score: 60 } })
  // Each suggestion is worked out again: the run is written with 80 instead of the previewed 95,
  // the reach is passed over, and the rope makes the second.
  expect(apply()).toBe(2)
  expect(record.items).toMatchObject({
    run_50m_s: { score: 80, grade: '良' },
    sit_and_reach_cm: { score: 60 },
  })
  // What was written now has a score, so a repeated call finds nothing to do.
  expect(apply()).toBe(0)
})

test('lists where a file disagrees with the tables by more than a rounding', () => {
  // The table gives 80 for the run, and 80.5 is close enough to pass. For the rope it gives 78
  // against 70, which is reported.
  const record = boy({ run_50m_s: { raw: 10.6, score: 80.5 }, rope_skip_1min: { raw: 80, score: 70 } })
  expect(FitCore.rescoreDiff([record], null)).toEqual({
    ok: true,
    n: 4,
    diffs: [{ name: '', cls: '', item: 'rope_skip_1min', raw: 80, scoreIn: 70, scoreCalc: 78 }],
  })
  // The third argument sets the grade to look up. Without a table for it the answer is a message,
  // not an exception.
  expect(FitCore.rescoreDiff([record], null, 15)).toMatchObject({ ok: false, msg: '查分表缺失（年级 15）' })
})
