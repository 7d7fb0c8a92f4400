import { type ReadonlySignal, signal } from '@preact/signals'
import type { StopwatchState } from '../../../timing/stopwatch/record.ts'

/** The stopwatch is loaded only where something is timed. */
export interface StopwatchLink {
  /** A timing of this teacher is open, wherever it was started. */
  isOpen(): boolean
  /** Of any open timing; `unknown` until the stopwatch is there to tell. */
  readonly phase: ReadonlySignal<'none' | 'running' | 'paused' | 'unknown'>
  /** Called once the stopwatch is there; `changed` then looks at it again. */
  connect(running: () => Timing | null): void
  changed(): void
}

type Timing = Pick<StopwatchState, 'foreignScope' | 'running'>

/** `mayBeOpen`: something in the storage looks like a timing. */
export function linkStopwatch(mayBeOpen: boolean): StopwatchLink {
  const phase = signal<StopwatchLink['phase']['value']>(mayBeOpen ? 'unknown' : 'none')
  let read: (() => Timing | null) | undefined
  const link: StopwatchLink = {
    phase,
    isOpen() {
      const timing = read?.()
      return read ? !!timing && !timing.foreignScope : mayBeOpen
    },
    connect(running) {
      read = running
      link.changed()
    },
    changed() {
      const timing = read?.()
      phase.value = timing ? (timing.running ? 'running' : 'paused') : 'none'
    },
  }
  return link
}
