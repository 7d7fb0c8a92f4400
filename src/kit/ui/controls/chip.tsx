import type { ComponentChildren } from 'preact'
import { useLayoutEffect, useRef } from 'preact/hooks'
import './chip.css'
import { bringIn, markMore } from './rail.ts'

export interface ChipProps {
  chosen: boolean
  disabled?: boolean | undefined
  onPress: () => void
  children: ComponentChildren
}

/** One of several things to choose from. */
export const Chip = ({ chosen, disabled, onPress, children }: ChipProps) => (
  <button type="button" class="m-chip" aria-pressed={chosen} disabled={disabled} onClick={onPress}>
    {children}
  </button>
)

/** Chips in one row that scrolls sideways; a newly chosen one comes into view. `label` says what is chosen. */
export function ChipRail({ label, children }: { label: string; children: ComponentChildren }) {
  const rail = useRef<HTMLDivElement>(null)
  const shown = useRef<Element | null>(null)

  useLayoutEffect(() => {
    const row = rail.current
    if (!row) return undefined
    // It tells the size at first too, once all of the page is drawn: measured now, the page would be laid out twice.
    const watch = new ResizeObserver(() => {
      const chosen = row.querySelector('[aria-pressed="true"]')
      if (chosen && chosen !== shown.current) bringIn(row, chosen)
      shown.current = chosen
      markMore(row)
    })
    watch.observe(row)
    return () => watch.disconnect()
  })

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and widths of its own
    <div
      class="m-rail"
      role="group"
      aria-label={label}
      ref={rail}
      onScroll={(event) => markMore(event.currentTarget)}
    >
      {children}
    </div>
  )
}
