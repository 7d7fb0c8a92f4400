import type { ReadonlySignal } from '@preact/signals'
import type { ComponentChildren } from 'preact'
import { RUN_HINTS } from '../../timing/device/volume-keys.ts'
import type { Round } from '../../timing/run-roster/round.ts'
import { ownTiming } from '../../timing/stopwatch/record.ts'
import { PE_SW } from '../../timing/stopwatch/stopwatch.ts'
import { RunCard } from '../run/card.tsx'
import { type Timed, timingKey, timingSource } from './timing-key.ts'

/** What the stopwatch asks of a page and tells it. One timing is one round. */
export interface TimedHeat {
  /** Of the round on the screen. */
  readonly laps: ReadonlySignal<Round>
  /** Why no new timing may start; empty when it may. */
  refusesStart(): string
  lap(ms: number): void
}

interface Props {
  timed: Timed
  label: string
  heat: TimedHeat
  /** The volume keys may start and take laps. */
  ready(): boolean
  children: ComponentChildren
}

/** The stopwatch of an exam page, for the whole class. A timing that ends without a lap has its end as the one. */
export function HeatCard({ timed, label, heat, ready, children }: Props) {
  return (
    <RunCard
      stopwatch={{
        key: timingKey(timed, ownTiming(PE_SW.running()), new URL(location.href)),
        label,
        displayLabel: label,
        businessContext: timingSource(timed),
        context: '全班',
        simpleRing: true,
        beforeStart() {
          const reason = heat.refusesStart()
          if (reason) throw new Error(reason)
          return undefined
        },
        pending: heat.laps,
        onLap: heat.lap,
        onStop(ms, _, { laps }) {
          if (!laps?.length) heat.lap(ms)
        },
      }}
      keys={{ hints: RUN_HINTS, ready }}
    >
      {children}
    </RunCard>
  )
}
