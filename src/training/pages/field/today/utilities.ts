/*
 * Chooses the shortcuts at the foot of the training page and their order. Both orders hold the
 * same five entries, so the sport changes what comes first but not what is offered; a host adds
 * three more at the end.
 */
import type { IconName } from '../../../../kit/ui/icon-names.ts'
import type { RoutePath } from '../../../routes/routes.ts'

export interface Utility {
  title: string
  icon: IconName
  route: RoutePath
}

const MATCHES: Utility = { title: '对抗赛统计', icon: 'emoji_events', route: '/packages/matches/index' }
const TACTICS: Utility = { title: '战术板', icon: 'assignment', route: '/packages/tacticsboard/index' }
const GROUPING: Utility = { title: '智能分组', icon: 'groups', route: '/packages/grouping/index' }
const DRILLS: Utility = { title: '训练内容库', icon: 'grid_view', route: '/packages/drills/index' }
const PLANS: Utility = { title: '训练计划', icon: 'calendar_month', route: '/packages/plans/index' }

/** A plain browser has these on its last tab. */
const WITHIN_A_HOST: readonly Utility[] = [
  { title: '训练设置', icon: 'settings', route: '/packages/settings/index' },
  { title: '训练通知', icon: 'notifications', route: '/packages/notifications/index' },
  { title: '家长审批', icon: 'family_restroom', route: '/packages/parent/approvals/index' },
]

/** What the team's sport needs most comes first. */
export function utilitiesFor(sport: string, integrated: boolean): Utility[] {
  // The sport is matched by its exact key, and any other value, track included, takes the second
  // order. The array is new at each call, so a caller that reorders it leaves the next call
  // unaffected.
  const own = ['basketball', 'football'].includes(sport)
    ? [MATCHES, TACTICS, GROUPING, DRILLS, PLANS]
    : [GROUPING, PLANS, DRILLS, MATCHES, TACTICS]
  return integrated ? [...own, ...WITHIN_A_HOST] : own
}
