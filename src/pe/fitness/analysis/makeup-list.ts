/*
 * Lists the students who need attention before a batch is complete, with the exempt in a list of
 * their own. Each record becomes a row with its gaps and a status, and rows with the complete
 * status are dropped. A special student keeps a status of their own, so they stay listed even when
 * nothing is missing. That is why the students with gaps are counted separately from the rows.
 */
import { listOf } from '../../../kit/plain-data.ts'
import { maskUid } from '../batch/special-list.ts'
import type { ItemKey } from '../items.ts'
import { personOf, sexOf } from '../record.ts'
import { expectedViewOf, GENDER_PENDING } from './expected.ts'
import { countOf } from './figures.ts'
import { gapNameOf } from './gap-lines.ts'
import { type AnalysisRecord, itemPresent, listedIn, type Records, type RegisterEntry } from './record.ts'

interface MakeupOptions {
  special?: Records<RegisterEntry>
  exempt?: Records<RegisterEntry>
  batchLabel?: string | null
  batchId?: string | null
}

const COMPLETE = '齐'

/** Who still lacks a result or a score, whose sex is unconfirmed, and who must not be asked to make up a test. */
export function makeupList(records: Records, options: MakeupOptions = {}) {
  const rows = listOf(records)
    .map((record) => rowOf(record, options))
    .filter(({ status }) => status !== COMPLETE)
  const exemptRows = listOf(options.exempt).map(({ name, class_text, grade, note }) => ({
    name: name ?? '',
    classText: class_text ?? '',
    grade: grade ?? '',
    note: note ?? '',
    status: '免测',
  }))
  return {
    rows,
    exemptRows,
    batchLabel: options.batchLabel ?? null,
    batchId: options.batchId ?? null,
    counts: {
      students: listOf(records).length,
      missingStudents: countOf(rows, ({ missing }) => missing.length),
      missingItems: rows.flatMap(({ missing }) => missing).length,
      exempt: exemptRows.length,
    },
    note: '缺项永不算 0 分：未测项目不计入四率与未达标；导出学籍号默认脱敏（与导出中心同口径）',
  }
}

function rowOf(record: AnalysisRecord, options: MakeupOptions) {
  const { items, genderPending } = expectedViewOf(record.grade, record.gender)
  const missing = gapsOf(record, items)
  const special = listedIn(options.special, record)
  const { name, cls } = personOf(record)
  const sex = sexOf(record.gender)
  // The batch is the first non-empty of the copy's source, the record's own id and the option. The
  // empty id that a copy can carry therefore falls through to the next.
  return {
    name,
    classText: cls,
    grade: record.grade,
    gender: sex ? { 1: '男', 2: '女' }[sex] : '—',
    pk: record.pk ?? null,
    maskedUid: maskUid(record.student_uid),
    batchId: record._analysis_source?.batch_id || record.batch_id || options.batchId || null,
    genderPending,
    missing,
    status: special ? '特异体质（遵医嘱，不强制补测）' : statusOf(genderPending, missing.length),
    note: special?.note ?? '',
  }
}

/**
 * Unconfirmed gender outranks missing results, since the expected items depend on it.
 */
function statusOf(genderPending: boolean, gaps: number): string {
  if (genderPending) return GENDER_PENDING
  return gaps > 0 ? '待补测' : COMPLETE
}

function gapsOf({ items = {} }: AnalysisRecord, expected: readonly ItemKey[]) {
  const untested = expected.filter((key) => !itemPresent(items[key]))
  // A raw result with neither score nor grade. Such an item counts as present, so it cannot be in
  // `untested` as well, and no item is counted twice in `missingItems`.
  const unscored = expected.filter(
    (key) => items[key]?.raw != null && items[key].score == null && !items[key].grade,
  )
  return [
    ...untested.map((key) => ({ key, name: gapNameOf(key), kind: '缺成绩' })),
    ...unscored.map((key) => ({
      key,
      name: gapNameOf(key),
      kind: '缺得分',
      hint: '有成绩没得分，可一键补判分',
    })),
  ]
}
