import type { ItemKey } from '../items.ts'

export const SEXES = ['1', '2']

/** The texts that name the grades from one up to another. */
export function gradesFrom(first: number, last: number): string[] {
  return Array.from({ length: last - first + 1 }, (_, i) => String(first + i))
}

/**
 * The items that a rule package scores by ladders. Kept apart from what the standard expects today, so that
 * packages made under it stay valid when that changes.
 */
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
