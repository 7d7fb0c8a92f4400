/*
 * Holds the catalogue of pages that the home page can open, and the rules on top of it. Groups
 * name entries by id, so an entry is described once and can stand under several headings. A press
 * goes from an id through `sceneOf` to `openingOf`, which weighs the entry against the facts of
 * the moment and returns a description of what to open. The functions neither navigate nor keep
 * state; the caller acts on the result, which lets the rules be tested with plain objects.
 */
import type { IconName } from '../../../../../kit/ui/icon-names.ts'
import type { ClassScope } from '../../../score-entry/class-scope/resolve.ts'
import type { AnalysisKind } from '../../../score-page/analysis-route.ts'
import type { HomeClassEntry } from '../context.ts'

/** One page that the home page opens for the selected class. */
export interface SceneEntry {
  /**
   * Must be unique, as `sceneOf` returns the first match. Groups and the list of hidden entries
   * refer to it, so a changed id has to be changed there too.
   */
  id: string
  /**
   * The address without `.html`: `class-tools` opens `class-tools.html`. Not a key, as two entries
   * share `analysis`.
   */
  page: string
  /**
   * Does not place the entry under a heading; the `ids` of a `SceneGroup` do that. `go-queue` is
   * `class` here and stands under 课堂管理.
   */
  group: 'register' | 'class' | 'tools' | 'records'
  title: string
  sub: string
  icon: IconName
  /** Other words that teachers search it by. */
  words?: string
  /** Its records belong to a PE class of the computer: with any of its configurations, or also without one. */
  peClass?: 'computer' | 'always'
  /** Goes on with the lesson that the teacher entered. */
  lesson?: true
}

export interface SceneGroup {
  title: string
  note?: string
  /**
   * In the order of display. An id that is not in the catalogue is passed over by `scenesIn`.
   */
  ids: readonly string[]
}

