import type { SignedIn } from '../identity/identity.ts'
import type { SchoolEntry, SchoolRole } from '../identity/people.ts'
import { useTraining } from '../use-training.ts'

/** The coach's entry for the current school; none while the list of schools has not been read. */
export function useCurrentSchool(): SchoolEntry | undefined {
  const { schools, currentSchoolId } = useTraining().identity.signedIn
  return schools.value.find(({ schoolId }) => schoolId === currentSchoolId.value)
}

export const useSchoolRole = (): SchoolRole | undefined => useCurrentSchool()?.role

export const isManager = (role: SchoolRole | undefined): boolean => role === 'owner' || role === 'admin'

/** False for a viewer, and while the coach's membership is not known. */
export function mayWrite({ schools, currentSchoolId }: SignedIn): boolean {
  return schools.value.some(({ schoolId, role }) => schoolId === currentSchoolId.value && role !== 'viewer')
}
