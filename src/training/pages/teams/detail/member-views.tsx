/*
 * Draws a team's members in two ways: as cards with editing controls, and grouped by position with
 * the bests that matter there. Labels, badges, groups and bests are derived in the members module,
 * and each tap is handed to the session. Nothing is kept here, so a change shows once the session
 * has loaded the team again.
 */
import { Chip, ChipRail } from '../../../../kit/ui/controls/chip.tsx'
import { SectionHead } from '../../../../kit/ui/layout/section-head.tsx'
import { Badge } from '../../../../kit/ui/status/badge.tsx'
import type { TeamMember } from '../../../api/endpoints/teams.ts'
import { classLabel } from '../../../catalogue/class-labels.ts'
import { useTrainingStore } from '../../../use-training.ts'
import { byPosition, jerseyOf, mainEventLabel, metricOf, positionsOf, statusBadgeOf } from './members.ts'
import type { TeamSession, TeamWithMembers } from './session.ts'

interface ListProps {
  team: TeamWithMembers
  session: TeamSession
  mayEdit: boolean
}

export const MemberList = (props: ListProps) => (
  <ul class="m-lanes">
    {props.team.members.map((member) => (
      <MemberCard key={member.athleteId} member={member} {...props} />
    ))}
  </ul>
)

/**
 * The controls need `mayEdit`, and the chips also need a sport with named positions. For a sport
 * without them, such as track, the jersey chip is left out too, and removing is the one control.
 */
function MemberCard({ member, team, session, mayEdit }: ListProps & { member: TeamMember }) {
  const positions = positionsOf(team.sport)
  const status = statusBadgeOf(member)
  // An empty text means no number: the badge is left out and the chip reads 球衣号 instead of, say,
  // #7.
  const jersey = jerseyOf(member)
  return (
    <li class="team-member">
      <Jersey member={member} />
      <div class="m-grow">
        <p class="team-badges">
          <b>{member.name}</b>
          <Badge tone={status.tone}>{status.label}</Badge>
          {member.position && <Badge>{member.position}</Badge>}
          {jersey && <Badge tone="neutral">{`#${jersey}`}</Badge>}
        </p>
        <small>{`${classLabel(member)} · ${mainEventLabel(member)}`}</small>
      </div>
      {mayEdit && (
        <button
          type="button"
          class="m-link training-takes-away"
          aria-label={`移出${member.name}`}
          onClick={() => session.remove(member)}
        >
          移出
        </button>
      )}
      {mayEdit && positions.length > 0 && (
        <ChipRail label={`${member.name}的位置与球衣号`}>
          <Chip chosen={false} onPress={() => session.openJersey(member)}>
            {jersey ? `#${jersey}` : '球衣号'}
          </Chip>
          {positions.map((position) => (
            <Chip
              key={position}
              chosen={position === member.position}
              onPress={() => session.togglePosition(member, position)}
            >
              {position}
            </Chip>
          ))}
        </ChipRail>
      )}
    </li>
  )
}

export function PositionView({ team }: { team: TeamWithMembers }) {
  // The position view takes the bests from the store's athletes and not from the members. The map
  // saves a search through all athletes for each member; one who is not in the store gets
  // undefined, which reads as no data.
  const bests = new Map(useTrainingStore().athletes.value.map(({ id, eventPbs }) => [id, eventPbs]))
  return (
    <>
      {byPosition(team.members).map(({ position, members }) => (
        <section key={position} class="m-block">
          <SectionHead title={position}>
            <span class="m-muted">{`${members.length} 人`}</span>
          </SectionHead>
          <ul class="m-lanes">
            {members.map((member) => (
              <li key={member.athleteId}>
                <Jersey member={member} />
                <b class="m-grow">{member.name}</b>
                <small class="team-metric">{metricOf(team.sport, member, bests.get(member.athleteId))}</small>
              </li>
            ))}
          </ul>
        </section>
      ))}
    </>
  )
}

/**
 * The number, or else the first character of the name, such as 张 for 张三. Spreading splits by code
 * points, so a rare character that takes two UTF-16 units is not cut in half. Screen readers skip
 * it, as the name stands beside it as text.
 */
function Jersey({ member }: { member: TeamMember }) {
  const jersey = jerseyOf(member)
  return (
    <span class={jersey ? 'team-jersey numbered m-num' : 'team-jersey'} aria-hidden="true">
      {jersey || [...member.name][0]}
    </span>
  )
}
