import { GRADE_CN } from '../../class-key.ts'
import { msToClock } from '../../fitness/clock-text.ts'
import { type ItemKey, keysOf, MS_LOOKUP_ITEMS } from '../../fitness/items.ts'

/** In the order of every output by item, which is not that of the scoring standard. */
export const ITEM_NAMES: Readonly<Record<ItemKey, string>> = {
  height_cm: '身高',
  weight_kg: '体重',
  bmi: 'BMI',
  vital_capacity_ml: '肺活量',
  run_50m_s: '50米跑',
  sit_and_reach_cm: '坐位体前屈',
  rope_skip_1min: '跳绳',
  situps_1min: '仰卧起坐',
  shuttle_run_50x8_ms: '50米×8',
  football_dribble_20m_s: '足球绕杆',
  rope_skip_bonus: '跳绳加分',
  run_800m_ms: '800米跑',
  run_1000m_ms: '1000米跑',
  pull_up: '引体向上',
  standing_long_jump_cm: '立定跳远',
}

export const ITEM_KEYS: readonly ItemKey[] = keysOf(ITEM_NAMES)

export const RISK_COLORS = {
  critical: '#b91c1c',
  watch: '#d97706',
  weak: '#a16207',
  bmi: '#7c3aed',
  pending: '#64748b',
}

const SUFFIXES: Readonly<Partial<Record<ItemKey, string>>> = {
  run_50m_s: 's',
  football_dribble_20m_s: 's',
  vital_capacity_ml: 'ml',
  sit_and_reach_cm: 'cm',
  height_cm: 'cm',
  weight_kg: 'kg',
}

export function gradeLabel(grade: number | string): string {
  return `${GRADE_CN[Number(grade)] || grade}年级`
}

export function genderWord(gender: unknown): '男' | '女' | '未填' {
  if (gender === 1) return '男'
  return gender === 2 ? '女' : '未填'
}

/** A raw result as people read it; counts stay numbers. */
export function fmtRaw(key: ItemKey, raw: number | null | undefined): string | number | null {
  if (raw == null) return null
  if (MS_LOOKUP_ITEMS.has(key)) return msToClock(raw)
  return SUFFIXES[key] ? raw + SUFFIXES[key] : raw
}

/** Why a student has no total under a scheme, and what would give one. */
export function pendingReasonOf(scheme?: string | null): string {
  if (scheme === 'city')
    return '「市区权重」总评未判（市区口径需足球绕杆等区定项目成绩），可在口径下拉切到国家权重'
  if (scheme === 'national') return '「国家权重」总评未判（可先「一键补判分」按国家权重推导）'
  return '「单口径」总评未判（可先「一键补判分」推导）'
}
