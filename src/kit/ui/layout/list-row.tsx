import type { ComponentChildren } from 'preact'
import { Icon } from '../icon.tsx'
import type { IconName } from '../icon-names.ts'

export interface ListRowProps {
  title: ComponentChildren
  /** Second line in small type. */
  note?: string | undefined
  icon?: IconName | undefined
  id?: string | undefined
  /** Stands at the end: a figure, a badge, a small action. */
  children?: ComponentChildren
  /** Makes the whole row a button that leads on. */
  onPress?: (() => void) | undefined
}

/** One row of a list; rows stand in an element of class `m-lanes`. */
export function ListRow({ title, note, icon, id, children, onPress }: ListRowProps) {
  const inside = (
    <>
      {icon && <Icon name={icon} />}
      <span class="m-grow">
        {title}
        {note && <small>{note}</small>}
      </span>
      {children}
    </>
  )
  if (!onPress) return <div id={id}>{inside}</div>
  return (
    <button type="button" id={id} onClick={onPress}>
      {inside}
      <span aria-hidden="true">›</span>
    </button>
  )
}
