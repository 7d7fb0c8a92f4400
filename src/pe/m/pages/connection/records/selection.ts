import { hasContext, matchesFilter, type RecordFilter, type RecordIndexRow } from './rows.ts'
import { kindWords, projectLabel, typeLabel } from './words.ts'

export interface Selection {
  filter: RecordFilter
  /** One record alone. */
  focused: string
  /** Only these: what an earlier search had found. */
  among: ReadonlySet<string> | null
  /** Words that all have to occur. */
  search: string
}

/** The records to list, those that need the teacher first when the filter asks for attention. */
export function selectRecords(rows: readonly RecordIndexRow[], selection: Selection): RecordIndexRow[] {
  const { filter, focused, among } = selection
  const words = selection.search.toLowerCase().split(/\s+/).filter(Boolean)
  const selected = rows.filter(
    (row) =>
      matchesFilter(row, filter) &&
      (!focused || row.qid === focused) &&
      (!among || among.has(row.qid)) &&
      (words.length === 0 || hasWords(row, words)),
  )
  // The sort is stable: within a group the newest stay first.
  return filter === 'attention' ? selected.sort((one, other) => urgency(one) - urgency(other)) : selected
}

function urgency({ state }: RecordIndexRow): number {
  if (state === 'needs') return 0
  return state === 'received' ? 2 : 1
}

/** Thousands of rows stay the same from one typed character to the next. */
const texts = new WeakMap<RecordIndexRow, string>()

function hasWords(row: RecordIndexRow, words: readonly string[]): boolean {
  const text = texts.get(row) ?? searchText(row).toLowerCase()
  texts.set(row, text)
  return words.every((word) => text.includes(word))
}

function searchText(row: RecordIndexRow): string {
  const always = [row.qid, typeLabel(row.type), kindWords(row.type)]
  if (row.target === 'other' || !hasContext(row)) return always.join(' ')
  return [
    ...always,
    row.className,
    row.projectLabel,
    row.label,
    row.originalQid,
    row.businessDate,
    row.batchId,
    ...(row.projects ?? []).map(projectLabel),
    row.state === 'needs' ? row.status : '',
  ].join(' ')
}
