/**
 * The desk's views with their titles, icons and header texts, keyed by the name that navigation
 * and openPage use. The order of the entries counts: VIEW_KEYS is taken from it, and with it the
 * order of the menu buttons.
 */
export const VIEWS = {
  overview: {
    title: '训练总览',
    icon: 'query_stats',
    eyebrow: '训练工作台',
    subtitle: '今天要带什么队、哪些课次还没处理，一屏看清',
    needsTeam: true,
  },
  ledger: {
    title: '成绩台账',
    icon: 'bar_chart',
    eyebrow: '训练管理',
    subtitle: '按队伍、项目、班级核对云端成绩，支持批量录入与撤销',
    needsTeam: true,
  },
  teams: {
    title: '队伍管理',
    icon: 'groups',
    eyebrow: '训练管理',
    subtitle: '管理运动队、项目和当前队员，手机端同步使用同一份名单',
    needsTeam: false,
  },
  growth: {
    title: '成长分析',
    icon: 'trending_up',
    eyebrow: '训练管理',
    subtitle: '看队员进步、项目趋势和本月出勤，不把手机卡片搬到大屏',
    needsTeam: true,
  },
  sync: {
    title: '同步中心',
    icon: 'pending_actions',
    eyebrow: '数据协同',
    subtitle: '手机现场记录经统一训练服务进入台账；本机待确认项在这里核对',
    needsTeam: false,
  },
} as const

/**
 * Derived from the table, so a new entry in VIEWS widens this type and gains a menu button without
 * further lists to keep in step.
 */
export type ViewKey = keyof typeof VIEWS

/** In the order of the navigation. */
export const VIEW_KEYS = Object.keys(VIEWS) as ViewKey[]
