import { fieldsOf } from '../../../kit/plain-data.ts'

export const UNIT_KEYS = ['s', 'minsec', 'count', 'm', 'cm', 'ml', ''] as const

/** The empty key stands for a plain number or a grade word. */
export type UnitKey = (typeof UNIT_KEYS)[number]

const UNIT_LABELS: Readonly<Record<UnitKey, string>> = {
  s: '秒',
  minsec: '分.秒',
  count: '次',
  m: '米',
  cm: '厘米',
  ml: '毫升',
  '': '',
}

/** An unknown unit becomes the empty one. */
export function unitKeyOf(unit: unknown): UnitKey {
  return UNIT_KEYS.find((key) => key === unit) ?? ''
}

export function unitLabel(unit: unknown): string {
  return UNIT_LABELS[unitKeyOf(unit)]
}

/** Whether results under this unit are seconds. */
export function isTimeUnit(unit: unknown): boolean {
  return unit === 's' || unit === 'minsec'
}

export function isLowerBetter(item: unknown): boolean {
  return isTimeUnit(fieldsOf(item)['unit'])
}
