/*
 * Scores entrance practice rows under one given standard and adds class, item, gap and goal
 * figures to the result. A result without figures is prepared first; it is returned as it is when
 * the standard or a row is refused, and again with a message when scoring throws. Otherwise the
 * engine scores the whole batch, and its students feed the item statistics, the gaps and the goal.
 * Raw rows are handed back in every case, so a page can still show them.
 */
import { entryOf, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { ItemStats } from '../../../entrance/analysis/item-stats.ts'
import type {
  EntranceBatchAnalysis,
  MaybeStandard,
  StandardResolver,
} from '../../../entrance/batch/batch-analysis.ts'
import type { AnalyzedRecord } from '../../../entrance/record.ts'
import { percentOf } from '../../../entrance/scoring/numbers.ts'
import type { EntranceProject, EntranceStandard } from '../../../entrance/standard.ts'
import { countOf, isNumber, meanOf } from '../../../fitness/analysis/figures.ts'
import { toHundredth, toTenth } from '../../../fitness/rounding.ts'
import { standardNamedBy } from '../../feed/summaries.ts'
import type { Engines } from '../engines.ts'
import { type EntranceAnalysisRow, nameSameStandard } from './rows.ts'

/** How far the average is from the next score, in the project's own unit. */
export interface EntranceGap extends Pick<EntranceProject, 'project_id' | 'name' | 'unit'> {
  /**
   * How many students' rows had a usable raw value for this project; the average rests on these
   * alone.
   */
  n: number
  avgRaw: number
  gapText: string
  need: number
  nextScore: number | null
}

export interface EntranceGoal {
  targetScore: number
  maxScore: number
  /** Tests with a total: a student who was tested twice counts twice. */
  validN: number
  missing: number
  /**
   * Null when no test has a total, so that it is not read as a rate of zero.
   */
  reachRate: number | null
  text: string
}

export interface EntranceAnalysis {
  /** Why nothing was scored; all figures are null then. */
  error: string | null
  regionName: string
  cohort: number | null
  standardId: string
  title: string
  maxScore: number | null
  summary: EntranceBatchAnalysis['summary'] | null
  classes: EntranceBatchAnalysis['classes'] | null
  individuals: EntranceBatchAnalysis['individuals'] | null
  items: ItemStats[] | null
  gaps: EntranceGap[] | null
  goal: EntranceGoal | null
  rawRows: EntranceAnalysisRow[]
  /** Its students stand in the order of `rawRows`. */
  _ana: EntranceBatchAnalysis | null
  configPending: boolean
}

type Engine = Engines['ENTRANCE']

const NO_STANDARD =
  '当前城市/届别没有可用的中考标准表——无法判断分数，本页不借用其他城市的表（请到电脑端选择正确地区或导入标准）'

/** Practice results under the one standard that the caller chose. No other table is ever borrowed. */
export function analyzeEntrance(
  standard: MaybeStandard,
  rows: readonly EntranceAnalysisRow[] | null | undefined,
  { ENTRANCE }: { ENTRANCE: Engine },
): EntranceAnalysis {
  // A copy of the list, though the rows themselves are shared with the caller.
  const rawRows = [...listOf(rows)]
  const unscored: EntranceAnalysis = {
    error: standard ? refusalOf(standard, rawRows) : NO_STANDARD,
    regionName: textOf(standard?.region_name),
    cohort: standard?.cohort_year ?? null,
    standardId: textOf(standard?.standard_id),
    title: textOf(standard?.title),
    maxScore: standard?.max_score ?? null,
    summary: null,
    classes: null,
    individuals: null,
    items: null,
    gaps: null,
    goal: null,
    rawRows,
    _ana: null,
    configPending: false,
  }
  if (!standard || unscored.error) return unscored
  try {
    // The made-up ids go only to the engine; `rawRows` keeps the rows as they came, in the same
    // order.
    const batch = ENTRANCE.analyzeBatch(standard, keptApart(rawRows), resolverFor(standard, ENTRANCE))
    const { summary, classes, individuals, students } = batch
    // A project without a gap is left out of `gaps`, and a standard without a maximum score gets
    // no goal.
    return {
      ...unscored,
      summary,
      classes,
      individuals,
      items: ENTRANCE.analyzeItems(standard, students),
      gaps: listOf(standard.projects).flatMap((project) => gapOf(project, students, ENTRANCE) ?? []),
      goal: standard.max_score ? goalOf(standard.max_score, students) : null,
      _ana: batch,
      configPending: 'configurationPending' in summary && summary.configurationPending === true,
    }
  } catch (error) {
    // One exception drops the figures of the whole batch, so no half-scored result gets out.
    return { ...unscored, error: `按标准换算失败：${error instanceof Error ? error.message : error}` }
  }
}

/**
 * One unfit row refuses the entire batch. An empty list is not refused and goes on to the engine.
 */
function refusalOf(standard: EntranceStandard, rows: readonly EntranceAnalysisRow[]): string | null {
  const status = standard.verification_status
  if (status !== 'verified' && status !== 'teacher_verified') {
    return `该标准表尚未通过核验（${status}）——未核验的表不用于判分，请到电脑端核验或换用官方表`
  }
  // A row must name its region, cohort and standard in full, since a blank could not show that it
  // belongs to this standard. A null row fails here too, which lets `keptApart` read fields
  // without a check.
  const fits = (row: EntranceAnalysisRow) =>
    row &&
    !row.record_conflict &&
    !row.metadata_conflict &&
    standardNamedBy(row).every(Boolean) &&
    nameSameStandard(row, standard)
  if (rows.every(fits)) return null
  return '记录存在冲突，或地区、届别、标准表元数据缺失/与所选标准不一致——已保留原始成绩，但拒绝判分，请核对后重试'
}

/** The engine would take namesakes without an id for one student. */
function keptApart(rows: readonly EntranceAnalysisRow[]): EntranceAnalysisRow[] {
  const taken = new Set(rows.map(({ student_uid }) => student_uid))
  let count = 0
  const freeId = (): string => {
    const id = `__analysis_missing_uid__${++count}`
    // The counter has already moved on, so the next try differs. If a row really has the id ending
    // in 1, the first nameless row gets the one ending in 2.
    return taken.has(id) ? freeId() : id
  }
  return rows.map((row) => (row.student_uid ? row : { ...row, studentId: freeId() }))
}

/** Gives the standard only to rows that were recorded under this very version of it. */
function resolverFor(standard: EntranceStandard, engine: Engine): StandardResolver {
  const fingerprint = engine.standardFingerprint(standard)
  const snapshotKey = engine.standardSnapshotKey(standard)
  return (row) => {
    // A row whose records carried different fingerprints has an empty one after aggregation, so it
    // cannot match.
    const isItsOwn =
      fingerprint && row.standard_fingerprint === fingerprint && row.standard_snapshot_key === snapshotKey
    // A projected row whose total was calculated only for reference gets no standard.
    // `std_projected` may be absent, but an explicit false also rules the row out.
    const isReference = row.std_projected === true && row.total_source === 'reference_calculated'
    return isItsOwn && row.std_projected !== false && !isReference ? standard : null
  }
}

function gapOf(
  project: EntranceProject,
  students: readonly AnalyzedRecord[],
  engine: Engine,
): EntranceGap | null {
  const { project_id, name, unit } = project
  // Values that do not convert to a number are left out of both the average and `n`, not counted
  // as zero.
  const raws = students.map(({ raw }) => engine.rawNumber(project, entryOf(raw, project_id))).filter(isNumber)
  const avgRaw = meanOf(raws, toHundredth)
  const gap = engine.itemGap(project, avgRaw)
  if (avgRaw === null || !gap) return null
  const { text, need, nextScore } = gap
  return { project_id, name, unit: textOf(unit), n: raws.length, avgRaw, gapText: text, need, nextScore }
}

function goalOf(maxScore: number, students: readonly AnalyzedRecord[]): EntranceGoal {
  // With a maximum of 40 the target is 36. Totals of 38, 36 and 30 then give `validN` 3 and
  // `missing` 1, because a total equal to the target has reached it.
  const targetScore = toTenth(maxScore * 0.9)
  // Null totals vanish here, while a total of 0 stays and counts as missing the target.
  const totals = students.flatMap(({ total }) => total ?? [])
  const validN = totals.length
  const missing = countOf(totals, (total) => total < targetScore)
  const reached = validN - missing
  return {
    targetScore,
    maxScore,
    validN,
    missing,
    reachRate: validN > 0 ? percentOf(reached, validN) : null,
    text: `示例目标线 ${targetScore} 分（满分 ${maxScore} 的 90%）：已有 ${reached}/${validN} 次达到，${missing} 次未达到（按有效总分测次统计，同一学生多次计入）`,
  }
}
