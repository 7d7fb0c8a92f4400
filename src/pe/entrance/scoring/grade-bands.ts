import { sumOf } from '../../../kit/numbers.ts'
import { listOf, textOf } from '../../../kit/plain-data.ts'
import type { AnalyzedRecord, GradeBand } from '../record.ts'
import type { EntranceStandard } from '../standard.ts'
import { numText, plainNumber } from './numbers.ts'

type Graded = Pick<EntranceStandard, 'grade_bands'> | null | undefined
type Students = readonly Pick<AnalyzedRecord, 'grade_label'>[] | null | undefined

export interface GradeSummary {
  bands: { label: string; min: number; count: number }[]
  total: number
}

/** The official grade of a total; null under a standard that has none, for a grade is never invented. */
export function gradeBandOf(standard: Graded, total: number | null | undefined): GradeBand | null {
  if (total == null) return null
  for (const line of listOf(standard?.grade_bands)) {
    const min = numText(line?.min)
    if (min !== null && total >= min) return { label: textOf(line.label), min, max: numText(line.max) }
  }
  return null
}

export function gradeLabelOf(standard: Graded, total: number | null | undefined): string | null {
  return gradeBandOf(standard, total)?.label ?? null
}

/** How many students have each official grade; null when nobody has one. */
export function gradeSummary(standard: Graded, students: Students): GradeSummary | null {
  const labels = listOf(students).flatMap((student) => student?.grade_label || [])
  const bands = listOf(standard?.grade_bands)
    .filter(Boolean)
    .map((line) => {
      const label = textOf(line.label)
      return { label, min: plainNumber(line.min), count: labels.filter((held) => held === label).length }
    })
  const total = sumOf(bands.map((band) => band.count))
  return total > 0 ? { bands, total } : null
}

/** The summary as one line; empty when there is none. */
export function gradeSummaryText(standard: Graded, students: Students): string {
  const summary = gradeSummary(standard, students)
  if (!summary) return ''
  const counts = summary.bands.map(({ label, count }) => `${label} ${count} 人`).join(' · ')
  return `🏅 官方等级：${counts}（共 ${summary.total} 人，按本地区官方等级线统计）`
}
