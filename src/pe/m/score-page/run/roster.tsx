import { useLayoutEffect, useRef } from 'preact/hooks'
import type { RunRosterAdapter } from '../../timing/run-roster/adapter.ts'
import type { RunRosterHandle } from '../../timing/run-roster/panel.tsx'
import { PE_RUN_ROSTER } from '../../timing/run-roster/run-roster.ts'
import { readHeat } from '../../timing/run-roster/view.ts'

export interface RunRosterProps {
  /** It may be a new object with each drawing. The roster follows the signals that its members read with `.value`. */
  adapter: RunRosterAdapter
  /** Gets the roster's handle, for a page that changes the rows itself and has to `clearHistory`. */
  handle?: { current: RunRosterHandle | undefined } | undefined
}

/** The times of a heat, and the class to tap in finish order. It stands in a `RunCard`. */
export function RunRoster({ adapter, handle }: RunRosterProps) {
  const host = useRef<HTMLDivElement>(null)
  const panel = useRef<RunRosterHandle>(undefined)
  const lent = Object.assign(useRef({ ...adapter }).current, adapter)
  useLayoutEffect(() => {
    if (host.current) panel.current = PE_RUN_ROSTER.mount(host.current, lent)
    if (handle) handle.current = panel.current
  }, [lent, handle])
  // A refresh takes away the chosen time and the answer to an open sheet: only when there is something new to show.
  const { busy, clearRound, submit } = adapter
  const shown = JSON.stringify([readHeat(adapter), busy?.(), clearRound?.count(), submit?.label()])
  const drawn = useRef(shown)
  useLayoutEffect(() => {
    if (drawn.current !== shown) panel.current?.refresh()
    drawn.current = shown
  }, [shown])
  return <div id="run-roster" ref={host} />
}
