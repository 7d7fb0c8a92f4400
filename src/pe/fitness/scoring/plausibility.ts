import { msToClock } from '../clock-text.ts'
import { type ItemKey, MS_LOOKUP_ITEMS } from '../items.ts'
import type { FitnessItemValue } from '../record.ts'

type Range = readonly [lowest: number, highest: number]

/** What a student can possibly reach, in storage units. The fast ends lie at about the world records. */
const PHYS_RANGE: Readonly<Partial<Record<ItemKey, Range>>> = {
  height_cm: [80, 210],
  weight_kg: [15, 150],
  // No upper limit in fact, but every range is a pair of finite numbers.
  vital_capacity_ml: [300, Number.MAX_SAFE_INTEGER],
  run_50m_s: [5, 25],
  sit_and_reach_cm: [-20, 40],
  rope_skip_1min: [0, 400],
  situps_1min: [0, 90],
  shuttle_run_50x8_ms: [50_000, 360_000],
  run_800m_ms: [104_000, 600_000],
  run_1000m_ms: [130_000, 720_000],
  pull_up: [0, 30],
  football_dribble_20m_s: [4, 40],
  standing_long_jump_cm: [80, 350],
}

/** The upper limit of vital capacity that an earlier rule had. */
const OLD_LUNG_LIMIT_ML = 6000

export function physicalRange(item: ItemKey): Range | null {
  return PHYS_RANGE[item] ?? null
}

/** False only for a value outside its item's range. */
export function inPhysicalRange(item: ItemKey, raw: number | null | undefined): boolean {
  const range = PHYS_RANGE[item]
  return !range || raw == null || (raw >= range[0] && raw <= range[1])
}

/** The range as messages show it; empty for an item without one. */
export function physicalRangeText(item: ItemKey): string {
  const range = PHYS_RANGE[item]
  if (!range) return ''
  if (item === 'vital_capacity_ml') return `至少 ${range[0]}，且为有限数值`
  return MS_LOOKUP_ITEMS.has(item) ? range.map(msToClock).join('～') : range.join('~')
}

/** Whether a value is held as impossible, waiting for the teacher. */
export function anomalyPending(item: FitnessItemValue | null | undefined): boolean {
  return item?.anomaly === 'phys'
}

/** Whether only the limit of the earlier rule holds a vital capacity. */
export function legacyLungRangePending(item: FitnessItemValue | null | undefined): boolean {
  const raw = item?.raw
  return (
    anomalyPending(item) &&
    typeof raw === 'number' &&
    raw > OLD_LUNG_LIMIT_ML &&
    inPhysicalRange('vital_capacity_ml', raw)
  )
}

/** Whether a result may be scored: released by the teacher, or neither held nor impossible. */
export function isScorable(item: ItemKey, value: FitnessItemValue): boolean {
  return value.anomaly === 'cleared' || (!anomalyPending(value) && inPhysicalRange(item, value.raw))
}
