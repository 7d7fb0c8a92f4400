/*
 * Chooses the shortcut buttons for a team by its sport key. Basketball and football have lists of
 * their own, and other keys share the usual list.
 */
import { entryOf } from '../../../../kit/plain-data.ts'
import type { IconName } from '../../../../kit/ui/icon-names.ts'
import type { RoutePath } from '../../../routes/routes.ts'

interface Tool {
  /**
   * Also serves as the render key of the button, so labels must differ within one list.
   */
  label: string
  icon: IconName
  route: RoutePath
}

const BOARD: Tool = { label: '战术板', icon: 'assignment', route: '/packages/tacticsboard/index' }
const MATCHES: Tool = { label: '对抗赛', icon: 'emoji_events', route: '/packages/matches/index' }

const TEAM_SPORT_TOOLS: Readonly<Record<string, readonly Tool[]>> = {
  basketball: [
    { label: '投篮热区', icon: 'sports_basketball', route: '/packages/shotchart/index' },
    BOARD,
    MATCHES,
  ],
  football: [BOARD, MATCHES, { label: '体测录入', icon: 'edit', route: '/packages/scoreEntry/index' }],
}

const USUAL_TOOLS: readonly Tool[] = [
  { label: '秒表计时', icon: 'timer', route: '/packages/stopwatch/index' },
  { label: '智能分组', icon: 'groups', route: '/packages/grouping/index' },
  { label: '训练计划', icon: 'assignment', route: '/packages/plans/index' },
]

/**
 * For example, 'track' has no entry and gets stopwatch, grouping and plans, in that order.
 */
export const toolsOf = (sport: string): readonly Tool[] => entryOf(TEAM_SPORT_TOOLS, sport) ?? USUAL_TOOLS
