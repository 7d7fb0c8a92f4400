import type { RoutePath } from '../routes/routes.ts'
import { type PageLoader, pageLoader } from '../runtime/page/fetched.tsx'

/**
 * One line a page, in the order of the route table. A route without one shows that its page is still to come.
 *
 *     '/packages/plans/index': pageLoader(async () => (await import('./field/plans/page.tsx')).PlansPage),
 */
export const pageLoaders: Partial<Record<RoutePath, PageLoader>> = {
  '/pages/attendance/index': pageLoader(
    async () => (await import('./attendance/check-in/page.tsx')).Attendance,
  ),
  '/pages/training/index': pageLoader(async () => (await import('./field/today/page.tsx')).Training),
  '/pages/scores/index': pageLoader(async () => (await import('./scores/tab.tsx')).ScoresTab),
  '/packages/athleteScores/index': pageLoader(
    async () => (await import('./scores/athlete/page.tsx')).AthleteScores,
  ),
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
  '/packages/plans/index': pageLoader(async () => (await import('./field/plans/page.tsx')).Plans),
  '/packages/pendingRecords/index': pageLoader(
    async () => (await import('./scores/pending/page.tsx')).PendingRecords,
  ),
}

export const deskLoader = pageLoader(
  async () => (await import('../desk/workspace.tsx')).DesktopTrainingWorkspace,
)
