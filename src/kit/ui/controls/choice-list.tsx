import type { ComponentChildren } from 'preact'
import './field.css'

export interface ChoiceListProps {
  label: string
  value: string
  /** The options. */
  children: ComponentChildren
  /** A choice that the page does not take leaves the list as it was. */
  onChoose(value: string): void
  disabled?: boolean | undefined
  /** The list is being opened, whatever will be chosen. */
  onTouch?: (() => void) | undefined
}

/** The phone's own list to choose from. It always shows `value`. */
export const ChoiceList = ({ label, value, children, onChoose, disabled, onTouch }: ChoiceListProps) => (
  <select
    class="m-input"
    aria-label={label}
    value={value}
    disabled={disabled}
    onPointerDown={onTouch}
    onKeyDown={onTouch}
    onChange={({ currentTarget }) => {
      const chosen = currentTarget.value
      currentTarget.value = value
      onChoose(chosen)
    }}
  >
    {children}
  </select>
)
