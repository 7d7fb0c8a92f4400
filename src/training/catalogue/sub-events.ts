import { signal } from '@preact/signals'
import { fieldsOf, listOf, textOf } from '../../kit/plain-data.ts'
import { EVENT_LABELS, EVENT_SPORT, type EventKey, EventOrder, tableOf } from './sports.ts'

export const INPUT_TYPES = ['time', 'dist', 'count', 'rating'] as const

export type InputType = (typeof INPUT_TYPES)[number]

/** One item that is measured and recorded. */
export interface SubEvent {
  readonly key: string
  readonly label: string
  readonly unit: string
  readonly higherBetter: boolean
  readonly inputType: InputType
  /** The event it belongs to; `track_custom` belongs to all four track events. */
  readonly group?: string
  /** One of the school's own. */
  readonly custom?: boolean
  /** A goalkeeper's item, listed apart. */
  readonly slot?: 'gk'
}

const item = (key: string, label: string, unit: string): SubEvent => ({
  key,
  label,
  unit,
  higherBetter: unit !== '秒',
  inputType: inputTypeOfUnit(unit),
})
const run = (metres: number) => item(`${metres}m`, `${metres}米`, '秒')
const inGroup = (group: EventKey, items: SubEvent[]) => items.map((one) => ({ ...one, group }))
const forKeepers = (items: SubEvent[]) => items.map((one): SubEvent => ({ ...one, slot: 'gk' }))

const BUILT_IN: Record<EventKey, readonly SubEvent[]> = {
  sprint: [100, 200, 400].map(run),
  distance: [800, 400, 600, 1000, 1500, 3000].map(run),
  jump: [item('high_jump', '跳高', '米'), item('long_jump', '跳远', '米'), item('sttj', '立定三级跳', '米')],
  throw: [item('softball', '垒球', '米'), item('shot_put', '铅球', '米')],
  basketball: [
    item('bb_rim_touch', '助跑摸高', '厘米'),
    item('bb_vertical_jump', '原地纵跳摸高', '厘米'),
    item('bb_court_sprint', '3/4场冲刺', '秒'),
    item('bb_lane_agility', '17次折返跑', '秒'),
    item('bb_shooting_1min', '1分钟投篮', '次'),
    item('bb_dribble_layup', '全场运球上篮', '秒'),
    item('bb_defense_slide', '防守滑步', '秒'),
    item('bb_pushups', '俯卧撑力量', '次'),
  ],
  football: [
    item('fb_dribble_shoot', '20米绕杆射门', '秒'),
    item('fb_sprint_30m', '30米冲刺', '秒'),
    item('fb_run_12min', '12分钟跑', '米'),
    item('fb_yoyo', 'YO-YO间歇耐力', '米'),
    item('fb_vertical_jump', '垂直纵跳', '厘米'),
    item('fb_juggling', '颠球', '次'),
    item('fb_pass_accuracy', '定点传准', '次'),
    item('fb_agility_5105', '灵敏折返5-10-5', '秒'),
    ...forKeepers([
      item('fb_gk_saves', '扑救测试', '次'),
      item('fb_gk_throw', '手抛发球', '米'),
      item('fb_gk_goal_kick', '球门球发球', '米'),
      item('fb_gk_rating', '门将技术评定', '分'),
    ]),
  ],
  volleyball: inGroup('volleyball', [
    item('vb_wall_pass', '对墙垫球', '次'),
    item('vb_set_pass', '传球到位', '次'),
    item('vb_serve_accuracy', '发球命中', '次'),
  ]),
  table_tennis: inGroup('table_tennis', [
    item('tt_serve_accuracy', '发球命中', '次'),
    item('tt_forehand_hit', '正手攻球命中', '次'),
  ]),
  tennis: inGroup('tennis', [
    item('tn_serve_accuracy', '发球命中', '次'),
    item('tn_forehand', '正手击球命中', '次'),
  ]),
  three_jump: inGroup('three_jump', [
    item('tj_single_rope', '1分钟单摇', '次'),
    item('tj_footbag', '1分钟踢毽', '次'),
  ]),
}

export const SUB_EVENTS = tableOf(EventOrder, (event) => BUILT_IN[event])

/** Shortest first. */
export const RUNNING_DISTANCES: readonly SubEvent[] = withoutRepeats([
  ...SUB_EVENTS.sprint,
  ...SUB_EVENTS.distance,
]).sort((one, other) => Number.parseInt(one.key, 10) - Number.parseInt(other.key, 10))

const ALL_BUILT_IN = EventOrder.flatMap((event) => SUB_EVENTS[event])

/** A signal, so that a view which has looked an item up is drawn again when the school's own arrive. */
const customItems = signal<readonly SubEvent[]>([])

/** Replaces the school's own items by those marked `custom` among the items of the cloud's catalogue. */
export function setEventUniverse(items?: readonly unknown[] | null): void {
  customItems.value = listOf(items).flatMap((one) => customItemOf(one) ?? [])
}

/** The built-in items of an event, then the school's own. */
export function getSubEvents(event: string): readonly SubEvent[] {
  const isTrack = EVENT_SPORT[event] === 'track'
  const own = customItems.value.filter(
    ({ group }) => group === event || (isTrack && group === 'track_custom'),
  )
  const builtIn = SUB_EVENTS[event] ?? []
  return own.length > 0 ? [...builtIn, ...own] : builtIn
}

export function findSubEvent(key: string): SubEvent | undefined {
  const hasKey = (one: SubEvent) => one.key === key
  return ALL_BUILT_IN.find(hasKey) ?? customItems.value.find(hasKey)
}

/** The name of an event or a sub-event; an unknown key stands for itself. */
export function eventLabel(key: string): string {
  return EVENT_LABELS[key] ?? findSubEvent(key)?.label ?? key
}

export function inputTypeOfUnit(unit: string): InputType {
  if (unit === '秒') return 'time'
  if (unit === '次') return 'count'
  return unit === '分' ? 'rating' : 'dist'
}

/** The first item of each key: 400 m is both a sprint and a distance. */
export function withoutRepeats(items: readonly SubEvent[]): SubEvent[] {
  return items.filter(({ key }, at) => items.findIndex((one) => one.key === key) === at)
}

function customItemOf(value: unknown): SubEvent | undefined {
  const { custom, key, label, unit, higherBetter, inputType, group, sport, slot } = fieldsOf(value)
  if (!custom) return undefined
  return {
    key: textOf(key),
    label: textOf(label),
    unit: textOf(unit),
    higherBetter: Boolean(higherBetter),
    inputType: INPUT_TYPES.find((known) => known === inputType) ?? inputTypeOfUnit(textOf(unit)),
    group: textOf(group) || textOf(sport),
    custom: true,
    ...(slot === 'gk' && { slot }),
  }
}
