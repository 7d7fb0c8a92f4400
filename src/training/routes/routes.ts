import { entryOf } from '../../kit/plain-data.ts'

export interface RouteSettings {
  /** The page's own title, where it is not the application's. */
  title?: string
  pullDown?: boolean
  /** The page draws its own top, so it gets no plain bar. */
  ownBar?: boolean
  /** The page does not scroll. */
  fixed?: boolean
}

export const APP_TITLE = '青禾练伴'

/** Every page's address behind the `#`. The phone app, reminders and shared links name them: they never change. */
export const ROUTES = {
  '/pages/home/index': { title: '青禾练伴', ownBar: true },
  '/pages/attendance/index': { pullDown: true },
  '/pages/training/index': { title: '训练' },
  '/pages/scores/index': { title: '成绩录入' },
  '/pages/teams/index': { title: '队伍' },
  '/pages/profile/index': { title: '我的', pullDown: true },
  '/pages/analysis/index': { title: '数据分析', pullDown: true },
  '/pages/roster/index': { pullDown: true },
  '/packages/agreement/index': { title: '协议' },
  '/packages/school/index': { title: '学校管理' },
  '/packages/school/manage': { title: '成员管理' },
  '/packages/workbench/index': { title: '关联工作台' },
  '/packages/athleteScores/index': {},
  '/packages/athleteProfile/index': { title: '学员档案', pullDown: true },
  '/packages/settings/index': { title: '训练时间表' },
  '/packages/parent/index': { title: '家长端' },
  '/packages/parent/leaves/index': { title: '请假管理' },
  '/packages/parent/child/index': { title: '孩子详情' },
  '/packages/parent/approvals/index': { title: '家长审批' },
  '/packages/grouping/index': {},
  '/packages/stopwatch/index': {},
  '/packages/intervalTimer/index': { title: '间歇计时' },
  '/packages/report/index': {},
  '/packages/scoreEntry/index': {},
  '/packages/attendanceEdit/index': {},
  '/packages/scoreAnalysis/index': {},
  '/packages/scoreHistory/index': {},
  '/packages/teamManager/index': {},
  '/packages/plans/index': { title: '训练计划' },
  '/packages/teams/detail': { title: '队伍花名册' },
  '/packages/matches/index': { title: '对抗赛统计' },
  '/packages/matches/detail': { title: '比赛实况' },
  '/packages/shotchart/index': { title: '投篮热区' },
  '/packages/drills/index': { title: '训练内容库' },
  '/packages/tacticsboard/index': { title: '战术板' },
  '/packages/appLink/index': { title: '关联澜跃 APP' },
  '/packages/passwordLogin/index': { title: '手机号密码登录', fixed: true },
  '/packages/phoneLink/index': { title: '关联澜跃平台' },
  '/packages/notifications/index': { title: '训练消息' },
  '/packages/pendingRecords/index': { title: '待确认提交' },
} as const satisfies Record<string, RouteSettings>

export type RoutePath = keyof typeof ROUTES

/** Where an address without a route, or with an unknown one, leads. */
export const FIRST_ROUTE = '/pages/training/index' satisfies RoutePath

/** The pages that are switched to and stay alive; all others are stacked above them. */
export const TAB_PAGES: readonly { route: RoutePath; label: string }[] = [
  { route: '/pages/attendance/index', label: '打卡' },
  { route: '/pages/training/index', label: '训练' },
  { route: '/pages/scores/index', label: '成绩' },
  { route: '/pages/teams/index', label: '队伍' },
  { route: '/pages/profile/index', label: '我的' },
]

export const isRoutePath = (path: string): path is RoutePath => entryOf(ROUTES, path) !== undefined

export const isTabPage = (path: string): boolean => TAB_PAGES.some(({ route }) => route === path)

export const settingsOf = (path: RoutePath): RouteSettings => ROUTES[path]

export const pageTitle = (path: RoutePath): string => settingsOf(path).title ?? APP_TITLE

/** A route without its query. */
export const pathOf = (route: string): string => route.replace(/\?.*$/s, '')

/** The path that an address names behind its `#`. */
export const routeNow = (address: URL): string => pathOf(address.hash.slice(1)) || FIRST_ROUTE
