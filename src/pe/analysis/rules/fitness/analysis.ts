/*
 * Turns a batch of fitness records into rates, item rows, class and stage figures, and strong and
 * weak items. Both entry points hand `analyse` a callback: one scores copies with the built-in
 * tables, the other passes on the scores that a bound batch already carries. `analyse` splits the
 * records by their flags and gives only the normal ones to the callback. Scoring fills the copies
 * in place, so it has to finish before any figure is read from them.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { entryOf, isMap, listOf, textOf } from '../../../../kit/plain-data.ts'
import { byCodeUnits } from '../../../../kit/text/by-code-units.ts'
import { shareOf } from '../../../fitness/analysis/figures.ts'
import { type AnalysisRecord, gradeNumber } from '../../../fitness/analysis/record.ts'
import type { AutoScoreReport } from '../../../fitness/batch/auto-score.ts'
import type { FeedFitnessBatch, FeedFitnessRecord } from '../../feed/feed.ts'
import { type BmiDistribution, classOf, type FitnessRateSummary } from '../../statistics/counts.ts'
import type { Engines } from '../engines.ts'
import { candidateOf } from './candidate.ts'
import {
  type Examinee,
  type FitnessItemRow,
  itemRowOf,
  ranked,
  type StrongItem,
  type WeakItem,
} from './item-rows.ts'

export interface FitnessEngines {
  /**
   * Only `expectedViewOf` may be absent. Without it each newly scored examinee has `expected`
   * null, meaning that the expected items are unknown, not that there are none.
   */
  FitCore: Omit<Engines['FitCore'], 'expectedViewOf'> & Partial<Engines['FitCore']>
  FA: Pick<Engines['FA'], 'rates' | 'itemStats' | 'bmiStats' | 'totalOf'>
  /**
   * Kept by a caller that analyses the same unchanged records under one filter after another. Each is then
   * scored once, and `scoreReport` counts only what the call has added.
   */
  alreadyScored?: WeakMap<FeedFitnessRecord, Examinee>
}

/** What a rate was computed from. */
export interface RateMeta {
  num: number
  den: number
  text: string
}

export interface Rates extends FitnessRateSummary {
  failRate: number | null
  /** Empty while nobody has a total. */
  _meta: Partial<Record<'yRate' | 'okRate' | 'failRate' | 'passRate', RateMeta>>
}

interface BatchFrame {
  batchId: string
  round: string
  schoolYear: string
  /** All records, whatever their state. */
  n: number
  items: FitnessItemRow[]
  classes: { label: string; n: number; rates: Rates; bmi: BmiDistribution }[]
  segments: { label: string; n: number; rates: Rates }[]
  mixedSegment: boolean
  strong: StrongItem[]
  weak: WeakItem[]
  /**
   * Copies when the built-in tables did the scoring, but the feed's own objects for a bound batch.
   * Writing to them would then change the caller's data.
   */
  _scored: AnalysisRecord[]
  _exemptRows: FeedFitnessRecord[]
  _abnormalRows: FeedFitnessRecord[]
  /** A caller may attach the statistics engine, by which the person view then reads the total. */
  _FA?: Pick<Engines['FA'], 'totalOf'>
}

export interface FilledFitnessAnalysis extends BatchFrame {
  empty: false
  ruleVersion: string
  /**
   * Holds the scorer's report, or just `error` when scoring threw, or `bound` with nothing scored.
   * Every field is therefore optional to a reader.
   */
  scoreReport: Partial<AutoScoreReport> & { error?: string; bound?: true }
  rates: Rates
  /**
   * `expected` counts all records, exempt and abnormal ones included, while `tested` counts only
   * those in the rates' `n`.
   */
  denoms: Record<'expected' | 'tested' | 'exempt' | 'abnormal' | 'pendingTotal', number>
}

interface EmptyFitnessAnalysis extends BatchFrame {
  empty: true
  rates: Partial<Rates>
  denoms: Record<'expected' | 'tested' | 'exempt', number>
}

export type FitnessBatchAnalysis = FilledFitnessAnalysis | EmptyFitnessAnalysis

type Batch = FeedFitnessBatch | null | undefined

/** Records with their scores, and the rules that these came from. */
interface Scored extends Pick<FilledFitnessAnalysis, 'ruleVersion' | 'scoreReport'> {
  examinees: Examinee[]
}

