/*
 * Puts the growth page together. GrowthView builds the ranked rows once and chooses the one to
 * show, then passes them to the filter bar, key figures, trend and ranking, so that these agree.
 * The choices live in the desk's shared signals: the filter bar and the ranking both write
 * growthAthlete, and the next render picks the row from it.
 */
import { NO_VALUE, optionWithUnit, subEventName } from '../formats.ts'
import { useDesk } from '../use-desk.ts'
import { useExports } from '../use-exports.ts'
import { DeskButton } from '../widgets/button.tsx'
import { Card, KpiCard } from '../widgets/cards.tsx'
import { DeskSelect } from '../widgets/select.tsx'
import { EmptyState, WhenRead } from '../widgets/states.tsx'
import { AttendanceCard } from './attendance-card.tsx'
import { RankingCard } from './ranking-card.tsx'
import { averageImprovement, type GrowthRow, growthRowsOf, improvementText } from './rows.ts'
import { GrowthTrend } from './trend.tsx'

/**
 * Calls a hook while rendering, so it has to be used as a component and not called as a plain
 * function.
 */
export const GrowthActions = () => (
  <DeskButton icon="save" label="导出成长报告" onClick={useExports().exportReport} />
)

export function GrowthView() {
  const { growth, team, growthAthlete } = useDesk()
  // Until the growth data is there the rows are empty, which leaves shown undefined; the cards
  // below have to cope with that.
  const rows = growthRowsOf(growth.value ?? [], team.memberIds, team.members)
  // An empty choice, or an athlete who has no row for this event, falls back to the first row of
  // the ranking. The stored id itself is left as it is.
  const shown = rows.find(({ athleteId }) => athleteId === growthAthlete.value) ?? rows[0]
  return (
    <div class="desk-columns">
      <div class="desk-stack">
        <FilterBar rows={rows} />
        <KeyFigures rows={rows} />
        <TrendCard row={shown} />
        <AttendanceCard />
      </div>
      <RankingCard rows={rows} shown={shown} />
    </div>
  )
}

function FilterBar({ rows }: { rows: readonly GrowthRow[] }) {
  const { team, choices, growthEvent, growthAthlete } = useDesk()
  const athletes = rows.map(({ athleteId, name, className }) => ({
    value: athleteId,
    label: `${name} · ${className}`,
  }))
  // Also takes the empty string of the automatic entry, which matches no row and so brings the
  // fallback into play.
  const chooseAthlete = (athleteId: string) => {
    growthAthlete.value = athleteId
  }
  // The athlete is cleared along with the change of event, as the one chosen before may have no
  // results in the new one.
  const chooseEvent = (key: string) => {
    choices.growthEvent.value = key
    chooseAthlete('')
  }
  return (
    <div class="desk-toolbar">
      <DeskSelect
        label="选择项目"
        value={growthEvent}
        options={team.subEvents.map(optionWithUnit)}
        onChange={chooseEvent}
      />
      <DeskSelect
        label="选择队员"
        value={growthAthlete.value}
        options={[{ value: '', label: '自动选择（成绩最多）' }, ...athletes]}
        onChange={chooseAthlete}
      />
      <p class="desk-hint">当前队伍 · {team.name || '未选择'} · 云端成绩</p>
    </div>
  )
}

/**
 * Takes its figures from three sources: the roster, the ledger records and the attendance totals.
 * Only the average improvement depends on the rows of the chosen event.
 */
function KeyFigures({ rows }: { rows: readonly GrowthRow[] }) {
  const { team, records, attendance } = useDesk()
  // Athletes are counted once however many results they have: three records by two athletes show
  // 2, with 3 in the note.
  const all = records.value ?? []
  // The defaults cover missing totals. A total of 0 then shows NO_VALUE instead of a rate of 0%,
  // which would read as nobody having come.
  const { total = 0, rate = 0 } = attendance.value?.totals ?? {}
  return (
    <div class="desk-kpis">
      <KpiCard
        label="本队队员"
        value={team.memberIds.length}
        note="当前队伍名单"
        icon="groups"
        tone="green"
      />
      <KpiCard
        label="有成绩队员"
        value={new Set(all.map(({ athleteId }) => athleteId)).size}
        note={`总记录 ${all.length} 条`}
        icon="bar_chart"
      />
      <KpiCard
        label="平均进步率"
        value={improvementText(averageImprovement(rows))}
        note={rows.length > 0 ? '按项目方向感知计算' : '还没有可比较的多次成绩'}
        icon="trending_up"
        tone="green"
      />
      <KpiCard
        label="本月出勤率"
        value={total ? `${Math.round(rate)}%` : NO_VALUE}
        note={attendance.error || (total ? `出勤 ${total} 人次` : '本月暂无考勤')}
        icon="query_stats"
        tone="slate"
      />
    </div>
  )
}

/**
 * The heading is drawn outside WhenRead, so it needs its own wording for a missing row. The body
 * is passed as a function and gets built only when WhenRead calls it.
 */
function TrendCard({ row }: { row: GrowthRow | undefined }) {
  const { growth, growthEvent } = useDesk()
  return (
    <Card
      title={row ? `${row.name} · ${subEventName(growthEvent)}` : '项目趋势'}
      note={row ? `${row.className} · ${row.count} 次记录` : '选择项目后展示本队真实成绩'}
    >
      <WhenRead read={growth} waiting="正在读取成长数据…">
        {() =>
          row ? (
            <GrowthTrend row={row} />
          ) : (
            <EmptyState
              title="还没有这个项目的多次成绩"
              text="同一队员同一项目至少需要有可比较的记录；先在手机或电脑录入。"
            />
          )
        }
      </WhenRead>
    </Card>
  )
}
