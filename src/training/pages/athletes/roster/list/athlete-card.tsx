/*
 * Draws one athlete as a button with name, class, event and personal bests. A press opens the list
 * of actions, and a long press goes straight to removal, which asks for confirmation first. The
 * event decides which items get a `Best`; an event without reference items shows none.
 */
import { entryOf } from '../../../../../kit/plain-data.ts'
import { Badge } from '../../../../../kit/ui/status/badge.tsx'
import { classLabel } from '../../../../catalogue/class-labels.ts'
import { formatScore } from '../../../../catalogue/scores.ts'
import { EVENT_LABELS, EVENT_UNITS, THRESHOLD_REFERENCE_ITEMS } from '../../../../catalogue/sports.ts'
import { findSubEvent } from '../../../../catalogue/sub-events.ts'
import { useLongPress } from '../../../../runtime/device/long-press.ts'
import type { Athlete } from '../../../../store/state.ts'
import { AthleteAvatar } from '../../../../widgets/avatars/athlete-avatar.tsx'
import { STATUSES } from '../../statuses.ts'
import type { RosterSession } from '../session.ts'

export function AthleteCard({ athlete, roster }: { athlete: Athlete; roster: RosterSession }) {
  const presses = useLongPress({
    onPress: () => roster.offerActions(athlete),
    onLongPress: () => roster.remove(athlete),
  })
  // An active athlete gets no badge, so the badges mark the exceptions.
  const status = athlete.status === 'active' ? undefined : entryOf(STATUSES, athlete.status)
  // The stored event may be a main event or a sub-event's key; one that neither table knows is
  // shown as 其他.
  const event = EVENT_LABELS[athlete.event] ?? findSubEvent(athlete.event)?.label ?? '其他'
  return (
    <button type="button" class="roster-card" {...presses}>
      <span class="m-row">
        <AthleteAvatar athlete={athlete} size={40} />
        <span>
          <b>{athlete.name}</b>
          {status && <Badge tone={status.tone}>{status.label}</Badge>}
        </span>
      </span>
      <small>{`${classLabel(athlete)} · ${event}`}</small>
      <span class="roster-bests">
        <small>个人最好</small>
        {THRESHOLD_REFERENCE_ITEMS[athlete.event]?.map((key) => (
          <Best key={key} item={key} athlete={athlete} />
        ))}
      </span>
    </button>
  )
}

function Best({ item, athlete }: { item: string; athlete: Athlete }) {
  // An item without an entry of its own is labelled by its key and takes the unit of the athlete's
  // event.
  const { label = item, unit = EVENT_UNITS[athlete.event] ?? '' } = findSubEvent(item) ?? {}
  // A missing best counts as 0, and 0 is drawn as two dashes, not as a result.
  const best = athlete.eventPbs[item] ?? 0
  return (
    <span>
      {label}
      <b class="m-num">{best > 0 ? formatScore(best, unit) : '--'}</b>
    </span>
  )
}
