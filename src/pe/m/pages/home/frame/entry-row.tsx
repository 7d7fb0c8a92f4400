import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import { ListRow } from '../../../../../kit/ui/layout/list-row.tsx'

export interface EntryRowProps {
  icon: IconName
  title: string
  note: string
  /** Without it the row is there to be read. */
  onPress?: (() => void) | undefined
}

/** A way on from a panel: what it is called, and what it is for. Rows stand in an element of class `m-lanes`. */
export function EntryRow({ title, ...row }: EntryRowProps) {
  return <ListRow {...row} title={<b>{title}</b>} />
}
