/*
 * Fetches attendance and score statistics for the caller and puts nothing in the store. Both
 * actions give null for a failure, while the scores also tell a change of school apart from it.
 */
import type { AttendanceStats } from '../api/endpoints/attendance.ts'
import type { TrainingApiIndex } from '../api/endpoints/index.ts'
import type { Query } from '../api/paths.ts'
import type { RecordsApi, ScoreSeries } from '../records/records-api.ts'
import type { StoreCore } from './core.ts'

export function statisticActions(
  core: StoreCore,
  { attendanceApi }: TrainingApiIndex,
  recordsApi: RecordsApi,
) {
  return {
    fetchAttendanceStats: (params: Query) =>
      core.act<AttendanceStats | null>({ failed: null, toast: '获取签到统计失败' }, async (wait) => {
        const { success, data } = await wait(attendanceApi.stats(params))
        return (success && data) || null
      }),
    /** Null for a failure; an empty list when the school has changed. */
    async fetchScoreStats(params?: Query): Promise<ScoreSeries[] | null> {
      const current = core.watchSchool()
      const series = await core.act({ failed: null, toast: '获取成绩统计失败', current }, async (wait) => {
        const { success, data } = await wait(recordsApi.stats(params))
        // A successful reply whose `series` is not a list counts as a failure.
        return success && Array.isArray(data?.series) ? data.series : null
      })
      // Checked again after the wait: a read dropped because of a new school becomes an empty
      // list, so the page doesn't take it for a failure.
      return current() ? series : []
    },
  }
}
