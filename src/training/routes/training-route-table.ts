/*
 * Gathers the route tables and functions of the neighbouring modules in one object, which adds no
 * logic of its own.
 */
import { domainTab, RETURN_LABELS, returnTab, TRAINING_LOCAL_TABS, tabOf } from './local-tabs.ts'
import { trainingReturnAllowed } from './route-classes.ts'
import { ROUTES, routeNow, TAB_PAGES } from './routes.ts'
import { SHELL_TITLES } from './shell-titles.ts'

export const TrainingRouteTable = {
  ROUTES,
  TAB_PAGES,
  TRAINING_LOCAL_TABS,
  SHELL_TITLES,
  RETURN_LABELS,
  routeNow,
  domainTab,
  returnTab,
  tabOf,
  trainingReturnAllowed,
}
