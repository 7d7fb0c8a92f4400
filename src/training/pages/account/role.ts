import type { AppRole } from '../../identity/people.ts'

/** Whoever the address does not call a parent is a teacher. */
export const roleOf = (query: URLSearchParams): AppRole =>
  query.get('role') === 'parent' ? 'parent' : 'teacher'
