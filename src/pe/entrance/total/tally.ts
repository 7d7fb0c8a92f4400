import type { TraceStep } from '../record.ts'
import type { EntranceProject } from '../standard.ts'

/** A project that applies to the student, with the score that the student has in it. */
export interface ScoredProject {
  project: EntranceProject
  score: number | null
}

/** What one way of adding up makes of a student's scores. */
export interface Tally {
  /** Null while it is pending. */
  total: number | null
  /** What keeps it pending: projects, or groups under selection rules. */
  missing: string[]
  trace: TraceStep[]
  /** The full total for a standard that states none. */
  fullScore: number
}
