import { credentialFamily } from './accounts/credentials.ts'
import { linkFamily } from './accounts/links.ts'
import { ownAccountFamily } from './accounts/own-account.ts'
import { pageSessionFamily } from './accounts/page-sessions.ts'
import { phoneLinkFamily } from './accounts/phone-link.ts'
import { schoolFamily } from './accounts/schools.ts'
import { signInFamily } from './accounts/sign-in.ts'
import { badgeFamily } from './badges/badges.ts'
import type { Family } from './ground/route.ts'
import { feedbackFamily } from './operator/feedback.ts'
import { standardFamily } from './operator/standards.ts'
import { userFamily } from './operator/users.ts'
import { athleteFamily } from './training/athletes.ts'
import { attendanceFamily } from './training/attendance.ts'
import { drillFamily } from './training/drills.ts'
import { matchFamily } from './training/games/matches.ts'
import { shotFamily } from './training/games/shots.ts'
import { tacticFamily } from './training/games/tactics.ts'
import { groupFamily } from './training/groups.ts'
import { athleteFileFamily } from './training/office/athlete-files.ts'
import { backupFamily } from './training/office/backup.ts'
import { classFamily } from './training/office/classes.ts'
import { sheetFamily } from './training/office/sheets.ts'
import { staffFamily } from './training/office/staff.ts'
import { bindingFamily } from './training/parents/bindings.ts'
import { childReportFamily } from './training/parents/child-report.ts'
import { childCodeFamily } from './training/parents/codes.ts'
import { leaveFamily } from './training/parents/leaves.ts'
import { messageFamily } from './training/parents/messages.ts'
import { petWallFamily } from './training/parents/pet-walls.ts'
import { photoFamily } from './training/photos.ts'
import { planFamily } from './training/plans.ts'
import { presetFamily } from './training/presets.ts'
import { recordFamily } from './training/records.ts'
import { settingFamily } from './training/settings.ts'
import { sportFamily } from './training/sports.ts'
import { statisticsFamily } from './training/statistics.ts'
import { teamFamily } from './training/teams.ts'

/** All that the cloud answers under `/api`. A family stands after those whose start data it builds on. */
export const families: Family[] = [
  schoolFamily,
  signInFamily,
  credentialFamily,
  ownAccountFamily,
  pageSessionFamily,
  linkFamily,
  phoneLinkFamily,
  athleteFamily,
  teamFamily,
  attendanceFamily,
  photoFamily,
  recordFamily,
  planFamily,
  sportFamily,
  statisticsFamily,
  settingFamily,
  presetFamily,
  groupFamily,
  drillFamily,
  matchFamily,
  shotFamily,
  tacticFamily,
  childCodeFamily,
  bindingFamily,
  leaveFamily,
  messageFamily,
  childReportFamily,
  petWallFamily,
  athleteFileFamily,
  classFamily,
  staffFamily,
  sheetFamily,
  backupFamily,
  badgeFamily,
  userFamily,
  feedbackFamily,
  standardFamily,
]
