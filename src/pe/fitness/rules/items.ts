import { type ItemKey, keysOf } from '../items.ts'

export const SEXES = ['1', '2']

/**
 * The items of a rule package, with their units. Like all in this file they are kept apart from those of today,
 * so that packages made under them stay valid when an item joins.
 */
export const PACKAGE_UNITS = {
  height_cm: 'cm',
  weight_kg: 'kg',
  bmi: 'kg/m²',
  vital_capacity_ml: 'ml',
  run_50m_s: 's',
  sit_and_reach_cm: 'cm',
  rope_skip_1min: '个',
  situps_1min: '个',
  shuttle_run_50x8_ms: 'ms',
  run_800m_ms: 'ms',
  run_1000m_ms: 'ms',
  pull_up: '个',
  football_dribble_20m_s: 's',
  standing_long_jump_cm: 'cm',
  rope_skip_bonus: '分',
} as const satisfies Partial<Record<ItemKey, string>>

export const PACKAGE_ITEMS = keysOf(PACKAGE_UNITS)

/** Those of them that have a plausibility range. */
export const RANGE_ITEMS = PACKAGE_ITEMS.filter((item) => item !== 'bmi' && item !== 'rope_skip_bonus')

/** The texts that name the grades from one up to another. */
export function gradesFrom(first: number, last: number): string[] {
  return Array.from({ length: last - first + 1 }, (_, i) => String(first + i))
}

/** The items that a rule package scores by ladders, whatever the standard expects today. */
export function lookupItems(sex: string, grade: string): ItemKey[] {
  const year = Number(grade)
  if (year >= 7) {
    const own: ItemKey[] = sex === '1' ? ['pull_up', 'run_1000m_ms'] : ['situps_1min', 'run_800m_ms']
    return ['vital_capacity_ml', 'run_50m_s', 'sit_and_reach_cm', 'standing_long_jump_cm', ...own]
  }
  const items: ItemKey[] = ['vital_capacity_ml', 'run_50m_s', 'sit_and_reach_cm', 'rope_skip_1min']
  if (year >= 3) items.push('situps_1min')
  if (year >= 5) items.push('shuttle_run_50x8_ms')
  if (year >= 3) items.push('football_dribble_20m_s')
  return items
}

/** The items that a grade must take, both sexes together; the district's own item is never required. */
export function expectedItems(grade: string): ItemKey[] {
  const items = new Set<ItemKey>(['bmi', ...lookupItems('1', grade), ...lookupItems('2', grade)])
  items.delete('football_dribble_20m_s')
  return [...items]
}
