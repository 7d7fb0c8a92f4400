/*
 * Lays out the desk's overview page: key figures, today's sessions and recent records beside the
 * side column. The sessions are worked out once here and passed down, so the figure and the list
 * below it agree. The other figures come straight from the desk's team, records and local queue.
 */
import { todaySessionsForTeam } from '../../catalogue/team-plans.ts'
import { useTrainingStore } from '../../use-training.ts'
import { NO_VALUE, scoreWithUnit, shortRecordDate } from '../formats.ts'
import { pendingTotal } from '../local-queue.ts'
import { ownerOf } from '../team.ts'
import { useDesk } from '../use-desk.ts'
import { KpiCard } from '../widgets/cards.tsx'
import { RecentRecords } from './recent-records.tsx'
import { SideColumn } from './side-column.tsx'
import { TodaySessions } from './today-sessions.tsx'

export function OverviewView() {
  const { plans, team, today } = useDesk()
  // Plans that are not read yet count as an empty list, so the figure starts at 0.
  const sessions = todaySessionsForTeam(plans.value ?? [], team.id, useTrainingStore().teams.value, today)
  return (
    <div class="desk-columns">
      <div class="desk-stack">
        <KeyFigures sessionCount={sessions.length} />
        <TodaySessions sessions={sessions} />
        <RecentRecords />
      </div>
      <SideColumn />
    </div>
  )
}

function KeyFigures({ sessionCount }: { sessionCount: number }) {
  const { team, records, queue } = useDesk()
  // Both an unread and an empty list give undefined, and the last card then shows its no-score
  // note.
  const newest = records.value?.[0]
  const pending = pendingTotal(queue)
  // An empty array is truthy, so this fails only when a list is missing. With 2 rows read but the
  // rounds missing, pending is 2, yet the card shows NO_VALUE because 2 would be a partial sum;
  // the tone follows pending alone and stays amber.
  const readable = queue.rows && queue.rounds
  const pendingNote = pending > 0 ? '待确认成绩 / 待归属计时' : '本机队列为空'
  return (
    <div class="desk-kpis">
      <KpiCard
        label="今日课次"
        value={sessionCount}
        note={sessionCount > 0 ? '按当前队伍课表统计' : '今日暂无排课'}
        icon="calendar_month"
      />
      <KpiCard
        label="本队队员"
        value={team.memberIds.length}
        note={team.name || '尚未选择队伍'}
        icon="groups"
        tone="green"
      />
      <KpiCard
        label="待同步项"
        value={readable ? pending : NO_VALUE}
        note={readable ? pendingNote : '本机队列暂不可用'}
        icon="pending_actions"
        tone={pending > 0 ? 'amber' : 'slate'}
      />
      <KpiCard
        label="最近成绩"
        value={scoreWithUnit(newest?.score, newest?.event)}
        note={
          newest
            ? `${ownerOf(team.members, newest).name} · ${shortRecordDate(newest.date)}`
            : '还没有云端成绩'
        }
        icon="bar_chart"
      />
    </div>
  )
}
