/*
 * Draws a single-choice row of chips that keeps no state: the caller passes the chosen key and
 * gets the pressed one back through `onChoose`.
 */
import { Chip } from '../../../kit/ui/controls/chip.tsx'

export interface ChoiceChipsProps {
  options: readonly { key: string; label: string }[]
  chosen: string
  onChoose: (key: string) => void
}

/** One chip an option, for a `ChipRail`. */
export const ChoiceChips = ({ options, chosen, onChoose }: ChoiceChipsProps) => (
  <>
    {options.map(({ key, label }) => (
      <Chip key={key} chosen={key === chosen} onPress={() => onChoose(key)}>
        {label}
      </Chip>
    ))}
  </>
)
