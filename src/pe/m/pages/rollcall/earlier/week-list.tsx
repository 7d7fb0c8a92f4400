/*
 * Draws the hub's roll call log for the week, a row for each entry with its day, class and label,
 * up to twelve rows, and draws nothing when the log is empty.
 */
import { SectionHead } from '../../../../../kit/ui/layout/section-head.tsx'
import type { MHub } from '../../../hub/mhub-api.ts'
import type { LogEntry } from '../../../hub/records.ts'
import type { RollCallSession } from '../session.ts'

const MOST_ROWS = 12

/** The roll calls that this phone sent lately, of all classes. */
export function WeekList({ session, hub }: { session: RollCallSession; hub: Pick<MHub, 'weekLog'> }) {
  // Read only to subscribe: `weekLog` is a plain call, so this signal is what makes the list
  // render again and ask for the log anew.
  session.news.value
  const entries = hub.weekLog('rollcall').slice(0, MOST_ROWS)
  if (entries.length === 0) return null
  return (
    <section class="m-block">
      <SectionHead title="本周点名" />
      <div class="m-lanes">
        {entries.map((entry) => (
          <div key={entry.at}>
            <span class="m-num">{dayOf(entry)}</span>
            <span class="m-grow">
              {entry.cls || '点名'}
              <small>{entry.label || `${entry.n} 人`}</small>
            </span>
          </div>
        ))}
      </div>
    </section>
  )
}

function dayOf({ day, at }: LogEntry): string {
  // Noon without a zone is local time, so `2024-03-05` gives 3/5 everywhere; the bare date would
  // parse as UTC midnight and give 3/4 west of Greenwich.
  const date = new Date(day ? `${day}T12:00:00` : at)
  return `${date.getMonth() + 1}/${date.getDate()}`
}
