import { Icon } from './icon.tsx'
import type { IconName } from './icon-names.ts'
import './tab-bar.css'

export interface Tab {
  id: string
  label: string
  icon: IconName
}

export interface TabBarProps {
  label: string
  tabs: readonly Tab[]
  /** The tab that is shown; none is marked when it is not among `tabs`. */
  current: string
  onSelect: (id: string) => void
}

/** The bar at the foot of the home page that switches between its panels. */
export const TabBar = ({ label, tabs, current, onSelect }: TabBarProps) => (
  <nav class="m-tabs" aria-label={label}>
    {tabs.map(({ id, label, icon }) => (
      <button
        key={id}
        type="button"
        data-tab={id}
        aria-current={id === current ? 'page' : undefined}
        onClick={() => onSelect(id)}
      >
        <Icon name={icon} />
        {label}
      </button>
    ))}
  </nav>
)
