/*
 * Gives the phone app's header a title and subtitle for a path. `shellTitle` looks the path up in
 * one table and falls back to a general pair, so it has an answer for any string. The path must
 * equal a key exactly: one that still carries its query finds no row.
 */
import { entryOf } from '../../kit/plain-data.ts'
import type { RoutePath } from './routes.ts'

export interface ShellTitle {
  title: string
  subtitle: string
}

/**
 * Partial, so a route may go without a row, as `/packages/scoreEntry/index` does; a key that is no
 * route fails to compile. The words are kept apart from those in `ROUTES`: `/pages/scores/index`
 * is 成绩记录 here and 成绩录入 there, so a change to one leaves the other.
 */
export const SHELL_TITLES: Readonly<Partial<Record<RoutePath, ShellTitle>>> = {
  '/pages/attendance/index': { title: '训练签到', subtitle: '到、迟到、请假与休训，一屏点完' },
  '/pages/training/index': { title: '今日训练', subtitle: '签到、开始本次训练、打开现场工具' },
  '/pages/scores/index': { title: '成绩记录', subtitle: '先选项目，再逐行或连续录入成绩' },
  '/pages/teams/index': { title: '队伍管理', subtitle: '名单、项目、位置与训练状态' },
  '/pages/analysis/index': { title: '成长分析', subtitle: '成绩趋势、出勤情况与训练报告' },
  '/pages/roster/index': { title: '全部队员', subtitle: '查看和整理本校学员名单' },
  '/packages/athleteScores/index': { title: '学员成绩', subtitle: '按项目登记本次测试成绩' },
  '/packages/athleteProfile/index': { title: '学员档案', subtitle: '查看个人成绩、体测与成长记录' },
  '/packages/settings/index': { title: '训练设置', subtitle: '训练时段、成绩标准与项目配置' },
  '/packages/grouping/index': { title: '智能分组', subtitle: '按项目与能力生成同质训练组' },
  '/packages/stopwatch/index': { title: '秒表计时', subtitle: '计次、绑定队员并回填成绩' },
  '/packages/intervalTimer/index': { title: '间歇计时', subtitle: '运动与休息轮换计时' },
  '/packages/report/index': { title: '训练报告', subtitle: '汇总成绩、出勤与进步情况' },
  '/packages/attendanceEdit/index': { title: '签到名单', subtitle: '逐个标记到场、迟到与请假' },
  '/packages/scoreAnalysis/index': { title: '进步分析', subtitle: '比较本周、本月与阶段进步' },
  '/packages/scoreHistory/index': { title: '成绩历史', subtitle: '按项目查看本队历次成绩' },
  '/packages/teamManager/index': { title: '队伍管理', subtitle: '新建队伍、切换队伍与维护信息' },
  '/packages/plans/index': { title: '训练计划', subtitle: '查看周期计划与课次安排' },
  '/packages/teams/detail': { title: '队伍详情', subtitle: '查看队伍信息与当前队员' },
  '/packages/matches/index': { title: '对抗赛', subtitle: '比赛记录、技术统计与战绩' },
  '/packages/matches/detail': { title: '比赛详情', subtitle: '实时记分与技术统计' },
  '/packages/shotchart/index': { title: '投篮热区', subtitle: '按半场分区记录命中与出手' },
  '/packages/drills/index': { title: '训练内容库', subtitle: '按项目浏览练习并加入提纲' },
  '/packages/tacticsboard/index': { title: '战术板', subtitle: '摆放球员并绘制战术路线' },
  '/packages/notifications/index': { title: '训练通知', subtitle: '本学校的训练消息与提醒' },
  '/packages/pendingRecords/index': { title: '待确认提交', subtitle: '核对离线或失败的成绩记录' },
}

/**
 * Also serves paths that are no route at all, since `shellTitle` takes any string.
 */
const FALLBACK: ShellTitle = { title: '训练', subtitle: '当前训练任务' }

/** What the header says inside the phone app. */
export const shellTitle = (path: string): ShellTitle => entryOf(SHELL_TITLES, path) ?? FALLBACK
