/*
 * Shows a child's test scores as a trend chart and as a short list of the latest tests. Both
 * components take the growth report and leave the reckoning to figures.ts, adding labels, units
 * and icons. Each has a text for when there is too little to show.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { cloudDay } from '../../../../kit/time/cloud-days.ts'
import type { IconName } from '../../../../kit/ui/icon-names.ts'
import { Card } from '../../../../kit/ui/layout/card.tsx'
import { ListRow } from '../../../../kit/ui/layout/list-row.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { ChildGrowthReport } from '../../../api/endpoints/child-report.ts'
import { formatScore } from '../../../catalogue/scores.ts'
import { EVENT_UNITS } from '../../../catalogue/sports.ts'
import { eventLabel } from '../../../catalogue/sub-events.ts'
import { monthAndDay } from '../days.ts'
import { isHigherBetter, recentTests, trendPicture } from './figures.ts'

/**
 * An event without an entry gets the general sports icon in RecentTests.
 */
const EVENT_ICONS: Record<string, IconName> = {
  sprint: 'directions_run',
  distance: 'timer',
  jump: 'sports_gymnastics',
  throw: 'fitness_center',
  basketball: 'sports_basketball',
  football: 'sports_soccer',
  three_jump: 'sports_gymnastics',
}

export function Trend({ report: { athlete, scoreStats } }: { report: ChildGrowthReport }) {
  // The chart and its alternative text use the same full list, in the report's order, so a screen
  // reader hears the scores that are drawn.
  const scores = scoreStats.points.map(({ score }) => score)
  // Undefined for fewer than two scores, since one point makes no line; the card then says that
  // more tests are needed.
  const picture = trendPicture(scores, isHigherBetter(athlete))
  return (
    <Card title="成绩趋势" note="综合得分">
      {picture ? (
        <img class="child-trend" src={picture} alt={`历次成绩：${scores.join('、')}`} />
      ) : (
        <p class="m-muted">暂无足够测试数据（需≥2 次）</p>
      )}
    </Card>
  )
}

export function RecentTests({ report }: { report: ChildGrowthReport }) {
  // An empty string stands in for a missing event, so the lookups of icon, label and unit below
  // need no check of their own.
  const event = report.athlete.event ?? ''
  // Comes newest first, so place 0 is the latest test and the one whose tag is not neutral. The
  // place also serves as the key, because a test has no id and two may share a date.
  const tests = recentTests(report)
  return (
    <section class="m-block">
      <SectionHead title="最近测试" />
      {tests.length === 0 && <p class="m-muted">暂无测试记录</p>}
      <div class="m-lanes child-tests">
        {tests.map(({ date, score, tag }, place) => (
          <ListRow
            key={place}
            icon={entryOf(EVENT_ICONS, event) ?? 'sports'}
            title={eventLabel(event)}
            note={monthAndDay(cloudDay(date))}
          >
            <span class="child-result">
              <span class="m-num">{formatScore(score, EVENT_UNITS[event] ?? '')}</span>
              {tag && <Badge tone={place === 0 ? undefined : 'neutral'}>{tag}</Badge>}
            </span>
          </ListRow>
        ))}
      </div>
    </section>
  )
}
