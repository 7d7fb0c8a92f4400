/*
 * Describes the origin of one result as texts ready to show: batch, scheme, date and who scored
 * it. The batch id of the record selects the batch data, and the score's provenance is read for
 * the scheme that applies to the record. Whatever is not known gets a text that says so, not a
 * guess.
 */
import { entryOf, type Fields, fieldsOf, listOf, textOf } from '../../../kit/plain-data.ts'
import type { AnalysisRecord, BatchMeta, Records } from '../../fitness/analysis/record.ts'
import { type AskedScheme, analysisSchemeOf } from '../../fitness/analysis/totals.ts'
import type { Scheme } from '../../fitness/items.ts'

export interface FitnessResultSource {
  batch: string
  label: string
  scheme: Scheme | ''
  date: string
  dateSource: string
  note: string
}

const SOURCE_LABELS = { file: '文件自带得分', derived: '本机规则计算', sync: '现场同步记录' }

const BASELINE_TEXTS = { 'exact-file': '已留存文件原值', 'legacy-unknown': '已留存历史值，原始来源待核对' }

/** Which batch and day a shown result is from, and who scored it. */
export function source(
  record: AnalysisRecord | null | undefined,
  options: { metas?: Records<BatchMeta>; meta?: BatchMeta | null; scheme?: AskedScheme } = {},
): FitnessResultSource {
  const batch = batchIdOf(record) ?? ''
  // The batch data must carry the record's own batch id. Data of another batch is not used, even
  // when it is the only one handed in.
  const meta = [...listOf(options.metas), options.meta].find((known) => known?.batch_id === batch)
  const scheme = record ? analysisSchemeOf(record, options.scheme) : ''
  // A kind that is not in the table gives no label, and the note then says that the origin is
  // still to be checked.
  const scoredBy = entryOf(SOURCE_LABELS, textOf(totalSourceOf(record, scheme)['kind']))
  const baseline = entryOf(BASELINE_TEXTS, textOf(fieldsOf(record?._scoreMeta)['baselineStatus']))
  return {
    batch,
    label: batchLabelOf(meta, record?._analysis_source?.round) || '来源批次待核对',
    scheme,
    ...dateOf(record, meta),
    note: `${scoredBy ?? '得分来源待核对'}；${baseline ?? '未留存可核对的文件原值'}。来源标签不等于规则已获官方核准；本页只读已有结果，不重新判分。`,
  }
}

/**
 * The record's own date goes before that of the batch, and dateSource tells which of them was
 * taken.
 */
function dateOf(record: AnalysisRecord | null | undefined, meta: BatchMeta | null | undefined) {
  if (record?.test_date) return { date: record.test_date, dateSource: '本人成绩日期' }
  if (meta?.test_date) return { date: meta.test_date, dateSource: '原批保存日期' }
  return { date: '原记录未提供测试日期', dateSource: '日期待核对' }
}

export function batchIdOf(record: AnalysisRecord | null | undefined): string | undefined {
  // The id noted for the analysis wins; an empty one falls through to the id on the record.
  return record?._analysis_source?.batch_id || record?.batch_id
}

/** School year, term and round, as far as they are known. */
export function batchLabelOf(meta: BatchMeta | null | undefined, otherRound?: string): string {
  // The term serves as an index: 1 and 2 have a word, while 0, a missing or a larger term leaves
  // an empty part that the filter drops. 2026 with term 1 reads 2026 · 上学期.
  const term = ['', '上学期', '下学期'][Number(meta?.term)]
  return [meta?.school_year, term, meta?.round || otherRound].filter(Boolean).join(' · ')
}

/** What a record's provenance says of its total score under a scheme. */
export function totalSourceOf(record: AnalysisRecord | null | undefined, scheme: string): Fields {
  // Each level is opened separately because any of them may be missing; the result is then empty
  // fields, and callers can read kind without a check.
  const totals = fieldsOf(fieldsOf(fieldsOf(record?._scoreMeta)['sources'])['totals'])
  return fieldsOf(fieldsOf(totals[scheme])['score'])
}
