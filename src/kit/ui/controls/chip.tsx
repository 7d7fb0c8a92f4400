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
    if (!rail.current) return undefined
    const row = rail.current
    const watch = new ResizeObserver(() => markMore(row))
    watch.observe(row)
    return () => watch.disconnect()
  }, [])
  useLayoutEffect(() => {
    const row = rail.current
    if (!row) return
    const chosen = row.querySelector('[aria-pressed="true"]')
    if (chosen && chosen !== shown.current) bringIn(row, chosen)
    shown.current = chosen
    markMore(row)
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
