import { Icon } from '../../../kit/ui/icon.tsx'
import type { IconName } from '../../../kit/ui/icon-names.ts'

export interface EntryRowProps {
  icon: IconName
  title: string
  note: string
  /** Without it the row is there to be read. */
  onPress?: (() => void) | undefined
}

/** A way on from a panel: what it is called, and what it is for. Rows stand in an element of class `m-lanes`. */
export function EntryRow({ icon, title, note, onPress }: EntryRowProps) {
  const inside = (
    <>
      <Icon name={icon} />
      <span class="m-grow">
        <b>{title}</b>
        <small>{note}</small>
      </span>
    </>
  )
  if (!onPress) return <div>{inside}</div>
  return (
    <button type="button" onClick={onPress}>
      {inside}
      <span aria-hidden="true">›</span>
    </button>
  )
}
