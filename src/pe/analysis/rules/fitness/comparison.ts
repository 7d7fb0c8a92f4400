/*
 * Compares two batches student by student and decides whether a trend may be drawn from them. Each
 * batch is analysed first, then its records are grouped by stable identity into rows, and the
 * comparable rows become pairs. Obstacles are sought in the batches before the sample, and the
 * first one found becomes the reason for refusing. The rows are attached either way, so original
 * values can still be set side by side after such a refusal.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { textOf } from '../../../../kit/plain-data.ts'
import { meanOf, movementOf } from '../../../fitness/analysis/figures.ts'
import type { AnalysisRecord } from '../../../fitness/analysis/record.ts'
import { toHundredth } from '../../../fitness/rounding.ts'
import type { FeedFitnessBatch } from '../../feed/feed.ts'
import {
  type ComparisonVerdict,
  comparisonBasis,
  SIDE_BY_SIDE,
  stableIdentityOf,
} from '../../statistics/comparison-basis.ts'
import {
  analyzeBoundFitnessBatch,
  analyzeFitnessBatch,
  type FitnessBatchAnalysis,
  type FitnessEngines,
  isBound,
  stageOf,
} from './analysis.ts'

export interface ComparisonPair {
  uid: string
  name: string
  segment: string
  before: number
  after: number
  delta: number
  gradeBefore: string
  gradeAfter: string
}

/** One student in both batches. The last row may stand for all who have no id, and has only its basis. */
export interface ComparisonRow {
  uid?: string
  /** Exempt and anomalous records are as the feed gave them: their items may be bare numbers. */
  from?: AnalysisRecord[]
  to?: AnalysisRecord[]
  basis: Pick<ComparisonVerdict, 'comparable' | 'reason'> & Partial<ComparisonVerdict>
}

export interface FitnessComparison {
  /** Only then are there any trend figures. */
  comparable: boolean
  reason: string
  pairs: ComparisonPair[] | null
  summary: {
    n: number
    avgDelta: number
    improved: number
    declined: number
    same: number
    batch1Label: string
    batch2Label: string
  } | null
  bySegment?: { label: string; n: number; avgDelta: number }[]
  /** Hidden, so that no copy or export carries the students along. */
  readonly _comparisonRows?: ComparisonRow[]
}

type Batch = FeedFitnessBatch | null | undefined

/**
 * The raw batch travels with its analysis because the basis of each pair is judged from both.
 */
interface Side {
  batch: Batch
  analysis: FitnessBatchAnalysis
}

/**
 * Applied twice: to the students found in both batches, and then to those pairs whose totals are
 * comparable.
 */
const FEWEST_STUDENTS = 10

/** The earlier batch against the later one, student by student. */
export function compareFitnessBatches(
  earlier: Batch,
  later: Batch,
  engines: FitnessEngines,
): FitnessComparison {
  const sideOf = (batch: Batch) => ({ batch, analysis: analyzeFitnessBatch(batch, engines) })
  return compare(sideOf(earlier), sideOf(later), engines, false)
}

/** The same for two batches that were scored by one set of frozen rules. */
export function compareBoundFitnessBatches(
  earlier: Batch,
  later: Batch,
  engines: FitnessEngines,
): FitnessComparison {
  // Equal keys with a bound earlier batch imply that the later one is bound too. This refusal
  // comes before any analysis and so carries no `_comparisonRows`. Damaged records in either batch
  // make the analysis throw instead.
  if (!isBound(earlier) || earlier.boundRuleKey !== later?.boundRuleKey)
    return refused('两批绑定规则不同，不能直接比较')
  const sideOf = (batch: Batch) => ({ batch, analysis: analyzeBoundFitnessBatch(batch, engines) })
  return compare(sideOf(earlier), sideOf(later), engines, true)
}

function compare(first: Side, second: Side, { FA }: FitnessEngines, boundRules: boolean): FitnessComparison {
  const rows = rowsOf(first, second, boundRules)
  const pairs = rows.flatMap((row) => pairOf(row, FA))
  const obstacle = batchObstacle(first.analysis, second.analysis) ?? sampleObstacle(rows, pairs)
  const result = obstacle ? refused(obstacle) : trendOf(pairs, rows, first.analysis, second.analysis)
  // Defined with a value alone, the property is neither enumerable nor writable, so spreading and
  // `JSON.stringify` skip it.
  return Object.defineProperty(result, '_comparisonRows', { value: rows })
}

function rowsOf(first: Side, second: Side, boundRules: boolean): ComparisonRow[] {
  const [fromRecords, toRecords] = [recordsOf(first.analysis), recordsOf(second.analysis)]
  const [earlier, later] = [groupBy(fromRecords, stableIdentityOf), groupBy(toRecords, stableIdentityOf)]
  // Keeps the earlier batch's order and appends those found only in the later one. Records without
  // an identity drop out here and are covered by the extra row below.
  const uids = [...new Set([...earlier.keys(), ...later.keys()])].filter(Boolean)
  const rows = uids.map((uid): ComparisonRow => {
    const [from, to] = [earlier.get(uid) ?? [], later.get(uid) ?? []]
    // Needs exactly one record on each side. With duplicates nothing tells which record belongs to
    // which, so the row keeps them all but is not comparable.
    const basis =
      from.length === 1 && to.length === 1
        ? comparisonBasis(from[0], to[0], first.batch, second.batch, { boundRules })
        : { comparable: false, reason: `身份有重复或仅一批有记录；${SIDE_BY_SIDE}` }
    return { uid, from, to, basis }
  })
  // One row stands for all such records of both batches. Having no `from` or `to`, it counts
  // neither as a common student nor as a pair.
  if ([...fromRecords, ...toRecords].some(({ student_uid }) => !student_uid)) {
    rows.push({
      basis: { comparable: false, reason: `缺少稳定身份；保留各批原值，不按同名合并，${SIDE_BY_SIDE}` },
    })
  }
  return rows
}

