/*
 * Lists the training sessions planned for the page's day from the plans of the current team. The
 * plans are loaded within the day's scope, narrowed by `useOwnPlans`, then cut down to that date.
 * Without a session the whole section is absent.
 */
import { sessionsOfDay } from '../../../../catalogue/team-plans.ts'
import { useLoad } from '../../../../page-kit/use/load.ts'
import { readPlans, useOwnPlans } from '../../../../page-kit/use/plans.ts'
import { useTraining } from '../../../../use-training.ts'
import { SessionLine } from '../../../../widgets/session-line.tsx'
import type { DayScope } from '../use-day.ts'

/**
 * The heading counts all sessions, the list stops here: with 6 it says 6, shows 4 and adds that 2
 * remain.
 */
const MOST_LINES = 4

/** A help on the side: when the plans cannot be read, nothing is said. */
export function TodayPlan({ day }: { day: DayScope }) {
  const services = useTraining()
  // The team id is the load's dependency, so another team gets its own plans.
  const plans = useLoad(day, [services.store.currentTeamId.value], () => readPlans(services, day.date))
  const sessions = sessionsOfDay(useOwnPlans(plans.value), day.date)
  if (sessions.length === 0) return null
  return (
    <section class="check-in-plan">
      <h2>{`今日训练 · ${sessions.length} 节`}</h2>
      {sessions.slice(0, MOST_LINES).map(({ session }, at) => (
        <SessionLine key={at} session={session} />
      ))}
      {sessions.length > MOST_LINES && (
        <p class="m-muted">{`还有 ${sessions.length - MOST_LINES} 节，详见「训练计划」`}</p>
      )}
    </section>
  )
}
