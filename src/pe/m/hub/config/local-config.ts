/*
 * Gives the phone's roster rows the shape of a computer's configuration, so that pages read both
 * alike; missing details become empty text, a missing class 未分班.
 */
import type { HubConfig, LocalRosterEntry } from '../records.ts'

/** A configuration that knows nothing but the phone's own roster. */
export function localConfigOf(roster: readonly LocalRosterEntry[]): HubConfig {
  return {
    ok: true,
    __local: true,
    mirrorAt: null,
    entrance: {},
    today: null,
    students: roster.map(({ uid, name, number, className, gender, grade }) => ({
      student_uid: uid,
      name,
      student_number: number || '',
      className: className || '未分班',
      gender: gender || '',
      grade: grade || '',
    })),
  }
}
