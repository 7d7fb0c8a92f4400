import { entryOf } from '../../../kit/plain-data.ts'
import { sportPositions } from '../../catalogue/sport-positions.ts'
import { Icon } from '../icon.tsx'
import './team.css'

/** A team's sport as a round sign; a pale one where there is no team. */
export const SportBadge = ({ sport }: { sport: string | undefined }) => (
  <span class="training-sport">
    <Icon
      name={entryOf(sportPositions, sport ?? '')?.icon ?? 'group_work'}
      size={18}
      color={sport === undefined ? 'var(--ink-2)' : 'var(--track)'}
    />
  </span>
)
