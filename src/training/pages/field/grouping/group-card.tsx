/*
 * Draws one training group: its members in order, how far apart their bests lie, and buttons that
 * move a member to the neighbouring group. Athletes and composite scores are read from the store,
 * while moves go to the grouping session. The card keeps no state of its own.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import { EVENT_UNITS, isBallEvent } from '../../../catalogue/sports.ts'
import type { Group } from '../../../store/state.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { memberLine, spreadOf } from './groups.ts'
import type { GroupingSession } from './session.ts'

interface GroupCardProps {
  grouping: GroupingSession
  group: Group
  /** From 1. */
  position: number
  /** Stands in for the event of a group that names none. */
  chosenEvent: string
}

export function GroupCard({ grouping, group, position, chosenEvent }: GroupCardProps) {
  const { athletes, groups, groupComposite } = useTrainingStore()
  const event = group.event || chosenEvent
  // Keeps one place per id, undefined where the athlete is not found, because the list below looks
  // members up by position. Filtering here would put names beside the wrong ids.
  const members = group.athleteIds.map((athleteId) => athletes.value.find(({ id }) => id === athleteId))
  // For a ball event the spread is worked out but not shown, as the badge names the grouping by
  // fitness scores instead.
  const { spread, flagged } = spreadOf(members, event)
  // Holds all moves while the session is busy or the user may not edit.
  const frozen = grouping.busy.value || !grouping.mayEdit.value
  // The first group has none above it and the last none below: in group 1 of 3 only the downward
  // buttons can work.
  const moves = [
    { direction: 'up', sign: '↑', words: '移入上一组', atEnd: position === 1 },
    { direction: 'down', sign: '↓', words: '移入下一组', atEnd: position === groups.value.length },
  ] as const

  return (
    <section class="m-block grouping-group">
      <SectionHead title={`第 ${position} 组`}>
        {isBallEvent(event) ? (
          <Badge tone="neutral">体测综合分组</Badge>
        ) : (
          <Badge tone={flagged ? 'bad' : 'neutral'}>
            {`极差 ${spread}${EVENT_UNITS[event] ?? ''}${flagged ? ' 需微调' : ''}`}
          </Badge>
        )}
      </SectionHead>
      <ol class="m-lanes">
        {group.athleteIds.map((athleteId, at) => (
          <li key={athleteId}>
            <span class="m-num">{at + 1}</span>
            <span class="m-grow">{memberLine(members[at], entryOf(groupComposite.value, athleteId))}</span>
            {moves.map(({ direction, sign, words, atEnd }) => (
              <button
                key={direction}
                type="button"
                class="m-btn small ghost"
                aria-label={`${members[at]?.name ?? ''}${words}`}
                disabled={frozen || atEnd || !members[at]}
                onClick={() => grouping.move(group.id, athleteId, direction)}
              >
                {sign}
              </button>
            ))}
          </li>
        ))}
      </ol>
    </section>
  )
}