/** Scores copies of a batch's records with the built-in tables and sums them up. */
export function analyzeFitnessBatch(batch: Batch, engines: FitnessEngines): FitnessBatchAnalysis {
  return analyse(batch, engines.FA, (records) => scoreCopies(records, engines.FitCore, engines.alreadyScored))
}

/** Sums up a batch that was scored by its own frozen rules; nothing is scored again. */
export function analyzeBoundFitnessBatch(batch: Batch, { FA }: FitnessEngines): FitnessBatchAnalysis {
  // The key is checked before the records, so a batch without it gets this refusal even if its
  // records are damaged too.
  if (!isBound(batch)) throw refusal('BOUND_RULE_KEY_REQUIRED')
  // Exempt and abnormal records are held to this as well. A single record without an `items` or
  // `total` map refuses the whole batch, whereas an empty list passes.
  const isWhole = (record: FeedFitnessRecord | null) => isMap(record?.items) && isMap(record.total)
  if (!listOf(batch.records).every(isWhole)) throw refusal('BOUND_RECORD_INVALID')
  return analyse(batch, FA, (records) => ({
    scoreReport: { bound: true, itemsScored: 0 },
    ruleVersion: batch.boundRuleKey,
    examinees: records.map((record) => {
      // Looks up by gender, then grade: `{ 1: { 8: [...] } }` serves gender 1 in grade 8. Any
      // other combination gives null, which marks the expectation as unknown.
      const expected = entryOf(entryOf(batch.boundExpected, textOf(record.gender)), textOf(record.grade))
      return { record: record as AnalysisRecord, expected: Array.isArray(expected) ? expected : null }
    }),
  }))
}

export function isBound(batch: Batch): batch is FeedFitnessBatch & { boundRuleKey: string } {
  return typeof batch?.boundRuleKey === 'string' && batch.boundRuleKey !== ''
}

/** The school stage of a record's grade. */
export function stageOf(record: AnalysisRecord): string {
  const grade = gradeNumber(record.grade)
  // The order of the checks matters, as each takes what the one above left: 10 is 高中, 8 is 初中, 6
  // is 小学. Values below 1 and NaN fail every check and become 未知学段.
  if (grade >= 10) return '高中'
  if (grade >= 7) return '初中'
  return grade >= 1 ? '小学' : '未知学段'
}

function analyse(
  batch: Batch,
  FA: FitnessEngines['FA'],
  scoreAll: (records: FeedFitnessRecord[]) => Scored,
): FitnessBatchAnalysis {
  const all = listOf(batch?.records)
  const states = groupBy(all, stateOf)
  const [exempt, abnormal] = [states.get('exempt') ?? [], states.get('abnormal') ?? []]
  const frame = {
    batchId: textOf(batch?.batch_id),
    round: textOf(batch?.round),
    schoolYear: textOf(batch?.school_year),
    n: all.length,
    _exemptRows: exempt,
    _abnormalRows: abnormal,
  }
  // Returns before the callback runs, so this shape has no rule version or score report. A batch
  // whose records are all exempt isn't empty in this sense and goes on with no examinees.
  if (all.length === 0) {
    const nothing = { items: [], classes: [], segments: [], strong: [], weak: [], _scored: [] }
    return {
      ...frame,
      ...nothing,
      empty: true,
      mixedSegment: false,
      rates: {},
      denoms: { expected: 0, tested: 0, exempt: 0 },
    }
  }

  const { examinees, scoreReport, ruleVersion } = scoreAll(states.get('normal') ?? [])
  // These are the same objects that the callback scored, so item statistics, classes and segments
  // all read one set of scores.
  const scored = examinees.map(({ record }) => record)
  const rates = withDenominators(FA.rates(scored))
  // `passRate` covers the pass grade alone, while `okRate` adds the two better ones. With ex 2,
  // good 3, pass 4 and n 10 their texts are 4/10 and 9/10. Only the batch's overall rates get this
  // entry.
  if (rates.n > 0) rates._meta.passRate = rateMeta(rates.pass, rates.n)
  const items = FA.itemStats(scored).map((stat) => itemRowOf(stat, examinees))
  // Sorting makes the order independent of the order of records. The batch comparison joins the
  // stage labels into one text and needs that.
  const groupsBy = (labelOf: (record: AnalysisRecord) => string) =>
    [...groupBy(scored, labelOf)].sort(([one], [other]) => byCodeUnits(one, other))
  const figuresOf = (label: string, members: AnalysisRecord[]) => ({
    label,
    n: members.length,
    rates: withDenominators(FA.rates(members)),
  })
  const segments = groupsBy(stageOf).map(([label, members]) => figuresOf(label, members))
  return {
    ...frame,
    empty: false,
    ruleVersion,
    scoreReport,
    rates,
    denoms: {
      expected: all.length,
      tested: rates.n,
      exempt: exempt.length,
      abnormal: abnormal.length,
      pendingTotal: rates.pending,
    },
    items,
    classes: groupsBy(classOf).map(([label, members]) => ({
      ...figuresOf(label, members),
      bmi: FA.bmiStats(members),
    })),
    segments,
    mixedSegment: segments.length > 1,
    ...ranked(items, scoreReport.bound === true),
    _scored: scored,
  }
}

