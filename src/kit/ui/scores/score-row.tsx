import type { ComponentChildren } from 'preact'
import './score-row.css'

/** How far a record has come on its way from the phone into the computer. */
export type RecordState = 'local' | 'queued' | 'received' | 'committed' | 'failed' | 'unknown' | 'missing'

/** The words for where a record is, with the sign that goes with them. */
export const StatusWord = ({ state, children }: { state: RecordState; children: string }) => (
  <span class="m-status" data-state={state}>
    {children}
  </span>
)

export interface ScoreRowProps {
  name: string
  /** The student, for scripts that look for the row. */
  uid?: string | undefined
  /** The result as entered; nothing entered shows as a dash. */
  result: string
  unit?: string | undefined
  state: RecordState
  status: string
  /** Small buttons for what can be done with it. */
  children?: ComponentChildren
}

/** One pupil's result and where it is; rows stand in an element of class `m-lanes`. */
export const ScoreRow = ({ name, uid, result, unit, state, status, children }: ScoreRowProps) => (
  <div class="m-score" data-student-uid={uid} data-state={state}>
    <b>{name}</b>
    <span class="m-num">
      {result || '—'} {unit && <small>{unit}</small>}
    </span>
    <StatusWord state={state}>{status}</StatusWord>
    {children && <span class="m-row">{children}</span>}
  </div>
)
