import type { SubmissionBinding } from '../../hub/records.ts'

/** Whether two records, or a record and the page, are of the same teacher and computer. */
export function sameBinding(one: SubmissionBinding | undefined, other: SubmissionBinding): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
