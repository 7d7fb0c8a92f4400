export const SPORTS = [
  'track',
  'basketball',
  'volleyball',
  'football',
  'table_tennis',
  'tennis',
  'three_jump',
] as const

export type SportKey = (typeof SPORTS)[number]

/** Football stands before volleyball here, unlike among the sports. */
export const EventOrder = [
  'sprint',
  'distance',
  'jump',
  'throw',
  'basketball',
  'football',
  'volleyball',
  'table_tennis',
  'tennis',
  'three_jump',
] as const

/** What athletes and groups carry. A score record carries the key of a sub-event. */
export type EventKey = (typeof EventOrder)[number]

/** Has every key of its kind, and may be asked for any key that the cloud sends. */
export type TableOf<Key extends string, Value> = Readonly<Record<Key, Value> & Record<string, Value>>

export const SPORT_LABELS: TableOf<SportKey, string> = {
  track: '田径',
  basketball: '篮球',
  volleyball: '排球',
  football: '足球',
  table_tennis: '乒乓球',
  tennis: '网球',
  three_jump: '三跳',
}

type EventRow = readonly [
  label: string,
  sport: SportKey,
  unit: string,
  better: 'higher' | 'lower',
  groupSpreadLimit: number,
  defaultInitialScore: number,
  referenceItems: readonly [string, string],
]

const EVENTS: Record<EventKey, EventRow> = {
  sprint: ['短跑', 'track', '秒', 'lower', 0.5, 14, ['100m', '200m']],
  distance: ['中长跑', 'track', '秒', 'lower', 5, 220, ['800m', '1500m']],
  jump: ['跳组', 'track', '米', 'higher', 0.3, 4, ['high_jump', 'long_jump']],
  throw: ['投组', 'track', '米', 'higher', 2, 8, ['softball', 'shot_put']],
  basketball: ['篮球', 'basketball', '厘米', 'higher', 15, 230, ['bb_rim_touch', 'bb_shooting_1min']],
  football: ['足球', 'football', '秒', 'lower', 3, 22, ['fb_dribble_shoot', 'fb_sprint_30m']],
  volleyball: ['排球', 'volleyball', '次', 'higher', 8, 30, ['vb_wall_pass', 'vb_serve_accuracy']],
  table_tennis: ['乒乓球', 'table_tennis', '次', 'higher', 5, 10, ['tt_serve_accuracy', 'tt_forehand_hit']],
  tennis: ['网球', 'tennis', '次', 'higher', 5, 10, ['tn_serve_accuracy', 'tn_forehand']],
  three_jump: ['三跳', 'three_jump', '次', 'higher', 20, 100, ['tj_single_rope', 'tj_footbag']],
}

export const EVENT_LABELS = eventColumn((row) => row[0])
export const EVENT_SPORT = eventColumn((row) => row[1])
export const EVENT_UNITS = eventColumn((row) => row[2])
export const EVENT_HIGHER_BETTER = eventColumn((row) => row[3] === 'higher')
/** The widest gap between two personal bests that one training group may have, in the event's unit. */
export const GROUP_SPREAD_LIMIT = eventColumn((row) => row[4])
/** For an imported athlete whose line gives no score. */
export const DEFAULT_INITIAL_SCORE = eventColumn((row) => row[5])
/** The two sub-events that stand for an event where there is room for no more. */
export const THRESHOLD_REFERENCE_ITEMS = eventColumn((row) => row[6])

/** These are grouped by a composite of fitness tests, since no single result stands for a player. */
export const isBallEvent = (event: string): boolean => event === 'basketball' || event === 'football'

export const EVENT_OPTIONS = EventOrder.map((value) => ({ value, label: EVENT_LABELS[value] }))

export const SPORT_EVENTS = tableOf<SportKey, readonly EventKey[]>(SPORTS, (sport) =>
  EventOrder.filter((event) => EVENT_SPORT[event] === sport),
)

/** It inherits nothing, so a key such as "constructor" finds nothing. */
export function tableOf<Key extends string, Value>(
  keys: readonly Key[],
  entry: (key: Key) => Value,
): TableOf<Key, Value> {
  return Object.assign(Object.create(null), Object.fromEntries(keys.map((key) => [key, entry(key)])))
}

function eventColumn<Value>(cell: (row: EventRow) => Value): TableOf<EventKey, Value> {
  return tableOf(EventOrder, (event) => cell(EVENTS[event]))
}
