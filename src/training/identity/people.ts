export type AppRole = 'teacher' | 'parent'

/** Whose work it is: one teacher at one school. */
export interface TrainingOwner {
  userId: string
  schoolId: string
}

export interface TrainingUser {
  id: string
  name?: string
  avatarUrl?: string | null
  openid?: string
  phone?: string | null
}

export interface ParentProfile {
  id: string
  name?: string
}

export type SchoolRole = 'owner' | 'admin' | 'member' | 'viewer'

/** One of the teacher's schools. */
export interface SchoolEntry {
  schoolId: string
  name: string
  role: SchoolRole
}

/** What the cloud gives for a ticket or a link code: `user` for a teacher, `parent` for a parent. */
export interface TeacherExchange {
  role: AppRole
  sessionToken: string
  schoolId: string
  user?: TrainingUser
  parent?: ParentProfile
}

/** Whether what was true before a wait is true still. */
export type Current = () => boolean

export function isSameOwner(one: TrainingOwner | undefined, other: TrainingOwner | undefined): boolean {
  return one !== undefined && one.userId === other?.userId && one.schoolId === other.schoolId
}

/** The owner's part of a stored key. It is encoded, so that no owner's keys begin like another's. */
export function ownerScope({ userId, schoolId }: TrainingOwner): string {
  return `${encodeURIComponent(userId)}:${encodeURIComponent(schoolId)}`
}