/** The order breaks ties wherever entries are sorted. */
export const sceneEntries: readonly SceneEntry[] = [
  {
    id: 'go-fitness',
    page: 'fitness',
    group: 'register',
    title: '体质健康',
    sub: '选班级、选项目，直接登记成绩',
    icon: 'favorite_border',
    words: '体测 体能测试 健康测试',
  },
  {
    id: 'go-rollcall',
    page: 'rollcall',
    group: 'register',
    title: '点名签到',
    sub: '默认全到，缺勤请假随手记',
    icon: 'how_to_reg',
    words: '考勤 出勤 缺席',
    peClass: 'computer',
    lesson: true,
  },
  {
    id: 'go-entrance',
    page: 'entrance',
    group: 'register',
    title: '体育中考',
    sub: '初中适用 · 选班级、选项目，即输即算分',
    icon: 'assignment',
    words: '体育考试',
  },
  {
    id: 'go-fitness-analysis',
    page: 'analysis',
    group: 'register',
    title: '成绩分析',
    sub: '体质健康、期末、中考一起看',
    icon: 'bar_chart',
    words: '体测分析 成绩查询 体测报告',
  },
  {
    id: 'go-class',
    page: 'class',
    group: 'register',
    title: '随堂测试',
    sub: '选班级、选项目，记录随堂成绩',
    icon: 'edit_note',
    words: '课堂测试',
    peClass: 'computer',
    lesson: true,
  },
  {
    id: 'go-points',
    page: 'points',
    group: 'register',
    title: '宠物积分',
    sub: '记录学生与小组积分',
    icon: 'star_border',
    words: '课堂积分 加分 扣分',
    peClass: 'always',
    lesson: true,
  },
  {
    id: 'go-final',
    page: 'final',
    group: 'register',
    title: '期末成绩',
    sub: '选班级、选项目，登记期末成绩',
    icon: 'bar_chart',
  },
  {
    id: 'go-meet',
    page: 'meet',
    group: 'register',
    title: '赛事现场',
    sub: '登记队制比分、成绩制与三跳原始结果',
    icon: 'emoji_events',
    words: '运动会 比赛 裁判 比分 赛事登记 三跳',
  },
  {
    id: 'go-class-tools',
    page: 'class-tools',
    group: 'register',
    title: '课堂助手',
    sub: '分组、抽人、运动抽签与简版知识问答',
    icon: 'casino',
    words: '随机分组 抽人 抽签',
    lesson: true,
  },
  {
    id: 'go-timer',
    page: 'timer',
    group: 'register',
    title: '通用计时器',
    sub: '正计时、倒计时与间歇',
    icon: 'timer',
    words: '秒表 间歇训练',
    lesson: true,
  },
  {
    id: 'go-team',
    page: 'team',
    group: 'register',
    title: '训练队',
    sub: '训练队现场考勤与成绩登记',
    icon: 'outlined_flag',
    words: '训练计划 训练点名 请假 训练考勤',
  },
  {
    id: 'go-roster',
    page: 'roster',
    group: 'class',
    title: '学生名册',
    sub: '查看完整姓名、头像与学号',
    icon: 'badge',
    words: '学生名单 花名册',
  },
  {
    id: 'go-classroom',
    page: 'classroom',
    group: 'class',
    title: '班级管理',
    sub: '查看值日、班委与家校联系人',
    icon: 'manage_accounts',
  },
  {
    id: 'go-queue',
    page: 'queue',
    group: 'class',
    title: '队列签到',
    sub: '按照片队列快速确认到勤状态',
    icon: 'face',
    peClass: 'computer',
    lesson: true,
  },
  {
    id: 'go-listen',
    page: 'listen',
    group: 'tools',
    title: '听课速记',
    sub: '拍照加点评，回到电脑端听课记录',
    icon: 'rate_review',
  },
  {
    id: 'go-snap',
    page: 'snap',
    group: 'tools',
    title: '随手拍',
    sub: '记录训练、比赛和场地情况',
    icon: 'photo_camera',
    words: '拍照 照片',
  },
  {
    id: 'go-todo',
    page: 'todo',
    group: 'tools',
    title: '随手待办',
    sub: '把操场上想起的事放进电脑提醒',
    icon: 'check_circle',
    words: '提醒 待办',
  },
  {
    id: 'go-analysis',
    page: 'analysis',
    group: 'records',
    title: '成绩分析',
    sub: '查看体测、期末、中考、训练报告',
    icon: 'insights',
    words: '成绩报告 历史报告',
  },
]

/**
 * Only a part of the catalogue: `go-team` and `go-meet`, for example, are not here. A new entry
 * does not appear by itself, its id has to be added.
 */
export const registerGroups: readonly SceneGroup[] = [
  {
    title: '课堂管理',
    note: '点名、分组、抽人、计时与运动小任务',
    ids: ['go-rollcall', 'go-class-tools', 'go-timer', 'go-queue'],
  },
  { title: '课堂积分', note: '宠物积分：个人与小组加减分', ids: ['go-points'] },
  {
    title: '成绩登记',
    note: '同一流程：选班级 → 选项目 → 登记',
    ids: ['go-fitness', 'go-final', 'go-entrance', 'go-class'],
  },
  { title: '班级资料', note: '管理班级，掌握学生信息', ids: ['go-roster', 'go-classroom'] },
]

/**
 * Names each entry of the catalogue except `go-analysis`. The headings cut across those above:
 * `go-class` is under 成绩登记 there and under 课堂现场 here.
 */
export const toolGroups: readonly SceneGroup[] = [
  {
    title: '课堂现场',
    ids: ['go-rollcall', 'go-queue', 'go-class', 'go-points', 'go-class-tools', 'go-timer', 'go-classroom'],
  },
  {
    title: '成绩与训练',
    ids: ['go-fitness', 'go-final', 'go-entrance', 'go-fitness-analysis', 'go-team'],
  },
  { title: '赛事现场', ids: ['go-meet'] },
  { title: '随手记录', ids: ['go-roster', 'go-snap', 'go-listen', 'go-todo'] },
]

export const sceneOf = (id: string): SceneEntry | undefined => sceneEntries.find((entry) => entry.id === id)

