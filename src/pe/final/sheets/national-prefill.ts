import type { ItemKey } from '../../fitness/items.ts'
import { PE_LOOKUP } from '../../fitness/tables/lookup-data.ts'
import type { UnitKey } from '../scoring/units.ts'
import { roundTo } from '../scoring/values.ts'
import { normName } from './name-key.ts'

export interface NationalPrefill {
  unit: UnitKey
  ladder: [threshold: number, score: number][]
  code: ItemKey
  grade: string
  gender: '男' | '女'
}

/** The first that fits decides, so the shuttle run stands before the sprint. 150米 is not 50米. */
const NATIONAL_KEY_MAP: readonly (readonly [name: RegExp, code: ItemKey, unit: UnitKey])[] = [
  [/(^|\D)50(米?[xX×*]8|米往返跑)/, 'shuttle_run_50x8_ms', 'minsec'],
  [/(^|\D)1000米/, 'run_1000m_ms', 'minsec'],
  [/(^|\D)800米/, 'run_800m_ms', 'minsec'],
  [/仰卧起坐/, 'situps_1min', 'count'],
  [/跳绳/, 'rope_skip_1min', 'count'],
  [/坐位体前屈/, 'sit_and_reach_cm', 'cm'],
  [/立定跳远/, 'standing_long_jump_cm', 'cm'],
  [/引体向上/, 'pull_up', 'count'],
  [/肺活量/, 'vital_capacity_ml', 'ml'],
  [/绕杆/, 'football_dribble_20m_s', 's'],
  [/(^|\D)50米/, 'run_50m_s', 's'],
]

/** The national ladder for an item of this name; null when the standard has none for that grade and sex. */
export function nationalPrefill(itemName: unknown, grade: unknown, gender?: unknown): NationalPrefill | null {
  const key = normName(itemName)
  const known = NATIONAL_KEY_MAP.find(([name]) => name.test(key))
  if (!known) return null
  const [, code, unit] = known
  const female = gender === '女'
  const ladder = PE_LOOKUP.tables[female ? 2 : 1][Number(grade)]?.[code]
  if (!ladder?.length) return null
  const perUnit = code.endsWith('_ms') ? 1000 : 1
  return {
    unit,
    ladder: ladder.map(([threshold, score]) => [roundTo(threshold / perUnit, 3), score]),
    code,
    grade: String(grade),
    gender: female ? '女' : '男',
  }
}
