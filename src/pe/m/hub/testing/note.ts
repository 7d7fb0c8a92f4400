import type { Payload } from '../records.ts'

/** The smallest `class_note` that the computer books, for tests that need just any record. */
export const note = (text: string): Payload => ({
  version: 1,
  kind: 'summary',
  classId: '',
  className: '五年级3班',
  date: '2026-09-07',
  text,
})
