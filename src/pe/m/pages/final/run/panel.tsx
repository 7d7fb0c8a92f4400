/*
 * Puts the session's heat on the screen. The stopwatch card holds the run roster, which edits laps
 * through the heat's adapter and gets a hand-in action added here; the rope cue instead works from
 * the item and a context string.
 */
import { useComputed } from '@preact/signals'
import { useRef, useState } from 'preact/hooks'
import { TextButton } from '../../../../../kit/ui/controls/button.tsx'
import { HeatCard } from '../../../score-page/heat/card.tsx'
import { submitText } from '../../../score-page/heat/roster.ts'
import { timingSource } from '../../../score-page/heat/timing-key.ts'
import { RopeCue } from '../../../score-page/run/rope-cue.tsx'
import { RunRoster } from '../../../score-page/run/roster.tsx'
import type { RunRosterHandle } from '../../../timing/run-roster/panel.tsx'
import { boundLaps } from '../../../timing/run-roster/round.ts'
import type { SessionProps } from '../session.ts'
import { isGraded } from '../work/exams.ts'

/** The stopwatch, and under it the class. Until a round or a group needs it, that leaves its room to the keys. */
export function RunPanel({ session }: SessionProps) {
  const { heat, book } = session
  const label = book.item.value.name || '期末项目'
  const [isAskedFor, setAskedFor] = useState(false)
  // Laps or a group run force the list open and hide the button. As one derived yes or no, it
  // redraws this panel when the answer flips, not at each lap.
  const isNeeded = useComputed(
    () => heat.laps.value.length > 0 || book.sheet.value.runGroup?.mode === 'grp',
  ).value
  return (
    <HeatCard timed={session.timed.value} label={label} heat={heat} ready={() => !session.stopped.peek()}>
      {!isNeeded && (
        <TextButton onPress={() => setAskedFor(!isAskedFor)}>
          {isAskedFor ? '收起名单' : '分组跑或补录时间'}
        </TextButton>
      )}
      {(isNeeded || isAskedFor) && <Runners session={session} />}
    </HeatCard>
  )
}

function Runners({ session: { heat } }: SessionProps) {
  const handle = useRef<RunRosterHandle>(undefined)
  const bound = boundLaps(heat.laps.value).length
  const submit = {
    label: () => (bound > 0 ? submitText(bound) : ''),
    run() {
      // The roster's history goes only with a successful hand-in; after a refusal the laps are
      // still in the sheet.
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
    // A string compares by content, so the cue sees a new context only when the timing source or
    // the date differs; an array would be new at each computation.
    return applies ? JSON.stringify([timingSource(session.timed.value), book.sheet.value.date]) : ''
  })
  return <RopeCue item={book.item.value.name} context={context.value} field="raw" />
}
