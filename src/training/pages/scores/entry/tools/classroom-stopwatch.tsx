import { useLayoutEffect, useRef } from 'preact/hooks'
import { LapDock } from '../../../../../pe/m/timing/lap-button/dock.tsx'
import { openTiming, PE_SW, unmountStopwatch } from '../../../../../pe/m/timing/stopwatch/stopwatch.ts'
import type { RecordHandoff } from '../../../../records/handoff.ts'
import { useNewest } from '../../../../runtime/page/life.ts'

export interface ClassroomStopwatchProps {
  handoff: RecordHandoff
  userId: string
  eventLabel: string
  teamName: string
  onLap: (ms: number, lapId: string) => void
}

/** The phone's one stopwatch, timing for this team, session and item. Taken off the page, a timing runs on. */
export function ClassroomStopwatchAdapter({
  handoff,
  userId,
  eventLabel,
  teamName,
  onLap,
}: ClassroomStopwatchProps) {
  const { schoolId, teamId, sessionId, event } = handoff
  const host = useRef<HTMLDivElement>(null)
  const newestOnLap = useNewest(onLap)
  const { key, businessContext } = timingNames(handoff)

  useLayoutEffect(() => {
    const element = host.current
    if (!element) return undefined
    PE_SW.mount(element, {
      label: eventLabel || event,
      key,
      context: teamName || '训练记录',
      businessContext,
      matchBusinessContext: true,
      simpleRing: true,
      confirmStop: true,
      owner: JSON.stringify([userId, schoolId, teamId ?? '-']),
      formContext: `training:records:${sessionId}`,
      onLap: (ms, _state, lap) => newestOnLap.current(ms, String(lap.at || ms)),
    })
    return () => unmountStopwatch(element)
  }, [key, businessContext, userId])

  return <div ref={host} />
}

/** Keeps a place for the floating lap button while this timing runs. In a foot, it covers nothing that scrolls. */
export function LapButtonPlace({ handoff }: { handoff: RecordHandoff }) {
  const timing = openTiming.value
  const { key, businessContext } = timingNames(handoff)
  const runsHere = timing?.running && timing.key === key && timing.businessContext === businessContext
  return runsHere ? <LapDock laps={timing.laps.length} /> : null
}

const timingNames = ({ schoolId, teamId, sessionId, sport, event }: RecordHandoff) => ({
  key: `training:records:${schoolId}:${teamId ?? '-'}:${sessionId}`,
  businessContext: JSON.stringify({ sport, event, teamId, sessionId }),
})
