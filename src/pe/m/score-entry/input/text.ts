import type { Fields } from '../../../../kit/plain-data.ts'

/** What is read of a graded item: its tables by 男 and 女, or one under the empty key for both. */
export interface GradedItem {
  criterion?: unknown
  table?: unknown
}

/** A duration in the words of the keypad's preview; empty when it is none. */
export function durationSeconds(value: unknown): string {
  const seconds = Math.round(Number(value) * 100) / 100
  if (!Number.isFinite(seconds) || seconds < 0) return ''
  if (seconds < 60) return `${seconds} 秒`
  const minutes = Math.floor(seconds / 60)
  return `${minutes} 分 ${Math.round((seconds - minutes * 60) * 100) / 100} 秒`
}

/** The grade words that an item offers for this sex, in the table's order. */
export function gradeOptions(item: GradedItem | null | undefined, sex: string): string[] {
  if (item?.criterion !== 'graded' || typeof item.table !== 'object' || item.table === null) return []
  const tables = item.table as Fields
  const rows = tables[sex] ?? tables['']
  if (!Array.isArray(rows)) return []
  return rows
    .map((row: unknown) => (Array.isArray(row) ? String(row[0] ?? '').trim() : ''))
    .filter((word) => word !== '')
}
