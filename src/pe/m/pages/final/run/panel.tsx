import { useComputed } from '@preact/signals'
import { useRef } from 'preact/hooks'
import { RunCard } from '../../../score-page/run/card.tsx'
import { RopeCue } from '../../../score-page/run/rope-cue.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import { RUN_HINTS } from '../../../timing/device/volume-keys.ts'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { boundLaps } from '../../../timing/run-roster/round.ts'
import type { SessionProps } from '../session.ts'
import { isGraded } from '../work/exams.ts'

/** The stopwatch, and under it the round that waits for its runners. */
export function RunPanel({ session }: SessionProps) {
  const { heat, book } = session
  const label = book.item.value.name || '期末项目'
  const key = useComputed(session.stopwatchKey).value
  const hasLaps = useComputed(() => heat.laps.value.length > 0).value
  return (
    <RunCard
      stopwatch={{
        key,
        label,
        displayLabel: label,
        context: '全班',
        businessContext: session.stopwatchSource(),
        simpleRing: true,
        beforeStart: heat.beforeStart,
        onLap: heat.lap,
        onStop(ms, _, { laps }) {
          if (!laps?.length) heat.lap(ms)
        },
      }}
      keys={{ hints: RUN_HINTS, ready: () => !session.stopped.peek() }}
    >
      {hasLaps && <Runners session={session} />}
    </RunCard>
  )
}

function Runners({ session: { heat } }: SessionProps) {
  const handle = useRef<RunRosterHandle>(undefined)
  const bound = boundLaps(heat.laps.value).length
  const submit = {
    label: () => (bound > 0 ? `提交本轮 ${bound} 人到电脑` : ''),
    run() {
      if (heat.submitRun()) handle.current?.clearHistory()
    },
  }
  return <RunRoster adapter={{ ...heat.roster(), submit }} handle={handle} />
}

/** One start and one stop for all who skip rope for a minute. */
export function StartCue({ session }: SessionProps) {
  const { book } = session
  const context = useComputed(() => {
    const item = book.item.value
    const applies = item.unit === 'count' && !isGraded(item) && !session.stopped.value
    return applies ? JSON.stringify([session.stopwatchSource(), book.sheet.value.date]) : ''
  })
  return <RopeCue item={book.item.value.name} context={context.value} field="raw" />
}
