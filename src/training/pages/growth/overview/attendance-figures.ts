import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import type { AttendanceStats } from '../../../api/endpoints/attendance.ts'

interface RingShare {
  label: string
  icon: string
  /** None where there is nothing to measure. */
  percent: number | undefined
}

/** The school's own lines for scores have no say in these bands. */
export const rateColor = (rate: number): string =>
  rate >= 90 ? 'var(--track)' : rate >= 75 ? 'var(--warn)' : 'var(--bad)'

export const attendanceRate = (stats: AttendanceStats | undefined): number | undefined =>
  stats?.totals && stats.totals.total > 0 ? stats.totals.rate : undefined

export const percentText = (percent: number | undefined): string =>
  percent === undefined ? '—' : `${percent}%`

/** Both shares of the roster are of all its athletes, also of those without a score to compare. */
export function ringShares(stats: AttendanceStats | undefined): RingShare[] {
  const { total = 0, active = 0, comparable = 0, improved = 0 } = stats?.roster ?? {}
  const share = (count: number) => (total > 0 ? Math.round((100 * count) / total) : undefined)
  return [
    { label: '出勤', icon: 'how_to_reg', percent: attendanceRate(stats) },
    { label: '累计进步', icon: 'trending_up', percent: comparable > 0 ? share(improved) : undefined },
    { label: '当前在训', icon: 'local_fire_department', percent: share(active) },
  ]
}

export function rosterLine({ roster }: AttendanceStats): string {
  if (!roster) return '名册概况暂不可用，出勤结果仍可查看'
  const { total, active, comparable, improved } = roster
  return `当前筛选 ${total} 人 · 在训 ${active} 人 · 累计进步 ${improved} 人。累计进步按初始成绩与最佳成绩比较，占当前名单人数；${total - comparable} 人暂无可比较成绩。`
}

export function rateLine({ totals }: AttendanceStats): string {
  if (!totals?.total) return '该时段暂无签到记录'
  return `准时与迟到 ${totals.onTime + totals.late} 人次 / 已记录 ${totals.total} 人次（含请假）`
}

/** Such as 3/5. */
export const dayLabel = (time: number): string => cloudDay(time).split('-').slice(1).map(Number).join('/')
