/*
 * Shows an account's state as one card: its tone sets both the section's class and the icon, and
 * its facts fill a list that is hidden when empty.
 */
import { Icon } from '../../../../../kit/ui/icon.tsx'
import type { AccountView } from '../view.ts'

const SIGNS = { good: 'check_circle', error: 'report', waiting: 'radio_button_unchecked' } as const

/**
 * Fact names serve as keys, so they must differ within one view.
 */
export const StatusCard = ({ view: { tone, title, detail, facts } }: { view: AccountView }) => (
  <section class={`m-card account-status ${tone}`} id="status-card">
    <div class="m-row">
      <Icon name={SIGNS[tone]} />
      <div class="m-grow" role="status">
        <h2 id="status-title">{title}</h2>
        <small id="status-detail">{detail}</small>
      </div>
    </div>
    <dl id="account-facts" hidden={facts.length === 0}>
      {facts.map(([name, value]) => (
        <div key={name}>
          <dt>{name}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  </section>
)
