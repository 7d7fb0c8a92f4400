import type { QueueSummaryRow } from '../../hub/records.ts'

/** What is read of a record that the phone still holds; rows of other versions may lack any of it. */
export type FollowUpRow = { [Member in keyof QueueSummaryRow]?: unknown }

/** `teacher` must look at them; `background` are on their way and need nobody. */
export function splitByWho<Row extends FollowUpRow>(
  rows: readonly (Row | null | undefined)[] | null | undefined,
): { teacher: Row[]; background: Row[] } {
  const open = (Array.isArray(rows) ? rows : []).filter((row) => row && row.state !== 'committed')
  const moves = ({ state }: Row) => state === 'queued' || state === 'received'
  return { teacher: open.filter((row) => !moves(row)), background: open.filter(moves) }
}
