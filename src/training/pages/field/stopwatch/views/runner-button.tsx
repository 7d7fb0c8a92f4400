/*
 * Draws one runner's button and reports the instant of first contact rather than that of the later
 * click. Pointer-down only feeds the tap reader; the click that follows asks it for the instant
 * and hands that to onPress.
 */
import { useMemo } from 'preact/hooks'
import { createTapReader } from '../../../../../pe/m/timing/tap-instant.ts'
import { useTraining } from '../../../../use-training.ts'
import type { Runner } from '../roster.ts'

interface RunnerButtonProps {
  name: string
  note: string
  disabled?: boolean
  /** Hears the instant of the finger's first contact; a finger that scrolls presses nothing. */
  onPress(at: number): void
}

/** Tells namesakes apart. */
export const runnerNote = ({ id, className }: Runner): string => `${className || '未分班'} · ${id.slice(-6)}`

export function RunnerButton({ name, note, disabled, onPress }: RunnerButtonProps) {
  const { clock } = useTraining().env
  // Kept across renders, because a redraw may fall between a touch and the click that belongs to
  // it.
  const taps = useMemo(() => createTapReader(clock), [clock])
  return (
    <button
      type="button"
      aria-label={`${name} · ${note}`}
      disabled={disabled}
      onPointerDown={taps.touched}
      onClick={(event) => onPress(taps.pressed(event).w)}
    >
      <b>{name}</b>
      <small>{note}</small>
    </button>
  )
}
