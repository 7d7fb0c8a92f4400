/*
 * Lists the tools that the profile page links to: `gridTools` for its icon grid and `sheetTools`
 * for the toolbox sheet. Both depend on whether the user may edit.
 */
import type { IconName } from '../../../../kit/ui/icon-names.ts'

export interface ToolLink {
  label: string
  route: string
}

const REPORT = '/packages/report/index'

/**
 * An entry without `editorsOnly` is open to everyone. The page uses the label as the key of its
 * button, so labels must differ.
 */
const GRID: readonly (ToolLink & { icon: IconName; editorsOnly?: true })[] = [
  { label: '学校管理', icon: 'school', route: '/packages/school/index' },
  { label: '关联工作台', icon: 'computer', route: '/packages/workbench/index', editorsOnly: true },
  { label: '成绩录入', icon: 'edit', route: '/packages/scoreEntry/index' },
  { label: '秒表计时', icon: 'timer', route: '/packages/stopwatch/index' },
  { label: '智能分组', icon: 'group_work', route: '/packages/grouping/index' },
  { label: '关联澜跃 APP', icon: 'phonelink_ring', route: '/packages/appLink/index?role=teacher' },
  { label: '训练计划', icon: 'assignment', route: '/packages/plans/index' },
  { label: '运动队', icon: 'groups', route: '/pages/teams/index' },
]

export const gridTools = (editor: boolean) => GRID.filter(({ editorsOnly }) => editor || !editorsOnly)

/**
 * The entry for messages takes editors to the approvals and others to the report. The return
 * address is encoded so that its slashes stay inside one query value.
 */
export const sheetTools = (editor: boolean): ToolLink[] => [
  { label: '家长入口', route: '/packages/parent/index' },
  { label: '数据报告', route: REPORT },
  { label: '训练时间表/达标线', route: '/packages/settings/index' },
  { label: '消息提醒', route: editor ? '/packages/parent/approvals/index' : REPORT },
  { label: '对抗赛统计', route: '/packages/matches/index' },
  { label: '投篮热区', route: '/packages/shotchart/index' },
  { label: '训练内容库', route: '/packages/drills/index' },
  { label: '战术板', route: '/packages/tacticsboard/index' },
  {
    label: '同步手机号 · 关联澜跃',
    route: `/packages/phoneLink/index?returnTo=${encodeURIComponent('/pages/profile/index')}`,
  },
]
