import type { Completeness } from '../feed/feed.ts'

export type Warn = (text: string) => void

export type Audit = ReturnType<typeof createAudit>

/** Keeps account of all that one section lacks. Of the breaks of the contract only the first is told. */
export function createAudit(warn: Warn, rowsName: string) {
  const marks: Required<Completeness> = { incomplete: false, incompleteReason: '', truncated: false }
  let breaks = 0

  const lacking = (reason: 'storage-invalid' | 'idb-missing') => (warning: string) => {
    marks.incomplete = true
    marks.incompleteReason = reason
    warn(warning)
  }

  return {
    marks,
    breaks: () => breaks,
    invalid(warning = `${rowsName}含不符合分析合同的字段，已安全丢弃且历史标为不完整`): void {
      if (breaks++ === 0) warn(warning)
      marks.incomplete = true
      marks.incompleteReason ||= 'data-invalid'
    },
    damaged: lacking('storage-invalid'),
    notMirrored: lacking('idb-missing'),
    /** The first rows, as many as there is room for. */
    within<Row>(room: number, rows: readonly Row[]): readonly Row[] {
      if (rows.length <= room) return rows
      marks.incomplete = true
      marks.truncated = true
      return rows.slice(0, room)
    },
    warnIfTruncated(limitWords: string): void {
      if (marks.truncated) warn(`${limitWords}上限已截断——比例统计可能失真`)
    },
  }
}
