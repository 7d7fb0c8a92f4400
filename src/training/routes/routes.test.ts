/*
 * Pins down where the way back leads from a route, and which routes the desktop workbench may ask
 * for.
 */
import { expect, test } from 'vitest'
import { desktopMayOpen } from './route-classes.ts'
import { TrainingRouteTable } from './training-route-table.ts'

const TEAMS = '/pages/teams/index'
const GROWTH = '/pages/analysis/index'

// Score entry goes back to `GROWTH` only when reached from there, else to its own domain's tab.
// The school page has no domain, so the tab before it stands.
test.each([
  ['/packages/scoreEntry/index', GROWTH, GROWTH],
  ['/packages/scoreEntry/index', TEAMS, '/pages/scores/index'],
  ['/packages/attendanceEdit/index', TEAMS, '/pages/attendance/index'],
  ['/pages/attendance/index', TEAMS, '/pages/training/index'],
  ['/packages/teams/detail', GROWTH, TEAMS],
  ['/packages/school/index', TEAMS, TEAMS],
])('from %s, reached by way of %s, back leads to %s', (route, before, tab) => {
  expect(TrainingRouteTable.returnTab(route, before)).toBe(tab)
})

// A leading slash or a query is enough to be refused.
test.each([
  ['packages/matches/detail', true],
  ['pages/home/index', true],
  ['packages/parent/index', false],
  ['packages/parent/leaves/index', false],
  ['/pages/scores/index', false],
  ['pages/scores/index?id=1', false],
])('the desktop may open %s: %s', (route, allowed) => {
  expect(desktopMayOpen(route)).toBe(allowed)
})
