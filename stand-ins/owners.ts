/** A teacher at a school, as the cloud knows them: the phone app and the computer sign in as one of these. */
export interface Owner {
  readonly accountId: string
  /** The school that the account acts for. */
  readonly workspaceId: string
  readonly teacherName: string
  readonly schoolName: string
}

/** Signed in on the phone and on the computer unless a test or a person chooses otherwise. */
export const defaultOwner: Owner = {
  accountId: 'a1',
  workspaceId: 's1',
  teacherName: '陈岚',
  schoolName: '青禾小学',
}

/** A colleague of the default owner, at the same school. */
export const otherTeacher: Owner = { ...defaultOwner, accountId: 'a2', teacherName: '周远' }

/** The default owner, acting for their second school. */
export const otherSchool: Owner = { ...defaultOwner, workspaceId: 's2', schoolName: '河湾小学' }
