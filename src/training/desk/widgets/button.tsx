/*
 * Draws the desk's button from a label and a click handler, with an optional icon and a style
 * taken from `kind`.
 */
import { Icon } from '../../../kit/ui/icon.tsx'
import type { IconName } from '../../../kit/ui/icon-names.ts'

export interface DeskAction {
  label: string
  /**
   * Whatever it returns is discarded, so an async handler has to deal with its own failures.
   */
  onClick: () => unknown
}

export interface DeskButtonProps extends DeskAction {
  icon?: IconName | undefined
  kind?: 'default' | 'primary' | 'ghost' | 'danger'
  disabled?: boolean
}

export const DeskButton = ({ label, icon, onClick, kind = 'default', disabled = false }: DeskButtonProps) => (
  <button type="button" class={`desk-button ${kind}`} disabled={disabled} onClick={() => void onClick()}>
    {icon && <Icon name={icon} />}
    {label}
  </button>
)
