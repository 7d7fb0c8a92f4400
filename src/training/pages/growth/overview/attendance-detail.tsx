/*
 * Renders one set of attendance figures in three blocks: a column chart by day, a comparison of
 * classes where the caller wants it, and a row for each athlete. Everything comes from the stats
 * passed in; the only state is which day's column is selected. Colours of rates come from one
 * shared function, so the same rate looks alike in the class bars and the athlete rows.
 */
import { useState } from 'preact/hooks'
import { listOf } from '../../../../kit/plain-data.ts'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { AttendanceStats } from '../../../api/endpoints/attendance.ts'
import { MARK_LABELS } from '../../../catalogue/mark-labels.ts'
import { HBars } from '../../../widgets/charts/h-bars.tsx'
import { StackedColumns } from '../../../widgets/charts/stacked-columns.tsx'
import { dayLabel, rateColor } from './attendance-figures.ts'

/**
 * The order must match that of the values listed for each day in Days: on time, late, absent,
 * leave. Changing one without the other would put figures under the wrong name and colour.
 */
const SEGMENTS = [
  { name: MARK_LABELS.on_time, color: 'var(--track)' },
  { name: MARK_LABELS.late, color: 'var(--warn-fill)' },
  { name: MARK_LABELS.absent, color: 'var(--bad-fill)' },
  { name: MARK_LABELS.leave, color: 'var(--edge)' },
]

/** By day, by class and by athlete. */
export function AttendanceDetail({
  stats,
  comparesClasses,
}: {
  stats: AttendanceStats
  /**
   * The attendance section passes false once a single class is chosen, as there is nothing to
   * compare then.
   */
  comparesClasses: boolean
}) {
  // A class with no marks has no meaningful rate and would stand among the bars as if it did. If
  // none is left, the whole card is omitted.
  const classes = listOf(stats.classSummary).filter(({ total }) => total > 0)
  // Unlike classes, athletes without marks stay in the list; with a total of 0 their row says that
  // nothing is recorded instead of giving a percentage.
  const athletes = listOf(stats.perStudent)
  return (
    <>
      <Days stats={stats} />
      {comparesClasses && classes.length > 0 && (
        <Card title="班级出勤率对比" note="仅展示有签到记录的班级">
          <HBars
            unit="%"
            items={classes.map(({ className, rate, late, absent }) => ({
              label: className,
              value: rate,
              percent: rate,
              hint: `迟${late} 缺${absent}`,
              color: rateColor(rate),
            }))}
          />
        </Card>
      )}
      <section class="m-block">
        <SectionHead title="学生出勤明细" />
        {athletes.length === 0 && <p class="m-muted">该时段暂无签到数据</p>}
        <div class="m-lanes">
          {athletes.map(({ athleteId, name, className, onTime, late, absent, leave, total, rate }) => (
            <ListRow
              key={athleteId}
              title={`${name} · ${className || '未分班'}`}
              note={`准${onTime} 迟${late} 缺${absent} 假${leave}`}
            >
              {total > 0 ? (
                <span class="m-num" style={{ color: rateColor(rate) }}>{`${rate}%`}</span>
              ) : (
                <span class="m-muted">未记录</span>
              )}
            </ListRow>
          ))}
        </div>
      </section>
    </>
  )
}

function Days({ stats }: { stats: AttendanceStats }) {
  // Holds an index into the days, or undefined for none. Index 0 is a real day, so it is tested
  // against undefined and not for truth. Pressing the selected column again clears it.
  const [selected, select] = useState<number>()
  const days = listOf(stats.dailyTrend)
  // The index outlives a change of stats: with day 20 selected and only 7 days in the new list,
  // this is undefined and the detail line disappears.
  const day = selected === undefined ? undefined : days[selected]
  return (
    <Card title="出勤趋势" note="点柱子查看当天明细">
      <StackedColumns
        data={days.map(({ date, onTime, late, absent, leave }) => ({
          label: dayLabel(date),
          values: [onTime, late, absent, leave],
        }))}
        segments={SEGMENTS}
        selected={selected}
        onSelect={(index) => select(index === selected ? undefined : index)}
      />
      {day && (
        <p class="m-row growth-day" role="status">
          <b>{`${dayLabel(day.date)} 明细`}</b>
          <span>{`准 ${day.onTime}`}</span>
          <span>{`迟 ${day.late}`}</span>
          <span>{`没到 ${day.absent}`}</span>
          <span>{`请假 ${day.leave}`}</span>
        </p>
      )}
    </Card>
  )
}
