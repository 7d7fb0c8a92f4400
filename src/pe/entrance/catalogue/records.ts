import type { EntranceProject, EntranceStandard } from '../standard.ts'
import { BUILT_IN_EXAMS, type BuiltInExam } from './built-in.ts'

/** What the catalogue holds of a standard. Whoever asks for one gets the rest filled in. */
export type StandardRecord = Partial<EntranceStandard> & Pick<EntranceStandard, 'projects'>

/** Standards that teachers shared and the operator approved, under keys such as "510100:2026". */
export type CrowdList = Readonly<Record<string, Partial<EntranceStandard>>>

export interface Records {
  /** Region code, ":" and cohort; the built-in ones first. */
  keys: readonly string[]
  find(regionCode: string, cohort: number): StandardRecord | undefined
}

/** The built-in records and, where none of them stands, those of the crowd list as it is now. */
export function createRecords(crowd: CrowdList = {}): Records {
  const builtIn = new Map(BUILT_IN_EXAMS.map((exam) => [`${exam.code}:${exam.cohort}`, exam]))
  const shared = new Map(
    Object.entries(crowd)
      .filter(([key, record]) => record && !builtIn.has(key))
      .map(([key, record]) => [key, crowdRecord(record)]),
  )
  return {
    keys: [...builtIn.keys(), ...shared.keys()],
    find(regionCode, cohort) {
      const key = `${regionCode}:${cohort}`
      const exam = builtIn.get(key)
      const record = exam ? builtInRecord(exam) : shared.get(key)
      return record && withHonestStatus(record)
    },
  }
}

/** Rows that can be changed, down to their rungs, without touching the originals. */
export function copyOfProjects(projects: readonly EntranceProject[]): EntranceProject[] {
  return projects.map((project) => ({
    ...project,
    thresholds: (project.thresholds ?? []).map(([raw, score]) => [raw, score]),
  }))
}

function builtInRecord({ code: _code, cohort: _cohort, rows, ...exam }: BuiltInExam): StandardRecord {
  return {
    ...exam,
    structure_verification_status: 'verified',
    calculation_mode: 'raw_and_official_score',
    projects: rows as readonly EntranceProject[],
  }
}

function crowdRecord(record: Partial<EntranceStandard>): StandardRecord {
  const projects = copyOfProjects(record.projects ?? [])
  return {
    verification_status: 'teacher_verified',
    structure_verification_status: 'verified',
    calculation_mode: projects.length > 0 ? 'raw_and_official_score' : 'official_score',
    ...record,
    projects,
  }
}

/** No standard counts as verified while one of its ladders is a stand-in. */
function withHonestStatus(record: StandardRecord): StandardRecord {
  const isEstimated = record.projects.some((project) => project.estimated)
  return isEstimated ? { ...record, verification_status: 'pending_verification' } : record
}
