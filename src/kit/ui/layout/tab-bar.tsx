import { Icon } from '../icon.tsx'
import type { IconName } from '../icon-names.ts'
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
  /** A class by which others find the bar; its parts get the same with `-button` and `-icon`. */
  mark?: string | undefined
}

/** The bar at the foot of the home page that switches between its panels. */
export const TabBar = ({ label, tabs, current, onSelect, mark }: TabBarProps) => (
  <nav class={mark ? `m-tabs ${mark}` : 'm-tabs'} aria-label={label}>
    {tabs.map(({ id, label, icon }) => (
      <button
        key={id}
        type="button"
        class={mark && `${mark}-button${id === current ? ' on' : ''}`}
        data-tab={id}
        aria-current={id === current ? 'page' : undefined}
        disabled={!onSelect}
        onClick={onSelect && (() => onSelect(id))}
      >
        <Icon name={icon} mark={mark && `${mark}-icon`} />
        {label}
      </button>
    ))}
  </nav>
)
