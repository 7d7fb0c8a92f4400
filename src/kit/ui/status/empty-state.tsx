import type { ComponentChildren } from 'preact'
import { Icon } from '../icon.tsx'
import type { IconName } from '../icon-names.ts'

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
  /** Which state it is, for scripts and scenarios. */
  kind?: string | undefined
  /** Good to know, but nothing that must be read out at once. */
  calm?: boolean | undefined
  /** The next steps: buttons, the main one first. */
  children?: ComponentChildren
}

/** A page that cannot go on yet: what is missing and the ways to get it. */
export const BlockedState = ({ title, message, icon, kind, calm, children }: BlockedStateProps) => (
  <div class="se-empty" role={calm ? 'status' : 'alert'} data-se-empty={kind}>
    {icon && <Icon name={icon} />}
    <h2>{title}</h2>
    {message && <p>{message}</p>}
    {children}
  </div>
)
