import type { ComponentChildren } from 'preact'

export interface TickBoxProps {
  ticked: boolean
  onTick: (ticked: boolean) => void
  disabled?: boolean | undefined
  children: ComponentChildren
}

/** A statement that the teacher agrees to, or one thing of several to pick. */
export const TickBox = ({ ticked, onTick, disabled, children }: TickBoxProps) => (
  <label class="tick">
    <input
      type="checkbox"
      checked={ticked}
      disabled={disabled}
      onChange={(event) => onTick(event.currentTarget.checked)}
    />
    <span>{children}</span>
  </label>
)
