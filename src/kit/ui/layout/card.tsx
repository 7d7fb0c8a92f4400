import type { ComponentChildren } from 'preact'
import { Icon } from '../icon.tsx'
import type { IconName } from '../icon-names.ts'

export interface CardProps {
  title: string
  /** Line in small type under the title. */
  note?: string | undefined
  icon?: IconName | undefined
  /** Stands at the end of the title's line: a badge, a figure. */
  aside?: ComponentChildren
  children?: ComponentChildren
}

/** One matter with what can be done about it. */
export const Card = ({ title, note, icon, aside, children }: CardProps) => (
  <section class="m-card">
    <div class="m-row">
      {icon && <Icon name={icon} />}
      <div class="m-grow">
        <h2>{title}</h2>
        {note && <small>{note}</small>}
      </div>
      {aside}
    </div>
    {children}
  </section>
)
