/*
 * Draws each filter that has options as a labelled row of chips. It holds no choice itself: a
 * press hands back the picks stored with that option. The visible label is hidden from screen
 * readers because the rail already carries it.
 */
import { Chip, ChipRail } from '../../../../../kit/ui/controls/chip.tsx'
import type { Filter, Picks } from '../filters.ts'

export const FilterRows = ({
  filters,
  onPick,
}: {
  filters: readonly Filter[]
  onPick(picks: Picks): void
}) => (
  <>
    {filters
      .filter(({ options }) => options.length > 0)
      .map(({ label, options }) => (
        <div key={label} class="an-filter">
          <span class="m-muted" aria-hidden="true">
            {label}
          </span>
          <ChipRail label={label}>
            {options.map((option, at) => (
              <Chip key={at} chosen={option.chosen} onPress={() => onPick(option.picks)}>
                {option.label}
              </Chip>
            ))}
          </ChipRail>
        </div>
      ))}
  </>
)
