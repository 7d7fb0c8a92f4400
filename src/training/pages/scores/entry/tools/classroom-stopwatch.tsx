import { useLayoutEffect, useRef } from 'preact/hooks'
import { attempt } from '../../../../../kit/attempt.ts'
import { LapDock } from '../../../../../pe/m/timing/lap-button/dock.tsx'
import {
  type OpenTiming,
  ownTiming,
  type StopwatchState,
} from '../../../../../pe/m/timing/stopwatch/record.ts'
import { openTiming, PE_SW, unmountStopwatch } from '../../../../../pe/m/timing/stopwatch/stopwatch.ts'
import type { RecordHandoff } from '../../../../records/handoff.ts'
import { useNewest } from '../../../../runtime/page/life.ts'

export interface ClassroomStopwatchProps {
  handoff: RecordHandoff
  userId: string
  eventLabel: string
  teamName: string
  onLap: (ms: number, lapId: string) => void
  /** Fails in words for the coach where no new timing may begin. */
  beforeStart: () => void
}

/** The phone's one stopwatch, timing for this team, session and item. Taken off the page, a timing runs on. */
export function ClassroomStopwatchAdapter({
  handoff,
  userId,
  eventLabel,
  teamName,
  onLap,
  beforeStart,
}: ClassroomStopwatchProps) {
  const host = useRef<HTMLDivElement>(null)
  const newest = useNewest({ onLap, beforeStart })
  const { key, businessContext } = namesOf(handoff)

  useLayoutEffect(() => {
    const element = host.current
    if (!element) return undefined
    PE_SW.mount(element, {
      ...originOf(handoff, userId),
      label: eventLabel || handoff.event,
      context: teamName || '训练记录',
      matchBusinessContext: true,
      simpleRing: true,
      confirmStop: true,
      onLap: (ms, _state, lap) => newest.current.onLap(ms, String(lap.at || ms)),
      beforeStart() {
        newest.current.beforeStart()
        return undefined
      },
    })
    return () => unmountStopwatch(element)
  }, [key, businessContext, userId])

  return <div ref={host} />
}

/** Keeps a place for the floating lap button while this timing runs. In a foot, it covers nothing that scrolls. */
export function LapButtonPlace({ handoff }: { handoff: RecordHandoff }) {
  const timing = timingIn(openTiming.value, handoff)
  return timing?.running ? <LapDock laps={timing.laps.length} /> : null
}

/**
 * Ends this very timing if it has taken finishes and is paused: left open, it would keep other teams and the classes
 * from timing.
 */
export function endPausedTiming(handoff: RecordHandoff, userId: string): void {
  const host = document.createElement('div')
  // The stopwatch ends only what it is mounted for, and the finishes may be those of another session.
  PE_SW.mount(host, originOf(handoff, userId))
  // The scores are safe, whatever becomes of the clock.
  const timing = timingIn(PE_SW.running(), handoff)
  if (timing?.running === false && timing.laps.length > 0) attempt(() => PE_SW.stop())
  unmountStopwatch(host)
}

function timingIn(state: StopwatchState | null, handoff: RecordHandoff): OpenTiming | undefined {
  const { key, businessContext } = namesOf(handoff)
  const timing = ownTiming(state)
  return timing?.key === key && timing.businessContext === businessContext ? timing : undefined
}

const originOf = (handoff: RecordHandoff, userId: string) => ({
  ...namesOf(handoff),
  owner: JSON.stringify([userId, handoff.schoolId, handoff.teamId ?? '-']),
  formContext: `training:records:${handoff.sessionId}`,
})

const namesOf = ({ schoolId, teamId, sessionId, sport, event }: RecordHandoff) => ({
  key: `training:records:${schoolId}:${teamId ?? '-'}:${sessionId}`,
  businessContext: JSON.stringify({ sport, event, teamId, sessionId }),
})
