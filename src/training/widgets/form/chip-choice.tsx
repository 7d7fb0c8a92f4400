import type { ComponentChildren } from 'preact'
import { Chip, ChipRail } from '../../../kit/ui/controls/chip.tsx'
import './form.css'

export interface ChipChoiceProps<Value> {
  /** What is chosen, for screen readers. */
  label: string
  options: readonly { value: Value; label: ComponentChildren }[]
  /** One value, or all that are chosen. */
  chosen: Value | readonly Value[]
  /** One row that scrolls sideways, or so many columns. Without it the chips wrap. */
  layout?: 'rail' | 3 | 4
  onChoose: (value: Value) => void
}

export function ChipChoice<Value extends string>(props: ChipChoiceProps<Value>) {
  const { label, options, chosen, layout, onChoose } = props
  const marked: readonly unknown[] = [chosen].flat()
  const chips = options.map(({ value, label: words }) => (
    <Chip key={value} chosen={marked.includes(value)} onPress={() => onChoose(value)}>
      {words}
    </Chip>
  ))
  if (layout === 'rail') return <ChipRail label={label}>{chips}</ChipRail>
  return (
    <fieldset class="training-chips" aria-label={label} data-columns={layout}>
      {chips}
    </fieldset>
  )
}

/** Options that are their own words. */
export const plainOptions = (values: readonly string[]) => values.map((value) => ({ value, label: value }))
