import type { ComponentChildren } from 'preact'
import { Icon } from '../icon.tsx'

export interface PageHeaderProps {
  title: string
  subtitle?: string | undefined
  back?: { href: string; label: string } | undefined
  /** Stands at the right: as a rule the state pill. */
  children?: ComponentChildren
}

/** The bar that stays on top of a page: the way back, the title, the state. */
export const PageHeader = ({ title, subtitle, back, children }: PageHeaderProps) => (
  <header class="m-top">
    {back && (
      <a class="m-back" href={back.href} aria-label={back.label}>
        <Icon name="chevron_left" />
      </a>
    )}
    <h1 class="m-title">
      {title}
      {subtitle && <small>{subtitle}</small>}
    </h1>
    {children}
  </header>
)

export interface StatePillProps {
  /** `ok` all is well, `warn` waits for a check, `bad` does not work; nothing: neutral. */
  tone?: 'ok' | 'warn' | 'bad' | undefined
  id?: string | undefined
  children: string
}

/** One short word on how the connection stands. */
export const StatePill = ({ tone, id, children }: StatePillProps) => (
  <span class={tone ? `m-state ${tone}` : 'm-state'} id={id}>
    {children}
  </span>
)
