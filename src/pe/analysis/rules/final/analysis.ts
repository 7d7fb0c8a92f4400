/*
 * Analyses a term-end batch and words the result for a page. A blank analysis is built first and
 * returned for an empty batch; otherwise a check of the settings decides between scoring and a
 * plain listing of the students. Scoring judges raw results again where an item has a table, runs
 * the engine on the outcome, and derives the rows and texts from that same outcome. Both paths
 * spread the blank analysis, so whatever they do not set keeps its cautious default.
 */
import { groupBy } from '../../../../kit/group-by.ts'
import { type Fields, fieldsOf, isBlank, listOf, textOf } from '../../../../kit/plain-data.ts'
import type { FinalAnalysis } from '../../../final/scoring/analysis.ts'
import { type FinalScheme, usesWeights } from '../../../final/scoring/scheme.ts'
import { sumOf } from '../../../final/scoring/values.ts'
import { countOf } from '../../../fitness/analysis/figures.ts'
import type { FeedFinalBatch, FeedFinalItem, FeedFinalStudent } from '../../feed/feed.ts'
import type { Engines } from '../engines.ts'
import { type FinalItemRow, scoredRow, unscoredRow } from './item-rows.ts'

/** What the engine says of a student; while the settings allow no scoring, a stand-in without a total. */
export interface FinalResult {
  id: string
  name: string
  scores: Fields
  total: number | null
  level: string
}

export interface FinalBatchAnalysis {
  batchId: string
  batchName: string
  n: number
  empty: boolean
  items: FinalItemRow[]
  levelsText: string
  levelsMeta: { den: number; text: string }
  note: string
  /** Students without a valid total. */
  pending: number
  /**
   * Null until the engine has given an average.
   */
  avgTotal: number | null
  configPending: boolean
  rawStudents: readonly FeedFinalStudent[]
  scheme: FinalScheme | null
  maxTotal: number | null
  gradeConfigured: boolean
  formula?: string
  /** In the order of `_students`. */
  _ana: (Partial<Omit<FinalAnalysis, 'students'>> & { students: FinalResult[] }) | null
  /** The students after their raw results were judged again. */
  _students: readonly FeedFinalStudent[]
  _items: readonly FeedFinalItem[]
}

type Engine = Engines['FINAL']

/**
 * Keyed by the scheme's mode; used for both `formula` and the opening sentence of the note.
 */
const FORMULAS = {
  legacy: '按项目权重折算',
  sum: '各项得分直接相加',
  percent: '按权重比例折算到总评满分',
  average: '各项先折算到总评满分再取平均',
}

/** A term-end batch under its own scheme. No score is made up where there is no conversion table. */
export function analyzeFinalBatch(
  batch: FeedFinalBatch | null | undefined,
  { FINAL }: { FINAL: Engine },
): FinalBatchAnalysis {
  const students = listOf(batch?.students)
  // Every student starts as pending and the total as unknown, which is also the right answer while
  // the settings allow no scoring.
  const blank: FinalBatchAnalysis = {
    batchId: textOf(batch?.id),
    batchName: textOf(batch?.name),
    n: students.length,
    empty: students.length === 0,
    items: [],
    levelsText: '',
    levelsMeta: { den: 0, text: `0/${students.length}` },
    note: '',
    pending: students.length,
    avgTotal: null,
    configPending: false,
    rawStudents: students,
    scheme: null,
    maxTotal: null,
    gradeConfigured: false,
    _ana: null,
    _students: students,
    _items: listOf(batch?.items),
  }
  // An empty batch is reported as empty, not as waiting for configuration.
  if (!batch || blank.empty) return blank
  return isConfigured(batch, FINAL) ? scored(blank, batch, FINAL) : unscored(blank)
}

function isConfigured({ items, scheme }: FeedFinalBatch, engine: Engine): boolean {
  try {
    // Called only to see whether they throw; the results are dropped. Partial weights are allowed,
    // so single items can be shown while the totals still wait.
    engine.normalizeScheme(engine.validateItems(items, { allowPartialWeights: true }), scheme)
    // An item marked as conflicting blocks scoring even when its settings are valid by themselves.
    return !items.some((item) => item.configurationConflict === true)
  } catch {
    return false
  }
}

