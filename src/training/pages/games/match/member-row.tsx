/*
 * Draws one member of a match with a single action and, depending on the tab, the recorded counts
 * or a bar for the share of play time. Who is on court comes from the court's signal and not from
 * the match, so a substitution shows without a new read of the match.
 */
import { Avatar } from '../../../../kit/ui/avatar.tsx'
import { Button } from '../../../../kit/ui/controls/button.tsx'
import type { MatchMember, MatchRecord } from '../../../api/endpoints/matches.ts'
import { statLabel } from '../stat-labels.ts'
import { memberLine, playShare } from './box-score.ts'
import type { MatchSession } from './session.ts'

interface MemberRowProps {
  match: MatchRecord
  session: MatchSession
  member: MatchMember
  tab: 'stats' | 'time'
  onRecord(): void
}

export function MemberRow({ match, session, member, tab, onRecord }: MemberRowProps) {
  const { athleteId, name, side, stats } = member
  const playing = session.court.onCourt.value.has(athleteId)
  // Stats may be missing altogether, and a count of 0 is left out.
  const counted = Object.entries(stats ?? {}).filter(([, count]) => count > 0)
  // One tab records data, the other sends the member on or takes them off. Either button shows
  // only while the match is live and has stat keys, so without such keys there is no substitution
  // button either.
  const action =
    tab === 'stats' ? (
      <Button look="small ghost" onPress={onRecord}>
        记数据
      </Button>
    ) : (
      <Button look={playing ? 'small' : 'small ghost'} onPress={() => session.substitute(athleteId)}>
        {playing ? '换下' : '上场'}
      </Button>
    )

  return (
    <li class={playing ? 'match-member playing' : 'match-member'} data-side={side}>
      <Avatar name={name} />
      <span class="m-grow">
        <b>{name}</b>
        <small>{memberLine(member)}</small>
      </span>
      {match.status === 'live' ? (
        Boolean(match.statKeys?.length) && action
      ) : (
        <span class="m-muted">已结束</span>
      )}
      {tab === 'stats' && counted.length > 0 && (
        <span class="match-counts">
          {counted.map(([key, count]) => (
            <small key={key}>{`${statLabel(key)} ${count}`}</small>
          ))}
        </span>
      )}
      {tab === 'time' && (
        <span class="match-share">
          <i style={{ inlineSize: `${playShare(match, member)}%` }} />
        </span>
      )}
    </li>
  )
}
