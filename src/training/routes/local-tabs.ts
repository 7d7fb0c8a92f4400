import { entryOf } from '../../kit/plain-data.ts'
import type { RoutePath } from './routes.ts'

const TODAY = '/pages/training/index'
const SCORES = '/pages/scores/index'
const TEAMS = '/pages/teams/index'
const GROWTH = '/pages/analysis/index'
const CHECK_IN = '/pages/attendance/index'

/** The tabs under the header inside the phone app. */
export const TRAINING_LOCAL_TABS: readonly { label: string; route: RoutePath }[] = [
  { label: '今日', route: TODAY },
  { label: '记录', route: SCORES },
  { label: '队伍', route: TEAMS },
  { label: '成长', route: GROWTH },
]

export const RETURN_LABELS: Readonly<Record<string, string>> = { [CHECK_IN]: '签到' }

/** The first row that names one of a route's folders says where the route belongs. */
const DOMAINS: readonly { tab: RoutePath; folders: readonly string[] }[] = [
  { tab: SCORES, folders: ['scoreEntry', 'athleteScores'] },
  { tab: CHECK_IN, folders: ['attendanceEdit'] },
  { tab: GROWTH, folders: ['scoreHistory', 'scoreAnalysis', 'pendingRecords', 'report'] },
  { tab: TEAMS, folders: ['teams', 'teamManager', 'roster', 'athleteProfile'] },
  {
    tab: TODAY,
    folders: [
      'stopwatch',
      'intervalTimer',
      'grouping',
      'plans',
      'drills',
      'tacticsboard',
      'shotchart',
      'matches',
      'settings',
      'notifications',
    ],
  },
]

export const isLocalTab = (path: string): boolean => TRAINING_LOCAL_TABS.some(({ route }) => route === path)

/** The tab that a route belongs to; none for one that may be reached from anywhere. */
export function domainTab(path: string): RoutePath | undefined {
  if (path === CHECK_IN) return TODAY
  return DOMAINS.find(({ folders }) => folders.some((folder) => path.includes(`/${folder}/`)))?.tab
}

/** Where the way back leads from a route, given where it led before. */
export function returnTab(path: string, current: string): string {
  if (path === '/packages/scoreEntry/index' && current === GROWTH) return current
  return domainTab(path) ?? current
}

/** The local tab that counts as current on a route. */
export const tabOf = (path: string): string => (path === CHECK_IN ? TODAY : path)

/** What follows "返回" on the way back to a tab. */
export const returnLabel = (tab: string): string =>
  entryOf(RETURN_LABELS, tab) ?? TRAINING_LOCAL_TABS.find(({ route }) => route === tab)?.label ?? '今日训练'
