/*
 * Puts the training page together: a layout for the host or the browser, then the tool grid and
 * the shortcuts. One date, taken from the clock at each render, serves both to read the plans and
 * to pick the day's sessions from them, so the two cannot differ around midnight.
 */
import { Icon } from '../../../../kit/ui/icon.tsx'
import { sessionsOfDay } from '../../../catalogue/team-plans.ts'
import { todayStrUtc8 } from '../../../catalogue/utc8-dates.ts'
import { useSchoolScope } from '../../../page-kit/scope.ts'
import { useTeamPlans } from '../../../page-kit/use/plans.ts'
import { useRequireAuth } from '../../../page-kit/use/require-auth.ts'
import { useTraining } from '../../../use-training.ts'
import { TrainingToolGrid } from '../../../widgets/tool-grid.tsx'
import { InBrowser, WithinHost } from './layouts.tsx'
import { fieldItemOf, openFieldTool } from './session.ts'
import { utilitiesFor } from './utilities.ts'
import './today.css'

export function Training() {
  useRequireAuth()
  const services = useTraining()
  const { env, store, navigation } = services
  const today = todayStrUtc8(env.clock.now())
  const read = useTeamPlans(useSchoolScope(), today)
  const integrated = navigation.isIntegratedTraining()
  // Both layouts take the same props, so the choice is made once and the markup below needs no
  // branch.
  const Layout = integrated ? WithinHost : InBrowser
  // Inside a host, openFieldTool derives this pair from the store again for the handoff, so the
  // grid and the tool agree as long as the team stays the same.
  const { sport, event } = fieldItemOf(store)

  return (
    <div class="m-main today">
      <Layout read={read} sessions={sessionsOfDay(read.plans, today)} />
      <TrainingToolGrid sport={sport} event={event} onPick={({ id }) => openFieldTool(services, id)} />
      <div class="today-utilities">
        {utilitiesFor(sport, integrated).map(({ title, icon, route }) => (
          <button key={route} type="button" onClick={() => navigation.navigateTraining(route)}>
            <Icon name={icon} />
            {title}
          </button>
        ))}
      </div>
    </div>
  )
}
