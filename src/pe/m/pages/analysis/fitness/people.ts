/*
 * Shows single fitness records: as rows of a table, and as people whose story opens on request.
 * Scored, exempt and anomalous records are first brought into one list and one form, and that
 * order ties each person to a row of the batch. Exempt and anomalous records keep their raw values
 * but get no score or grade. Where a result is missing, the cell says why it is open and doesn't
 * show 0.
 */
import { listOf, textOf } from '../../../../../kit/plain-data.ts'
import type { FeedFitnessBatch, FeedFitnessRecord } from '../../../../analysis/feed/feed.ts'
import { ENGINES } from '../../../../analysis/rules/engines.ts'
import type {
  FilledFitnessAnalysis,
  FitnessBatchAnalysis,
} from '../../../../analysis/rules/fitness/analysis.ts'
import { candidateOf } from '../../../../analysis/rules/fitness/candidate.ts'
import { PE_M_ANALYSIS } from '../../../../analysis/rules/pe-m-analysis.ts'
import { PE_FITNESS_EVIDENCE } from '../../../../analysis/statistics/fitness-evidence.ts'
import type { AnalysisRecord } from '../../../../fitness/analysis/record.ts'
import type { ItemKey } from '../../../../fitness/items.ts'
import {
  type Block,
  type Cell,
  joined,
  nameOf,
  type Person,
  pending,
  type Story,
  shown,
  table,
  text,
} from '../findings.ts'
import { rowMarks } from '../namesakes.ts'

type Analysis = FilledFitnessAnalysis

const { FA, FitCore } = ENGINES

const GRADES = new Map([
  ['优', '优秀'],
  ['良', '良好'],
  ['及', '及格'],
  ['不及', '不及格'],
])

/** The scored records, then the exempt and the anomalous ones, unscored but in the same form. */
export function recordsOf({ _scored, _exemptRows, _abnormalRows }: FitnessBatchAnalysis): AnalysisRecord[] {
  // The groups of the findings count positions in this order, so a change here must be made there
  // too.
  return [..._scored, ...[..._exemptRows, ..._abnormalRows].map((record) => candidateOf(record))]
}

/** Why these records have no total. */
export function pendingReason(records: readonly AnalysisRecord[]): string {
  // The set gives each reason once, however many records share it. `grade` is here the school
  // grade that selects a scheme, not the mark that `totalOf` returns.
  const reasons = new Set(records.map(({ grade }) => FA.pendingReasonOf(FA.schemeOf(grade))))
  return `${[...reasons].join('；')}。切换口径和补判分在电脑端进行。`
}

export function rawText(key: ItemKey, raw: number | null | undefined): string {
  // Only null and undefined are a gap; a raw value of 0 is shown. The trim below removes the space
  // left by an item without a unit.
  if (raw == null) return '—'
  return key.endsWith('_ms')
    ? shown(FA.fmtRaw(key, raw))
    : `${textOf(raw)} ${PE_M_ANALYSIS.ITEM_UNITS[key]}`.trim()
}

/**
 * If a record carries both flags, 免测 is the one shown.
 */
const flagOf = ({ flags }: AnalysisRecord) => ['免测', '异常'].find((flag) => listOf(flags).includes(flag))

function gradeCell(grade: unknown): Cell {
  const word = GRADES.get(textOf(grade)) ?? textOf(grade)
  // An unknown grade word is shown as it is, and an empty one counts as still to be judged.
  return grade === '不及' ? { text: word, mark: 'bad' } : word || pending('待判')
}

export function recordsTable(records: readonly AnalysisRecord[]): Block {
  const rowOf = (record: AnalysisRecord): Cell[] => {
    const flag = flagOf(record)
    // A flagged record isn't judged at all; the empty object leaves its score as a dash.
    const { score, grade } = flag ? {} : FA.totalOf(record)
    return [
      nameOf(record),
      shown(score),
      flag ? { text: flag, mark: 'exempt' } : gradeCell(grade),
      shown(record.class_text),
    ]
  }
  return table(['姓名', '总分', '等级', '班级'], records.map(rowOf))
}

const titleOf = (record: FeedFitnessRecord) => joined(nameOf(record), record.class_text)

