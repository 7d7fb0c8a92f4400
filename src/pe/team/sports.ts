/*
 * Labels sports for display and lists the tests whose rules are still open. The keys of SPORTS
 * serve as the type of a pending event's sport, so the compiler refuses an event whose sport has
 * no label. Labels are looked up by key at run time, with the default sport standing in where the
 * lookup gives nothing.
 */
import { entryOf, textOf } from '../../kit/plain-data.ts'

export const SPORTS = {
  multi: '综合',
  track: '田径',
  football: '足球',
  basketball: '篮球',
  volleyball: '排球',
  table_tennis: '乒乓球',
  swimming: '游泳',
  other: '其他',
}

/**
 * Has to stay a key of SPORTS: sportLabel indexes the table with it, without a further fallback.
 */
export const DEFAULT_SPORT = 'multi'

/**
 * Takes whatever a stored row holds: 'swimming' gives 游泳, while a key outside the table, such as
 * 'chess', ends at 综合.
 */
export const sportLabel = (sport: unknown): string => entryOf(SPORTS, textOf(sport)) ?? SPORTS[DEFAULT_SPORT]

export interface PendingEvent {
  /**
   * Every key in the list below starts with 'pending.' and occurs once.
   */
  key: string
  name: string
  sport: keyof typeof SPORTS
  metric: string
  note?: string
  /** The facts that are still missing. */
  need: string[]
}

/** Tests that lack an exact definition. They are shown, and nothing can be recorded for them. */
export const PENDING_EVENTS: readonly PendingEvent[] = [
  {
    key: 'pending.basketball',
    name: '篮球专项',
    sport: 'basketball',
    metric: '计时或技评分（待确认）',
    need: [
      '测试形式与路线',
      '计时口径或技评维度',
      '单位（秒/次/分）',
      '分值方向',
      '满分与评分表版本',
      '是否适用 PB',
    ],
  },
  {
    key: 'pending.football',
    name: '足球专项',
    sport: 'football',
    metric: '计时（待确认）',
    note: '体测已有「足球绕杆」可作候选参照，训练是否同口径需老师确认',
    need: [
      '运球距离与杆数',
      '计时口径',
      '单位（秒）',
      '分值方向（越少越好，待确认）',
      '满分与评分表版本',
      '是否适用 PB',
    ],
  },
  {
    key: 'pending.volleyball',
    name: '排球专项',
    sport: 'volleyball',
    metric: '计次（待确认）',
    note: '一分钟自垫/对墙垫球等形式待确认',
    need: ['计数形式（自垫/对墙/对垫）', '单位（次）', '分值方向', '满分与评分表版本', '是否适用 PB'],
  },
  {
    key: 'pending.table_tennis',
    name: '乒乓球专项',
    sport: 'table_tennis',
    metric: '技评分或回合数（待确认）',
    need: ['测试形式（发球/对攻/回合）', '计分口径', '单位', '分值方向', '满分与评分表版本', '是否适用 PB'],
  },
  {
    key: 'pending.swimming',
    name: '游泳（泳姿×距离）',
    sport: 'swimming',
    metric: '计时（待确认）',
    note: '计时越少越好是确定的；具体泳姿/距离/池长不定，不得合并成一条 PB',
    need: ['泳姿', '距离与池长', '出发口径（出发台/水中）', '单位（秒）', '评分表版本', 'PB 按泳姿×距离分键'],
  },
  {
    key: 'pending.hs4',
    name: '高中体育四项生',
    sport: 'track',
    metric: '按省市文件（待确认）',
    note: '不猜全国统一项目；四项构成因省市而异',
    need: ['本地区四项官方项目清单', '各项目单位/方向', '各项目满分与评分表版本', '是否适用 PB'],
  },
]
