/*
 * Draws a bound child as a card that is one large button: a press opens the child's page and a
 * long press asks the owner of the list to unbind. Today's status, the week's attendance and the
 * coach's remark come with the child, and missing ones are left out or given a placeholder.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Badge, type BadgeProps } from '../../../../kit/ui/status/badge.tsx'
import type { BoundChild } from '../../../api/endpoints/parent.ts'
import { timeStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import { useLongPress } from '../../../runtime/device/long-press.ts'
import { useTraining } from '../../../use-training.ts'

/**
 * A status that is not listed here, or no status today, shows no badge.
 */
const TODAY_BADGES: Record<string, BadgeProps> = {
  on_time: { children: '今日已到' },
  late: { children: '今日迟到', tone: 'warn' },
  absent: { children: '今日缺勤', tone: 'bad' },
  leave: { children: '今日请假', tone: 'neutral' },
}

/**
 * Encoding keeps the id a single query value: a&b becomes a%26b.
 */
export const childRoute = ({ id }: BoundChild): string =>
  `/packages/parent/child/index?id=${encodeURIComponent(id)}`

export function ChildCard({ child, onUnbind }: { child: BoundChild; onUnbind: () => void }) {
  const { navigation } = useTraining()
  // The long press goes straight to onUnbind with no question asked here, so a confirmation is up
  // to the caller.
  const press = useLongPress({
    onPress: () => navigation.navigateTraining(childRoute(child)),
    onLongPress: onUnbind,
  })
  const { name, className, today, weekStats, coachComment } = child
  const badge = entryOf(TODAY_BADGES, today?.status ?? '')
  // Built from spans because a button may hold only phrasing content, not blocks such as div.
  // Missing week figures read --, which keeps them apart from a real 0/0.
  return (
    <button type="button" class="m-card parent-child" {...press}>
      <span class="m-row">
        <Avatar name={name} />
        <span class="m-grow">
          <b>{name}</b>
          <small>{className || '未分班'}</small>
        </span>
        <span>
          {badge && <Badge {...badge} />}
          {today?.checkInTime ? <small>{`${timeStrUtc8(today.checkInTime)} 打卡`}</small> : null}
        </span>
      </span>
      <span class="parent-week">
        <span>
          <small>本周出勤</small>
          <span class="m-num">{weekStats ? `${weekStats.attended}/${weekStats.scheduled}` : '--'}</span>
        </span>
        <span>
          <small>教练点评</small>
          <span class="parent-line">{coachComment || '暂无'}</span>
        </span>
      </span>
    </button>
  )
}