/** Namesakes are told apart by their rows in the whole batch, which has `all` records. */
export function fitnessPeople(
  analysis: Analysis,
  batch: FeedFitnessBatch,
  bound: boolean,
  all: readonly FeedFitnessRecord[],
): Person[] {
  const marks = rowMarks(all, titleOf)
  // Filtering relies on these being the same objects as in `batch.records`. The first part then
  // lines up with `_scored` only if the analysis has kept the order of the batch.
  const unscored = new Set([...analysis._exemptRows, ...analysis._abnormalRows])
  // In the order of `recordsOf`, which gives copies.
  const rows = [...batch.records.filter((row) => !unscored.has(row)), ...unscored]
  return recordsOf(analysis).map((record, at) => {
    // The mark is looked up with the original row, since `record` may be a copy.
    const mark = rows[at] && marks.get(rows[at])
    return {
      name: nameOf(record),
      note: joined(record.class_text, ['', '男', '女'][Number(record.gender)], flagOf(record), mark),
      identified: Boolean(record.student_uid),
      story: () => storyOf(joined(nameOf(record), record.class_text, mark), record, analysis, batch, bound),
    }
  })
}

function storyOf(
  title: string,
  record: AnalysisRecord,
  analysis: Analysis,
  batch: FeedFitnessBatch,
  bound: boolean,
): Story {
  const flag = flagOf(record)
  // An analysis of this row alone: an id may be missing, or stand in two rows.
  const alone = {
    ...analysis,
    _FA: FA,
    _scored: [{ ...record, student_uid: 'row' }],
    _exemptRows: [],
    _abnormalRows: [],
  }
  // The made-up id `row` matches exactly one record, whatever the real ids are. For a flagged
  // record, or without a result, score and grade both stay undefined.
  const { score, grade } = (!flag && PE_M_ANALYSIS.fitnessPerson(alone, 'row')?.total) || {}
  // A bound batch brings its own list of expected items, by gender and then by grade; otherwise
  // the built-in list applies. A missing entry means that nothing is expected.
  const expected = bound
    ? batch.boundExpected?.[textOf(record.gender)]?.[textOf(record.grade)]
    : FitCore.expectedViewOf(record.grade, record.gender).items
  // An item is listed if it has a value, or if it is expected and the record isn't flagged. An
  // expected run without a result thus appears as 缺测, while an exempt student sees only what was
  // entered.
  const keys = FA.ITEM_KEYS.filter((key) => record.items?.[key] != null || (!flag && expected?.includes(key)))
  const source = PE_FITNESS_EVIDENCE.source({ ...record, batch_id: batch.batch_id }, { meta: batch })
  return {
    title,
    keyNumbers: [
      { label: '总分', value: shown(score), basis: score == null ? '不计 0 分' : '含加分' },
      { label: '等级', value: flag ?? GRADES.get(textOf(grade)) ?? '待判', basis: '总评' },
    ],
    sections: [
      {
        title: '各项成绩',
        note: flag
          ? `${flag}记录不判分，下面的原始值仅供核对。`
          : grade
            ? undefined
            : pendingReason([record]),
        blocks: [
          table(
            ['项目', '成绩', '得分', '等级'],
            keys.map((key) => itemRow(record, key, flag)),
          ),
          text(joined(source.label, source.date)),
        ],
      },
    ],
  }
}

function itemRow(record: AnalysisRecord, key: ItemKey, flag: string | undefined): Cell[] {
  // An expected item without an entry becomes an empty one, which ends at 缺测 below.
  const item = record.items?.[key] ?? {}
  // BMI is judged unrounded, and shown rounded.
  const raw = key === 'bmi' ? (item.value ?? item.raw) : (item.raw ?? item.value)
  const start = [FA.ITEM_NAMES[key], rawText(key, raw)]
  // The order of these checks decides the wording. The flag goes first because nothing of such a
  // record is judged, and the check for doubtful values precedes the one for gaps, so a doubtful
  // item without a raw value reads 待核对 and not 缺测.
  if (flag) return [...start, '—', { text: flag, mark: 'exempt' }]
  if (item.anomaly === 'phys' || record._itemReview?.[key]) return [...start, '—', pending('待核对')]
  if (raw == null && item.score == null) return [...start, '—', pending('缺测')]
  // These three items get a dash, since an empty grade would otherwise show as 待判 and suggest that
  // judging is still to come.
  const hasNoGrade = key === 'height_cm' || key === 'weight_kg' || key === 'rope_skip_bonus'
  return [...start, shown(item.score), hasNoGrade ? '—' : gradeCell(item.grade)]
}