/** The group's entries that are shown, in the group's order. */
export function scenesIn({ ids }: SceneGroup, hidden: readonly string[]): SceneEntry[] {
  // An empty array adds nothing, so hidden and unknown ids both drop out without leaving a gap.
  // With `go-timer` hidden, 课堂管理 yields `go-rollcall`, `go-class-tools` and `go-queue`.
  return ids.flatMap((id) => (hidden.includes(id) ? [] : (sceneOf(id) ?? [])))
}

/** Whether each piece of the query stands somewhere in what is known of the entry. */
export function matchesScene({ title, sub, words = '' }: SceneEntry, query: string): boolean {
  // The blanks between the fields keep a piece from matching across the end of one and the start
  // of the next.
  const text = `${title} ${sub} ${words}`.toLowerCase()
  // The pieces may stand in any order and in different fields: 体测 查询 finds `go-fitness-analysis`
  // through its `words`. An empty query splits into one empty piece, which stands in every text,
  // so it matches all entries.
  return query
    .trim()
    .toLowerCase()
    .split(/\s+/)
    .every((piece) => text.includes(piece))
}

/** What a press on an entry finds. */
export interface SceneFacts {
  /**
   * Undefined as long as no class is chosen.
   */
  selected: Pick<HomeClassEntry, 'id' | 'name'> | undefined
  /**
   * Counts as a usable PE class only in the state `active`, even if it carries a number in other
   * states.
   */
  peScope: ClassScope
  /** The page works from the phone's own roster. */
  local: boolean
  /**
   * Decides whether `go-team` is a tab or a page of its own.
   */
  inApp: boolean
  /** Goes into addresses outside the app. */
  token: string
}

/**
 * What the caller has to do, told apart by `to`. `uncounted` marks a page that must not count as a
 * use of the entry.
 */
export type SceneOpening =
  | { to: 'page'; address: string; uncounted?: true }
  | { to: 'tab'; tab: string }
  | { to: 'analysis'; kind: AnalysisKind; from: 'class' | 'records' }
  /** Its records could not be booked under the selected class. */
  | { to: 'refusal' }

export function openingOf(entry: SceneEntry, facts: SceneFacts): SceneOpening {
  const { selected, peScope, local, inApp, token } = facts
  // Must come first: without a class the general address would be `class.html?c=`, while the
  // phone's roster is where a class can be found.
  if (entry.id === 'go-class' && local && !selected) {
    return { to: 'page', address: 'local-roster.html', uncounted: true }
  }
  // `computer` asks for a PE class unless the phone's own roster is in use; `always` asks for one
  // even then. So on that roster `go-rollcall` goes on and `go-points` still needs an active PE
  // class.
  const needsPeClass = entry.peClass === 'always' || (entry.peClass === 'computer' && !local)
  // Stands before the address is built, so a `pcid` below is always that of an active PE class.
  if (needsPeClass && (!selected || peScope.state !== 'active')) return { to: 'refusal' }
  // Outside the app this falls through and `go-team` opens as `team.html`.
  if (entry.id === 'go-team' && inApp) return { to: 'tab', tab: 'training' }
  // Both analysis entries open the same kind and differ only in `from`, which tells where the
  // teacher came from.
  if (entry.id === 'go-fitness-analysis') return { to: 'analysis', kind: 'fitness', from: 'class' }
  if (entry.id === 'go-analysis') return { to: 'analysis', kind: 'fitness', from: 'records' }
  // The page must see that no class was chosen here, and not look for one elsewhere.
  const parameters = [
    ['c', selected?.name ?? ''],
    ['cid', selected?.id],
    ['pcid', needsPeClass && peScope.peClassId],
    ['t', token],
  ].filter(([name, value]) => name === 'c' || value)
  // `c` is kept even when empty, the others only with a value: no class gives `fitness.html?c=`,
  // and a class 一班 with id 7 and PE class p7 gives `c`, `cid=7` and `pcid=p7`. Encoding keeps a
  // name that contains `&` or `#` within its parameter.
  const query = parameters.map(([name, value]) => `${name}=${encodeURIComponent(value || '')}`).join('&')
  return { to: 'page', address: `${entry.page}.html?${query}` }
}