function unscored(blank: FinalBatchAnalysis): FinalBatchAnalysis {
  const students = blank._students.map(({ student_uid, name, scores }) => ({
    id: textOf(student_uid),
    name: textOf(name),
    scores: { ...scores },
    total: null,
    level: '待确认配置',
  }))
  return {
    ...blank,
    configPending: true,
    items: blank._items.map((item) => unscoredRow(item, blank._students)),
    levelsText: `有效总评 0/${blank.n}`,
    note: '项目满分、计分方案或评分配置不完整，需在电脑端确认后再计算总评；当前只展示原始学生和项目记录。',
    _ana: { students },
  }
}

function scored(blank: FinalBatchAnalysis, batch: FeedFinalBatch, engine: Engine): FinalBatchAnalysis {
  // Without a table on any item there is nothing to convert, and the students are used as they
  // came.
  const judged = batch.items.some(({ table }) => table) ? engine.rejudge(batch.items, batch.students) : null
  // From here on every figure must use these students. Mixing in `batch.students` would combine
  // totals from new scores with item rows from old ones; `rawStudents` still holds the originals.
  const students = judged ? (judged.next as unknown as FeedFinalStudent[]) : batch.students
  const result = engine.analyze(batch.items, students, batch.bands, batch.scheme)
  const { summary, scheme } = result
  const items = batch.items.map((item) => scoredRow(item, students, result))
  // `den` counts valid totals only, so four valid totals among five students give 4 and the text
  // 4/5.
  return {
    ...blank,
    items,
    levelsText: levelsTextOf(result),
    levelsMeta: { den: summary.valid, text: `${summary.valid}/${blank.n}` },
    note: leadOf(students, result) + remarksOn(items, judged?.unresolved.length ?? 0, result),
    pending: summary.pending,
    avgTotal: summary.average,
    configPending: summary.configurationPending,
    scheme,
    maxTotal: scheme.maxTotal,
    gradeConfigured: result.bands !== null,
    formula: FORMULAS[scheme.mode],
    _ana: result,
    _students: students,
  }
}

function levelsTextOf({ students, bands }: FinalAnalysis): string {
  if (!bands) return '等级线待教师确认'
  // A total of 0 is valid here; only null is left out.
  const valid = students.filter(({ total }) => total !== null)
  if (valid.length === 0) return `有效总评 0/${students.length}`
  // The shares are of valid totals, not of the class: two students at 优 among four valid totals
  // read 优 2/4, however many are pending.
  return [...groupBy(valid, ({ level }) => level || '未定级')]
    .map(([level, members]) => `${level} ${members.length}/${valid.length}`)
    .join('；')
}

function leadOf(students: readonly FeedFinalStudent[], { scheme, summary }: FinalAnalysis): string {
  // An absent or empty set of values counts as empty too, because `every` holds for an empty list.
  const isEmpty = (values: unknown) => Object.values(fieldsOf(values)).every(isBlank)
  // Counts students with some raw value but no score at all; one score is enough to be left out. A
  // single such student replaces the usual opening sentence.
  const rawOnly = countOf(students, ({ raws, scores }) => isEmpty(scores) && !isEmpty(raws))
  return rawOnly > 0
    ? `有 ${rawOnly} 名学生只有原始成绩（无标准分）：原始值不折算、不算 0 分；标准分需电脑端按对照表重判后同步。`
    : `总评按“${FORMULAS[scheme.mode]}”计算，满分 ${scheme.maxTotal} 分；缺项记待补录（${summary.pending} 人）不算 0 分；「原始」列是录入值、「得分」列是标准化结果。`
}

function remarksOn(
  items: readonly FinalItemRow[],
  unconverted: number,
  { scheme, summary }: FinalAnalysis,
): string {
  // These count scores, not students: one student with two invalid items adds 2.
  const invalid = sumOf(items.map((item) => item.invalid))
  const pending = sumOf(items.map((item) => item.pending))
  const open = usesWeights(scheme.mode) ? '权重未配齐' : '评分配置待确认'
  // Each remark starts with a space because it is appended straight to the sentence before. A
  // condition that does not hold leaves false, which the filter removes.
  const remarks = [
    summary.configurationPending && ` ${open}，已有单项分照常展示，完整总评待配置。`,
    unconverted > 0 && ` 另有 ${unconverted} 条原始值无法按对照表换算（保持原值待核对）。`,
    invalid > 0 && ` 有 ${invalid} 处历史分数超出 0～满分，未计入均分与得分率（也不算 0 分）。`,
    pending > 0 && ` 有 ${pending} 处原始值待判或得分待核对，不计入单项均分。`,
  ]
  return remarks.filter(Boolean).join('')
}
