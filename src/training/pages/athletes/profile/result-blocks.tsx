/*
 * Draws the result half of the profile: personal bests, this month's attendance, trend cards and
 * the recent records. The blocks keep no state and work from the props they are given, with
 * labels, units and date texts taken from the catalogue. Only the recent records reach back into
 * the session, to undo a record and to see which one is being undone.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import type { AthleteDto } from '../../../api/endpoints/athletes.ts'
import { SESSION_LABELS } from '../../../catalogue/attendance-schedule.ts'
import { MARK_LABELS } from '../../../catalogue/mark-labels.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { EventOrder } from '../../../catalogue/sports.ts'
import { findSubEvent, getSubEvents, withoutRepeats } from '../../../catalogue/sub-events.ts'
import { timeStrUtc8, Utc8Dates } from '../../../catalogue/utc8-dates.ts'
import { TrendColumns } from '../../../widgets/charts/trend-columns.tsx'
import { Counts } from '../../../widgets/counts.tsx'
import { type AthleteProfile, type ProfileSeries, seriesSummary } from './profile.ts'
import type { ProfileSession } from './session.ts'

/**
 * Both limits cut from the front of the array and nothing here sorts, so the order in which the
 * entries arrive decides which are shown.
 */
const MARKS_SHOWN = 8
const RECORDS_SHOWN = 10

const MARKS = ['on_time', 'late', 'absent', 'leave'] as const
/**
 * `leave` has no tone on purpose of the type: the key must exist for the lookup, and the dot then
 * falls back to an empty class.
 */
const MARK_TONES = { on_time: 'ok', late: 'warn', absent: 'bad', leave: undefined } as const

/**
 * The rows come from the catalogue and not from the athlete's results, so an item that was never
 * tested still has its place.
 */
export const Bests = ({ athlete }: { athlete: AthleteDto }) => (
  <section class="m-block">
    <SectionHead title="各项目个人最好" />
    <dl class="athlete-bests">
      {withoutRepeats(EventOrder.flatMap(getSubEvents)).map(({ key, label, unit }) => {
        // Missing and null both count as untested and show「--」, while a stored 0 would be
        // formatted as a result.
        const best = entryOf(athlete.eventPbs, key)
        return (
          <div key={key} class={best == null ? undefined : 'tested'}>
            <dt>{label}</dt>
            <dd class="m-num">{best == null ? '--' : formatScore(best, unit)}</dd>
          </div>
        )
      })}
    </dl>
  </section>
)

/**
 * The counts come from `monthStats` and the lines from `monthAttendance`, which is cut to eight.
 * With 20 entries the counts can therefore add up to more than the lines below them.
 */
export const MonthAttendance = ({
  profile: { monthStats, monthAttendance },
}: {
  profile: AthleteProfile
}) => (
  <section class="m-block">
    <SectionHead title="考勤 · 本月" />
    <Counts
      counts={MARKS.map((mark) => ({
        label: MARK_LABELS[mark],
        value: monthStats[mark] ?? 0,
        tone: MARK_TONES[mark],
      }))}
    />
    <div class="m-lanes">
      {monthAttendance.length === 0 && <p class="m-muted">本月暂无考勤记录</p>}
      {monthAttendance.slice(0, MARKS_SHOWN).map(({ date, session, status, checkInTime }) => (
        <p key={`${date} ${session}`}>
          <i class={`athlete-dot ${MARK_TONES[status] ?? ''}`} />
          <span class="m-grow">{`${Utc8Dates.dateStrUtc8(date)} ${SESSION_LABELS[session]}`}</span>
          <b>{`${MARK_LABELS[status]}${checkInTime ? ` ${timeStrUtc8(checkInTime)}` : ''}`}</b>
        </p>
      ))}
    </div>
  </section>
)

export function Trends({ series }: { series: readonly ProfileSeries[] }) {
  // A series may arrive with a count of 0. It gets no card, and when no other is left one sentence
  // replaces the whole block.
  const tested = series.filter(({ count }) => count > 0)
  if (tested.length === 0) return <p class="m-card m-muted">暂无测试成绩</p>
  return (
    <>
      {tested.map((one) => (
        <Card
          key={one.event}
          title={findSubEvent(one.event)?.label ?? one.event}
          aside={<small>{seriesSummary(one)}</small>}
        >
          {one.points.length > 1 ? (
            <TrendColumns points={one.points.map(({ score }) => score)} />
          ) : (
            <p class="m-muted">仅 1 次测试</p>
          )}
        </Card>
      ))}
    </>
  )
}

interface RecentProps {
  records: AthleteProfile['recentRecords']
  session: ProfileSession
}

export function RecentRecords({ records, session }: RecentProps) {
  // Without records the heading goes too, since it promises something to undo.
  if (records.length === 0) return null
  const writing = session.writing.value
  // `writing` is a plain word for status and comment writes and an object for an undo. Only the
  // object names a record, so just that record's button turns busy; otherwise `undoing` is
  // undefined and matches no id.
  const undoing = typeof writing === 'object' ? writing.recordId : undefined
  return (
    <section class="m-block">
      <SectionHead title="最近成绩 · 可撤销" />
      <div class="m-lanes">
        {records.slice(0, RECORDS_SHOWN).map(({ id, date, event, score }) => {
          // An event unknown to the catalogue falls back to a general label and no unit, so a
          // score of 13.5 reads「13.5」under「成绩」.
          const { label = '成绩', unit = '' } = findSubEvent(event) ?? {}
          return (
            <ListRow key={id} title={label} note={Utc8Dates.dateStrUtc8(date)}>
              <b class="m-num">{`${score}${unit}`}</b>
              <Button look="small ghost" bad busy={undoing === id} onPress={() => session.undo(id)}>
                撤销
              </Button>
            </ListRow>
          )
        })}
      </div>
    </section>
  )
}
