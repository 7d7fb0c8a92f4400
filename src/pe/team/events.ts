import { entryOf, textOf } from '../../kit/plain-data.ts'

export type Direction = 'lower' | 'higher'

export interface TeamEvent {
  name: string
  /** The unit that values are shown in; times are stored in milliseconds. */
  unit: 's' | 'cm' | 'm'
  dir: Direction
  kind: 'time' | 'len'
  /** The unit that values are entered in, where it is another. */
  inUnit?: 'm'
}

const run = (name: string): TeamEvent => ({ name, unit: 's', dir: 'lower', kind: 'time' })
const jump = (name: string): TeamEvent => ({ name, unit: 'cm', dir: 'higher', kind: 'len', inUnit: 'm' })
const cast = (name: string): TeamEvent => ({ name, unit: 'm', dir: 'higher', kind: 'len' })

/** A personal best is only ever formed within one key: two ways of scoring never share one. */
export const EVENTS: Readonly<Record<string, TeamEvent>> = {
  '60m': run('60米'),
  '100m': run('100米'),
  '200m': run('200米'),
  '400m': run('400米'),
  '600m': run('600米'),
  '800m': run('800米'),
  '1000m': run('1000米'),
  '1500m': run('1500米'),
  '3000m': run('3000米'),
  hj: jump('跳高'),
  lj: jump('跳远'),
  slj: jump('立定跳远'),
  sttj: jump('立定三级跳'),
  sb: cast('垒球'),
  sp: cast('铅球'),
  medball: cast('实心球'),
}

export const EVENT_ALIAS: Readonly<Record<string, string>> = Object.fromEntries(
  Object.entries(EVENTS).map(([key, { name }]) => [name, key]),
)

export const EVENT_GROUPS = { sprint: '短跑', distance: '中长跑', jump: '跳跃', throw: '投掷', other: '其他' }

/** Nothing for a key outside the catalogue. */
export const eventOf = (key: unknown): TeamEvent | undefined => entryOf(EVENTS, textOf(key))

/** A stored event outside the catalogue is shown as such, never dropped. */
export function eventLabel(key: unknown): string {
  const text = textOf(key).trim()
  if (!text) return '未知项目'
  return eventOf(text)?.name ?? `待核对·${text}`
}

/** Equal values are never better. */
export const isBetter = (dir: string | undefined, a: number, b: number): boolean =>
  dir === 'lower' ? a < b : a > b
