/*
 * Lets the coach choose a period and a class, and shows the attendance figures for that choice and
 * the current team. The choices feed one load, whose result goes to the summary cards and to the
 * detail below them. The summary is rendered with or without figures, while the detail gives way
 * to a notice, a wait or a retry.
 */
import { useState } from 'preact/hooks'
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { Notice, Wait } from '../../../../kit/ui/status/notice.tsx'
import type { AttendanceStats } from '../../../api/endpoints/attendance.ts'
import { ALL, classLabelsOf } from '../../../catalogue/class-labels.ts'
import type { SchoolScope } from '../../../page-kit/scope.ts'
import { useLoad } from '../../../page-kit/use/load.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { EnergyRing } from '../../../widgets/charts/energy-ring.tsx'
import { Counts } from '../../../widgets/counts.tsx'
import { Icon } from '../../../widgets/icon.tsx'
import { RetryStrip } from '../../../widgets/retry-strip.tsx'
import { AttendanceDetail } from './attendance-detail.tsx'
import { attendanceRate, percentText, rateLine, ringShares, rosterLine } from './attendance-figures.ts'

/**
 * The keys go into the request; the texts are for the chips and the summary's badge.
 */
const PERIODS = { week: '本周', month: '本月' }

export function AttendanceSection({ scope }: { scope: SchoolScope }) {
  const store = useTrainingStore()
  // Read during render, so a change of team renders the section again and enters the load's
  // dependencies.
  const teamId = store.currentTeamId.value
  const [period, setPeriod] = useState<keyof typeof PERIODS>('week')
  // The class is stored together with the identity under which it was chosen.
  const [choice, choose] = useState({ identity: scope.identity, className: ALL })
  // Under another identity the stored class no longer counts, from the very first render.
  // Resetting it in an effect would come later, after a request could have gone out with the
  // former school's class.
  const className = choice.identity === scope.identity ? choice.className : ALL
  const load = useLoad(scope, [period, className, teamId], () =>
    store.fetchAttendanceStats({ period, className, teamId }),
  )
  // Turns null into undefined, the one form of "no figures" that the functions below accept.
  const stats = load.value ?? undefined

  // The order of the checks matters. A scope that is not current comes first, so no figures are
  // shown for it. Figures at hand come before the loading state, so they are not replaced by a
  // wait if both are present. What remains, neither figures nor loading, is offered as a failure
  // to retry.
  function detail() {
    if (!scope.current()) return <Notice>请先登录并选择学校，身份就绪后自动加载</Notice>
    if (stats) return <AttendanceDetail stats={stats} comparesClasses={className === ALL} />
    if (load.loading) return <Wait>加载统计数据...</Wait>
    return <RetryStrip onPress={load.reload}>统计加载失败 · 点此重试</RetryStrip>
  }

  return (
    <>
      <SectionHead title="出勤情况" />
      <ChipRail label="时段与班级">
        {(['week', 'month'] as const).map((key) => (
          <Chip key={key} chosen={key === period} onPress={() => setPeriod(key)}>
            {PERIODS[key]}
          </Chip>
        ))}
        {[ALL, ...classLabelsOf(store.athletes.value)].map((name) => (
          <Chip
            key={name}
            chosen={name === className}
            onPress={() => choose({ identity: scope.identity, className: name })}
          >
            {name === ALL ? '全部班级' : name}
          </Chip>
        ))}
      </ChipRail>
      <Summary stats={stats} period={PERIODS[period]} />
      {detail()}
    </>
  )
}

/**
 * An unknown percentage draws the same empty ring as 0, so the text beside it tells them apart:
 * "—" against "0%". In the counts too, a real 0 is shown as 0, and dashes stand only for missing
 * figures.
 */
const Summary = ({ stats, period }: { stats: AttendanceStats | undefined; period: string }) => (
  <>
    <Card title="到训构成" aside={<Badge>{period}</Badge>}>
      <ul class="growth-rings">
        {ringShares(stats).map(({ label, icon, percent }) => (
          <li key={label}>
            <EnergyRing percent={percent ?? 0} size={64} stroke={7}>
              <Icon name={icon} />
            </EnergyRing>
            <span class="m-num">{percentText(percent)}</span>
            <small>{label}</small>
          </li>
        ))}
      </ul>
      {stats && <p class="m-muted">{rosterLine(stats)}</p>}
    </Card>
    <Card title="出勤率（按已记录人次）">
      <span class="m-num growth-rate">{percentText(attendanceRate(stats))}</span>
      {stats && <p class="m-muted">{rateLine(stats)}</p>}
    </Card>
    <div class="growth-counts">
      <Counts
        counts={[
          { label: '迟到', value: stats?.totals?.late ?? '--', unit: '人次', tone: 'warn' },
          { label: '缺勤', value: stats?.totals?.absent ?? '--', unit: '人次', tone: 'bad' },
        ]}
      />
    </div>
  </>
)
