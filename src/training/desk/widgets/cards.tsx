/*
 * Draws the desk's cards, key figures and pills. `Card` and `KpiCard` name their section for
 * screen readers with the same text that they show as heading, and `KpiCard` hands its value to
 * `Figure`, which sets runs of Chinese characters small beside the number.
 */
import type { ComponentChildren } from 'preact'
import { Icon } from '../../../kit/ui/icon.tsx'
import type { IconName } from '../../../kit/ui/icon-names.ts'
import { type DeskAction, DeskButton } from './button.tsx'

export type Tone = 'blue' | 'green' | 'amber' | 'slate'

interface Heading {
  title: string
  note?: string
  action?: DeskAction
}

/**
 * `action` is spread after `kind`, and brings just a label and a handler by its type, so the
 * button stays a ghost.
 */
const SectionTitle = ({ title, note, action }: Heading) => (
  <header class="desk-title">
    <div class="m-grow">
      <h2>{title}</h2>
      {note && <small>{note}</small>}
    </div>
    {action && <DeskButton kind="ghost" {...action} />}
  </header>
)

export const Card = ({ children, ...heading }: Heading & { children: ComponentChildren }) => (
  <section class="desk-card" aria-label={heading.title}>
    <SectionTitle {...heading} />
    {children}
  </section>
)

export interface KpiCardProps {
  label: string
  value: string | number
  note: string
  icon: IconName
  tone?: Tone
}

/**
 * The value becomes text because `Figure` splits it: `12人次` gives `12`, `人次` and an empty end, and
 * the parts at odd places are the small ones.
 */
export const KpiCard = ({ label, value, note, icon, tone = 'blue' }: KpiCardProps) => (
  <section class={`desk-kpi ${tone}`} aria-label={label}>
    <h2>
      <Icon name={icon} />
      {label}
    </h2>
    <Figure>{String(value)}</Figure>
    <small>{note}</small>
  </section>
)

/** A number that speaks first; the words of its unit stand small beside it. */
export const Figure = ({ children }: { children: string }) => (
  <b class="m-num desk-figure">
    {children
      .split(/([\u4e00-\u9fff]+)/)
      .map((part, at) => (at % 2 === 1 ? <small key={at}>{part}</small> : part))}
  </b>
)

export const Pill = ({ tone = 'slate', children }: { tone?: Tone; children: string }) => (
  <span class={`desk-pill ${tone}`}>{children}</span>
)
