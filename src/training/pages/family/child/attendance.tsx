/*
 * Shows a child's attendance this month: a ring with the rate, then the counts and the latest
 * marks. Both components take the whole growth report and show the monthly figures as they come.
 * The change in scores inside the ring is the one figure worked out, by improvementShare.
 */
import { entryOf, listOf } from '../../../../kit/plain-data.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { ChildGrowthReport } from '../../../api/endpoints/child-report.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { MARK_LABELS } from '../../../catalogue/mark-labels.ts'
import { timeStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import { EnergyRing } from '../../../widgets/charts/energy-ring.tsx'
import { Counts } from '../../../widgets/counts.tsx'
import { Icon } from '../../../widgets/icon.tsx'
import { improvementShare } from './figures.ts'

const LISTED_MARKS = 8

export function MonthRing({ report: { monthStats, scoreStats } }: { report: ChildGrowthReport }) {
  // Zero stands for no change as well as for too few tests, and either way the line is left out. A
  // minus comes with the number, so only the plus is added by hand: 5 reads +5% and -5 reads -5%.
  const share = improvementShare(scoreStats)
  return (
    <section class="m-card child-month">
      <h2>本月出勤</h2>
      <EnergyRing percent={monthStats.rate} size={192} stroke={12}>
        <span class="m-num">{`${monthStats.rate}%`}</span>
        {share !== 0 && (
          <b class="m-row">
            <Icon name="trending_up" size={18} />
            {`${share > 0 ? '+' : ''}${share}%`}
          </b>
        )}
      </EnergyRing>
      <p>{`本月 ${monthStats.total} 次训练，出勤 ${monthStats.on_time} 次`}</p>
    </section>
  )
}

/**
 * The counts come from monthStats and the rows from attendance, so the counts may add up to more
 * than the rows listed. A status without a label is shown as it stands, and a session without one
 * is left blank.
 */
export function MonthMarks({ report: { monthStats, attendance } }: { report: ChildGrowthReport }) {
  // Takes the end of the list and turns it round, which shows the newest first as long as
  // attendance runs from oldest to newest. Of ten marks, the tenth down to the third are shown.
  // The slice is a copy, so reversing it leaves the report's own array alone.
  const marks = listOf(attendance).slice(-LISTED_MARKS).reverse()
  return (
    <section class="m-block">
      <SectionHead title="考勤记录 · 本月" />
      <Counts
        counts={[
          { label: MARK_LABELS.on_time, value: monthStats.on_time, tone: 'ok' },
          { label: MARK_LABELS.late, value: monthStats.late, tone: 'warn' },
          { label: MARK_LABELS.absent, value: monthStats.absent, tone: 'bad' },
          { label: MARK_LABELS.leave, value: monthStats.leave },
        ]}
      />
      {marks.length === 0 && <p class="m-muted">本月暂无考勤记录</p>}
      <div class="m-lanes">
        {marks.map(({ id, date, session = '', status, checkInTime }) => (
          <ListRow key={id} title={`${cloudDay(date).slice(5)} ${entryOf(SESSION_LABELS, session) ?? ''}`}>
            <b>{`${entryOf(MARK_LABELS, status) ?? status}${checkInTime ? ` ${timeStrUtc8(checkInTime)}` : ''}`}</b>
          </ListRow>
        ))}
      </div>
    </section>
  )
}
