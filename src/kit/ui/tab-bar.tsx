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
  /** Without it the tabs are there to be seen, and cannot be pressed yet. */
  onSelect?: ((id: string) => void) | undefined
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
        disabled={!onSelect}
        onClick={onSelect && (() => onSelect(id))}
      >
        <Icon name={icon} />
        {label}
      </button>
    ))}
  </nav>
)
