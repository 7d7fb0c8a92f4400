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

/** A parent at the default owner's school. */
export const parentOwner = { accountId: 'p1', workspaceId: defaultOwner.workspaceId }

/** What a person needs to try the password forms by hand. All three accounts have the one password. */
export const trialAccess = {
  teacherPhone: '13800000001',
  otherTeacherPhone: '13800000002',
  parentPhone: '13800000003',
  password: 'lanyue-2026',
  /** To the second school. */
  schoolInvite: 'HEWAN-26',
  childInvite: 'CHILD-26',
  /** For a child at the second school. */
  otherChildInvite: 'CHILD-HEWAN',
}
