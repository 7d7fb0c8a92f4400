import type { ComponentChildren } from 'preact'
import { Icon } from './icon.tsx'
import type { IconName } from './icon-names.ts'

/** A list with nothing in it yet, and how something gets there. */
export const EmptyState = ({
  icon,
  title,
  hint,
}: {
  icon: IconName
  title: string
  hint?: string | undefined
}) => (
  <div class="m-empty">
    <span class="m-empty-art">
      <Icon name={icon} />
    </span>
    <b>{title}</b>
    {hint && <small>{hint}</small>}
  </div>
)

export interface BlockedStateProps {
  title: string
  message?: string | undefined
  icon?: IconName | undefined
  /** The next steps: buttons, the main one first. */
  children?: ComponentChildren
}

/** A page that cannot go on yet: what is missing and the ways to get it. */
export const BlockedState = ({ title, message, icon, children }: BlockedStateProps) => (
  <div class="se-empty" role="alert">
    {icon && <Icon name={icon} />}
    <h2>{title}</h2>
    {message && <p>{message}</p>}
    {children}
  </div>
)
