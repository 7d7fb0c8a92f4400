/*
 * Ties each route to the loader of its page component. Every entry hands pageLoader a function
 * around a dynamic import, so building the table fetches no page module; when that happens is left
 * to pageLoader. The function then picks one named export, which lets two routes share a module,
 * as the scores tab and score entry do with scores/tab.tsx. Because the record is keyed by
 * RoutePath, the compiler rejects a route without an entry and a key that is no route. Module
 * folders follow the subject and not the route, so /pages/analysis/index leads to growth/overview.
 */
import type { RoutePath } from '../routes/routes.ts'
import { type PageLoader, pageLoader } from '../runtime/page/fetched.tsx'

/** The page of every route, in the order of the route table. */
export const pageLoaders: Readonly<Record<RoutePath, PageLoader>> = {
  '/pages/home/index': pageLoader(async () => (await import('./account/home/page.tsx')).Home),
  '/pages/attendance/index': pageLoader(
    async () => (await import('./attendance/check-in/page.tsx')).Attendance,
  ),
  '/pages/training/index': pageLoader(async () => (await import('./field/today/page.tsx')).Training),
  '/pages/scores/index': pageLoader(async () => (await import('./scores/tab.tsx')).ScoresTab),
  '/pages/teams/index': pageLoader(async () => (await import('./teams/tab/page.tsx')).TeamsTab),
  '/pages/profile/index': pageLoader(async () => (await import('./account/profile/page.tsx')).Profile),
  '/pages/analysis/index': pageLoader(async () => (await import('./growth/overview/page.tsx')).Analysis),
  '/pages/roster/index': pageLoader(async () => (await import('./athletes/roster/page.tsx')).Roster),
  '/packages/agreement/index': pageLoader(
    async () => (await import('./account/agreement/page.tsx')).Agreement,
  ),
  '/packages/school/index': pageLoader(async () => (await import('./school/schools/page.tsx')).Schools),
  '/packages/school/manage': pageLoader(async () => (await import('./school/manage/page.tsx')).SchoolManage),
  '/packages/workbench/index': pageLoader(
    async () => (await import('./account/workbench/page.tsx')).Workbench,
  ),
  '/packages/athleteScores/index': pageLoader(
    async () => (await import('./scores/athlete/page.tsx')).AthleteScores,
  ),
  '/packages/athleteProfile/index': pageLoader(
    async () => (await import('./athletes/profile/page.tsx')).AthleteProfilePage,
  ),
  '/packages/settings/index': pageLoader(async () => (await import('./school/settings/page.tsx')).Settings),
  '/packages/parent/index': pageLoader(async () => (await import('./family/home/page.tsx')).Parent),
  '/packages/parent/leaves/index': pageLoader(
    async () => (await import('./family/leaves/page.tsx')).ParentLeaves,
  ),
  '/packages/parent/child/index': pageLoader(
    async () => (await import('./family/child/page.tsx')).ChildDetail,
  ),
  '/packages/parent/approvals/index': pageLoader(
    async () => (await import('./family/approvals/page.tsx')).ParentApprovals,
  ),
  '/packages/grouping/index': pageLoader(async () => (await import('./field/grouping/page.tsx')).Grouping),
  '/packages/stopwatch/index': pageLoader(async () => (await import('./field/stopwatch/page.tsx')).Stopwatch),
  '/packages/intervalTimer/index': pageLoader(
    async () => (await import('./field/interval/page.tsx')).IntervalTimer,
  ),
  '/packages/report/index': pageLoader(async () => (await import('./growth/report/page.tsx')).Report),
  '/packages/scoreEntry/index': pageLoader(async () => (await import('./scores/tab.tsx')).ScoreEntry),
  '/packages/attendanceEdit/index': pageLoader(
    async () => (await import('./attendance/correction/page.tsx')).AttendanceEdit,
  ),
  '/packages/scoreAnalysis/index': pageLoader(
    async () => (await import('./scores/analysis/page.tsx')).ScoreAnalysis,
  ),
  '/packages/scoreHistory/index': pageLoader(
    async () => (await import('./scores/history/page.tsx')).ScoreHistory,
  ),
  '/packages/teamManager/index': pageLoader(
    async () => (await import('./teams/manager/page.tsx')).TeamManager,
  ),
  '/packages/plans/index': pageLoader(async () => (await import('./field/plans/page.tsx')).Plans),
  '/packages/teams/detail': pageLoader(async () => (await import('./teams/detail/page.tsx')).TeamDetailPage),
  '/packages/matches/index': pageLoader(async () => (await import('./games/matches/page.tsx')).Matches),
  '/packages/matches/detail': pageLoader(async () => (await import('./games/match/page.tsx')).MatchDetail),
  '/packages/shotchart/index': pageLoader(
    async () => (await import('./games/shot-chart/page.tsx')).ShotChart,
  ),
  '/packages/drills/index': pageLoader(async () => (await import('./field/drills/page.tsx')).Drills),
  '/packages/tacticsboard/index': pageLoader(
    async () => (await import('./games/tactics/page.tsx')).TacticsBoard,
  ),
  '/packages/appLink/index': pageLoader(async () => (await import('./account/app-link/page.tsx')).AppLink),
  '/packages/passwordLogin/index': pageLoader(
    async () => (await import('./account/password-login/page.tsx')).PasswordLogin,
  ),
  '/packages/phoneLink/index': pageLoader(
    async () => (await import('./account/phone-link/page.tsx')).PhoneLink,
  ),
  '/packages/notifications/index': pageLoader(
    async () => (await import('./family/messages/page.tsx')).Notifications,
  ),
  '/packages/pendingRecords/index': pageLoader(
    async () => (await import('./scores/pending/page.tsx')).PendingRecords,
  ),
}

/**
 * Stands outside the table because it has no route path of its own there, and the record's type
 * would refuse an additional key. It is wrapped in the same way as the pages, so the workspace
 * module is not fetched merely because this one is evaluated; a static import would load it
 * together with the route table. The path stays a literal inside import(), which lets a bundler
 * find the module and split it off, and lets the compiler check that the named export exists.
 * Renaming that export therefore has to be matched here.
 */
export const deskLoader = pageLoader(
  async () => (await import('../desk/workspace.tsx')).DesktopTrainingWorkspace,
)
