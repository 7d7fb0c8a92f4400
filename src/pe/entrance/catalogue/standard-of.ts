import type { EntranceStandard } from '../standard.ts'
import { copyOfProjects, type Records, type StandardRecord } from './records.ts'

export interface Asked {
  code: string
  name: string
  /** As the caller gave it. */
  cohort: number | string
}

/** The year whose table stands in for that of a later one until there is an official file. */
const REFERENCE_COHORT = 2026

const WHY_NO_TABLE = {
  pending_release: '等待对应届别官方文件发布',
  not_obtained: '未取得当届官方评分标准；目录仅代表可选地区，不等于已有评分库',
  pending_verification: '官方材料正在双源核验',
}

/**
 * Always a standard: the region's own for the cohort, its 2026 table as a reference for a later one, or one
 * without projects whose status says why. Never another region's.
 */
export function standardOf(asked: Asked, records: Records): EntranceStandard {
  const cohort = Number(asked.cohort)
  const isLater = cohort >= REFERENCE_COHORT + 1
  const known = records.find(asked.code, cohort)
  const reference = !known && isLater ? records.find(asked.code, REFERENCE_COHORT) : undefined
  const earlier = hasMaterial(asked.code, records) ? 'pending_verification' : 'not_obtained'
  const status = isLater ? 'pending_release' : earlier
  const identity = {
    standard_id: `pe-exam-${asked.code}-${asked.cohort}`,
    region_code: asked.code,
    region_name: asked.name,
    cohort_year: cohort,
  }
  return {
    ...identity,
    verification_status: status,
    calculation_mode: 'official_score',
    max_score: known || reference || status === 'pending_verification' ? 100 : null,
    title: `${asked.name}${asked.cohort}届体育中考`,
    scheme: WHY_NO_TABLE[status],
    sources: [],
    projects: [],
    ...(reference ? asReference(reference, asked) : known),
    ...identity,
  }
}

/** Whether there is a record of the region for any cohort. */
export function hasMaterial(regionCode: string, records: Records): boolean {
  return records.keys.some((key) => key.startsWith(`${regionCode}:`))
}

function asReference(record: StandardRecord, { name, cohort }: Asked): StandardRecord {
  return {
    ...record,
    verification_status: 'pending_release',
    reference_from: REFERENCE_COHORT,
    title: `${name}${cohort}届体育中考（沿用2026参考模板）`,
    scheme: `${cohort}届正式文件尚未发布；项目和评分暂沿用2026参考，可由老师本机修改确认`,
    projects: copyOfProjects(record.projects),
    sources: [...(record.sources ?? [])],
  }
}