function recordsOf({ _scored, _exemptRows, _abnormalRows }: FitnessBatchAnalysis): AnalysisRecord[] {
  return [..._scored, ...([..._exemptRows, ..._abnormalRows] as AnalysisRecord[])]
}

function pairOf({ uid, from, to, basis }: ComparisonRow, FA: FitnessEngines['FA']): ComparisonPair[] {
  const [earlier, later] = [from?.[0], to?.[0]]
  // Gives an empty list instead of null, so that `flatMap` drops the row.
  if (!basis.comparable || !uid || !earlier || !later) return []
  const [first, second] = [FA.totalOf(earlier), FA.totalOf(later)]
  const [before, after] = [Number(first.score), Number(second.score)]
  // Name and stage come from the later record first. The difference is rounded before gains and
  // losses are counted, so 70.51 after 70 is taken as 0.51 without floating-point residue.
  const pair = {
    uid,
    name: textOf(later.name || later.match?.name || earlier.name),
    segment: stageOf(later),
    before,
    after,
    delta: toHundredth(after - before),
    gradeBefore: first.grade ?? '',
    gradeAfter: second.grade ?? '',
  }
  return [pair]
}

function batchObstacle(first: FitnessBatchAnalysis, second: FitnessBatchAnalysis): string | null {
  // Must come first: only a filled analysis has a `ruleVersion`, and this check narrows both to
  // that type.
  if (first.empty || second.empty) return '有一批没有数据，无法对比'
  // Versions are compared only if both analyses have one.
  if (first.ruleVersion && second.ruleVersion && first.ruleVersion !== second.ruleVersion) {
    return `两批判分规则版本不同（${first.ruleVersion} → ${second.ruleVersion}），不能直接比较`
  }
  // The labels arrive sorted, so equal sets of stages give equal text, while 初中 against 初中,小学 does
  // not.
  const [stages, laterStages] = [first, second].map(({ segments }) =>
    segments.map(({ label }) => label).join(),
  )
  return stages === laterStages
    ? null
    : `两批学段构成不同（${stages} vs ${laterStages}），评分表不同不跨段比较`
}

function sampleObstacle(rows: readonly ComparisonRow[], pairs: readonly ComparisonPair[]): string | null {
  // Students with duplicate records count as common though they form no pair. Ten common students,
  // one of them duplicated, pass this check and fail the next with 9.
  const common = rows.filter(({ from, to }) => from?.length && to?.length).length
  if (common < FEWEST_STUDENTS) return `两批没有足够的共同学生（${common} 人），趋势不可信不画曲线`
  if (pairs.length >= FEWEST_STUDENTS) return null
  return `有共同学生但同依据可比的有效总评不足（${pairs.length} 人），原值仍可对照，不产出趋势`
}

/**
 * Reached only with at least `FEWEST_STUDENTS` pairs. The reason also tells how many rows were
 * left out: 12 rows with 10 pairs give 2, and the row for records without an id is among those
 * counted.
 */
function trendOf(
  pairs: ComparisonPair[],
  rows: readonly ComparisonRow[],
  first: FitnessBatchAnalysis,
  second: FitnessBatchAnalysis,
): FitnessComparison {
  const { up, down, flat } = movementOf(deltasOf(pairs))
  return {
    comparable: true,
    reason: `可比：${pairs.length} 名学生身份、年级、性别、口径、规则、项目单位与测次先后均可核对；另有 ${rows.length - pairs.length} 组仅保留原值对照`,
    pairs,
    summary: {
      ...changeOf(pairs),
      improved: up,
      declined: down,
      same: flat,
      batch1Label: first.schoolYear + first.round,
      batch2Label: second.schoolYear + second.round,
    },
    bySegment: [...groupBy(pairs, ({ segment }) => segment)].map(([label, members]) => ({
      label,
      ...changeOf(members),
    })),
  }
}

const deltasOf = (pairs: readonly ComparisonPair[]) => pairs.map(({ delta }) => delta)

/**
 * Serves the whole sample and each stage, so both averages are rounded alike. The callers pass
 * non-empty lists; the fallback keeps `avgDelta` a number for the type.
 */
const changeOf = (pairs: readonly ComparisonPair[]) => ({
  n: pairs.length,
  avgDelta: meanOf(deltasOf(pairs), toHundredth) ?? 0,
})

/**
 * `pairs` and `summary` are null, not empty or zero, so a refusal can't be read as a trend without
 * change.
 */
const refused = (reason: string): FitnessComparison => ({
  comparable: false,
  reason,
  pairs: null,
  summary: null,
})
