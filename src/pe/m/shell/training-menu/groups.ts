/*
 * Holds the catalogue of training pages, sorted into groups in the order in which they are shown.
 * The menu draws the groups as links or as plain entries, and the published `routes` flattens them
 * into pairs of label and path. Both read the same constant, so an entry changed here changes in
 * both places. Nothing here has state or has to be called in an order.
 */
import type { IconName } from '../../../../kit/ui/icon-names.ts'

/** One page of the training application. */
export interface TrainingItem {
  /**
   * Serves as the key of the drawn entry too, so it has to be unique within its group.
   */
  label: string
  note: string
  icon: IconName
  address: string
}

export interface TrainingGroup {
  /**
   * Serves as the key of the drawn section, so no two groups may share it.
   */
  title: string
  note: string
  /** What a teacher on the training ground needs first. */
  primary?: true
  /** By this name an address can lead straight to the group. */
  anchor?: string
  items: readonly TrainingItem[]
}

/**
 * The route goes behind the hash and is given without a leading slash: `pages/teams/index` becomes
 * `/training/index.html#/pages/teams/index`.
 */
const item = (label: string, route: string, note: string, icon: IconName): TrainingItem => ({
  label,
  note,
  icon,
  address: `/training/index.html#/${route}`,
})

/**
 * The groups hold 6, 7, 4 and 3 items, and the menu's test expects these 20 links, so it changes
 * with them. The tour of the training tab looks for the label of the stopwatch, and `reminder.ts`
 * spells out the address of the attendance page itself.
 */
export const trainingGroups: readonly TrainingGroup[] = [
  {
    title: '训练现场',
    note: '快速开展训练，记录每一个环节',
    primary: true,
    items: [
      item('日常训练', 'pages/training/index', '练习、计时与成绩登记', 'fitness_center'),
      item('训练考勤', 'pages/attendance/index', '到场、请假与补记', 'how_to_reg'),
      item('训练计划', 'packages/plans/index', '查看周期计划与课时', 'event_note'),
      item('田径秒表', 'packages/stopwatch/index', '计次后选运动员并登记成绩', 'timer'),
      item('间歇计时', 'packages/intervalTimer/index', '运动与休息轮换', 'hourglass_top'),
      item('智能分组', 'packages/grouping/index', '按训练项目安排分组', 'groups'),
    ],
  },
  {
    title: '运动员与成绩',
    note: '管理运动员，记录和分析训练成果',
    anchor: 'growth',
    items: [
      item('训练队伍', 'pages/teams/index', '管理队伍、位置与队员', 'groups'),
      item('运动员名册', 'pages/roster/index', '查看当前学校的运动员', 'badge'),
      item('训练成绩与 PB', 'pages/scores/index', '查看成绩和个人最好成绩', 'bar_chart'),
      item('批量录分', 'packages/scoreEntry/index', '集中登记训练成绩', 'edit_note'),
      item('待确认提交', 'packages/pendingRecords/index', '核对离线或待确认记录', 'task_alt'),
      item('训练分析', 'pages/analysis/index', '查看训练表现', 'insights'),
      item('报告与导出', 'packages/report/index', '整理训练成果', 'description'),
    ],
  },
  {
    title: '专项工具',
    note: '按项目选择合适的现场工具',
    items: [
      item('训练内容库', 'packages/drills/index', '查看动作与练习', 'menu_book'),
      item('比赛管理', 'packages/matches/index', '组织比赛与现场记分', 'emoji_events'),
      item('投篮热区', 'packages/shotchart/index', '记录投篮位置', 'sports_basketball'),
      item('战术板', 'packages/tacticsboard/index', '布置战术', 'schema'),
    ],
  },
  {
    title: '训练设置',
    note: '与电脑青禾练伴使用同一账号和学校',
    items: [
      item('同步手机号', 'packages/phoneLink/index', '验证本人手机号，关联澜跃平台', 'phone'),
      item('我的训练账号', 'pages/profile/index', '学校、关联手机号与通知', 'account_circle'),
      item('训练偏好', 'packages/settings/index', '训练设置与成绩标准', 'settings'),
    ],
  },
]
