/*
 * Offers sports as a row of chips with icon and label. The choice lives with the caller: `chosen`
 * marks a chip, and a press only reports its sport through `onChoose`.
 */
import { Chip, ChipRail } from '../../kit/ui/controls/chip.tsx'
import { sportPositions } from '../catalogue/sport-positions.ts'
import { SPORT_LABELS, type SportKey } from '../catalogue/sports.ts'
import { Icon } from './icon.tsx'

interface SportChipsProps<Sport> {
  sports: readonly Sport[]
  chosen: Sport
  /** The sport's own sign unless given. */
  iconOf?: (sport: Sport) => string
  onChoose: (sport: Sport) => void
}

/**
 * The type parameter keeps the caller's own subset of sports, so `onChoose` and `iconOf` receive
 * no wider type than `sports` holds.
 */
export function SportChips<Sport extends SportKey>({
  sports,
  chosen,
  iconOf,
  onChoose,
}: SportChipsProps<Sport>) {
  return (
    <ChipRail label="运动项目">
      {sports.map((sport) => (
        <Chip key={sport} chosen={sport === chosen} onPress={() => onChoose(sport)}>
          <span class="m-row">
            <Icon name={iconOf?.(sport) ?? sportPositions[sport].icon} size={18} color="currentColor" />
            {SPORT_LABELS[sport]}
          </span>
        </Chip>
      ))}
    </ChipRail>
  )
}
