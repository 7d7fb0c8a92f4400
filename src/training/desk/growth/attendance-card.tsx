/*
 * Compares this month's attendance of the classes as a list of bars, in the order
 * attendanceClassRows gives them. A failed read shows its error with a retry in place of the empty
 * state.
 */
import { useDesk } from '../use-desk.ts'
import { Card } from '../widgets/cards.tsx'
import { EmptyState, Failure } from '../widgets/states.tsx'
import { attendanceClassRows } from './rows.ts'

/** So that a class with hardly any attendance still has a bar. */
const SHORTEST_BAR = 2

/**
 * The bar is held between SHORTEST_BAR and 100 while the figure beside it is only rounded: a rate
 * of 0.4 draws a 2% bar labelled 0%.
 */
export function AttendanceCard() {
  const { attendance } = useDesk()
  const rows = attendanceClassRows(attendance.value)
  return (
    <Card title="本月出勤对比" note="按班级汇总，和手机“成长”页使用同一份考勤数据">
      <Failure text={attendance.error} onRetry={attendance.reload} />
      {!attendance.error && rows.length === 0 && (
        <EmptyState title="本月还没有考勤数据" text="签到在手机端完成，统计会自动进入这里。" />
      )}
      <ul class="desk-lanes desk-attendance">
        {rows.map(({ className, rate, total, late, absent }) => (
          <li key={className}>
            <b>{className}</b>
            <span class="desk-bar">
              <i style={{ inlineSize: `${Math.min(100, Math.max(SHORTEST_BAR, rate))}%` }} />
            </span>
            <span class="m-num">{Math.round(rate)}%</span>
            <small>
              {total} 人次 · 迟{late} 缺{absent}
            </small>
          </li>
        ))}
      </ul>
    </Card>
  )
}
