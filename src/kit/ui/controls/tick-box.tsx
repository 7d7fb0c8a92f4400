import type { ComponentChildren } from 'preact'
import './tick-box.css'

export interface TickBoxProps {
  /** Without these two the box keeps its own state, and its form reads it by `name` and `value`. */
  ticked?: boolean | undefined
  onTick?: ((ticked: boolean) => void) | undefined
  name?: string | undefined
  value?: string | undefined
  disabled?: boolean | undefined
  children: ComponentChildren
}

/** A statement that the teacher agrees to, or one thing of several to pick. */
export const TickBox = ({ ticked, onTick, name, value = 'on', disabled, children }: TickBoxProps) => (
  <label class="tick">
    <input
      type="checkbox"
      name={name}
      value={value}
      checked={ticked}
      disabled={disabled}
      onChange={(event) => onTick?.(event.currentTarget.checked)}
    />
    <span>{children}</span>
  </label>
)
