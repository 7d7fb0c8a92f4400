/*
 * Cuts a configuration down to a fixed list of whole fields and a roster with eight fields at most
 * per student.
 */
import type { Fields } from '../../../../kit/plain-data.ts'
import type { HubConfig, StudentRow } from '../records.ts'

const STUDENT_FIELDS = [
  'student_uid',
  'id',
  'name',
  'classId',
  'className',
  'student_number',
  'gender',
  'grade',
] as const

/**
 * This works as an allowlist: a field added to the configuration stays out of the copy until it is
 * named here.
 */
const WHOLE_FIELDS = [
  'classes',
  'peClasses',
  'removedPeClasses',
  'classProgress',
  'fitnessBatches',
  'fitnessTasks',
  'finalBatches',
  'entrance',
  'testTasks',
  'schedule',
  'scheduleOverrides',
  'pointsRules',
  'pointsGroups',
  'pointsBoard',
  'studentSummary',
  'teams',
  'duties',
  'todos',
  'today',
] as const

/** What of a configuration outlives the session: no photos, and of a student only what a roster needs. */
export function offlineCopy(config: HubConfig): HubConfig | undefined {
  const { owner, mirrorAt, students } = config
  // An empty array still gives a copy; anything but an array gives none.
  if (!Array.isArray(students)) return undefined
  return {
    ok: true,
    ...(owner && { owner }),
    ...(mirrorAt !== undefined && { mirrorAt }),
    students: students.map((row) => present(row, STUDENT_FIELDS) as StudentRow),
    ...present(config, WHOLE_FIELDS),
  }
}

function present(from: Fields, fields: readonly string[]): Record<string, unknown> {
  // Null and undefined are dropped, while 0, false and '' stay: { id: 3, name: null, photo: 'x' }
  // becomes { id: 3 }.
  return Object.fromEntries(
    fields
      .filter((field) => from[field] !== null && from[field] !== undefined)
      .map((field) => [field, from[field]]),
  )
}