/**
 * Exemption is tested first, so a record with both flags is counted once, as exempt.
 */
function stateOf({ flags }: FeedFitnessRecord): 'exempt' | 'abnormal' | 'normal' {
  if (listOf(flags).includes('免测')) return 'exempt'
  return listOf(flags).includes('异常') ? 'abnormal' : 'normal'
}

function scoreCopies(
  records: FeedFitnessRecord[],
  core: FitnessEngines['FitCore'],
  known?: FitnessEngines['alreadyScored'],
): Scored {
  // Holds what this call scores itself. It also lets a record object that occurs twice in the list
  // share one copy.
  const added = new Map<FeedFitnessRecord, Examinee>()
  const examinees = records.map((record) => {
    const examinee = known?.get(record) ?? added.get(record) ?? examineeOf(candidateOf(record), core)
    if (!known?.has(record)) added.set(record, examinee)
    return examinee
  })
  // Only the additions go to the scorer. Known examinees already carry their scores and must not
  // be scored or counted again.
  const scoreReport = score(
    [...added.values()].map(({ record }) => record),
    core,
  )
  // Examinees are remembered only after a successful run, so a half-scored copy never reaches a
  // later call. After a failure all records are copied and scored again without the memory, and
  // since `known` is then undefined this repeats at most once.
  if (scoreReport.error === undefined) for (const [record, examinee] of added) known?.set(record, examinee)
  // What a failure leaves must not depend on the filters that came before.
  else if (known) return scoreCopies(records, core)
  return { examinees, scoreReport, ruleVersion: versionOf(core) }
}

/**
 * An empty view or a pending gender also gives null, so no item is held to be expected on an
 * uncertain basis.
 */
function examineeOf(record: AnalysisRecord, core: FitnessEngines['FitCore']): Examinee {
  const view = core.expectedViewOf?.(record.grade, record.gender)
  return { record, expected: view?.items.length && !view.genderPending ? view.items : null }
}

/** A failure is reported, and the analysis goes on with what the records brought. */
function score(candidates: AnalysisRecord[], core: FitnessEngines['FitCore']): Scored['scoreReport'] {
  try {
    return core.autoScoreBatch(candidates)
  } catch (error) {
    return { error: error instanceof Error ? error.message : String(error) }
  }
}

/**
 * A lookup that throws costs only the version; the scores and figures remain.
 */
function versionOf(core: FitnessEngines['FitCore']): string {
  try {
    return textOf(core.builtinLookupVersion())
  } catch {
    return ''
  }
}

/**
 * `_meta` stays empty when `n` is 0, so no text shows a division by zero. For ex 2, good 3, pass
 * 4, fail 1 it holds 5/10, 9/10 and 1/10.
 */
function withDenominators(summary: FitnessRateSummary): Rates {
  const { n, ex, good, pass, fail } = summary
  const _meta =
    n > 0
      ? { yRate: rateMeta(ex + good, n), okRate: rateMeta(ex + good + pass, n), failRate: rateMeta(fail, n) }
      : {}
  return { ...summary, failRate: shareOf(fail, n), _meta }
}

const rateMeta = (num: number, den: number): RateMeta => ({ num, den, text: `${num}/${den}` })

/**
 * The code serves as message and as a property, so a caller can tell refusals apart without
 * reading text.
 */
const refusal = (code: string) => Object.assign(new Error(code), { code })
