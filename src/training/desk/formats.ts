/*
 * Turns scores, dates and item keys into the texts that the desk shows. A key leads through
 * `unitOf` to its unit, and the unit decides the decimals. A score or time that is not finite
 * becomes a dash.
 */
import { cloudDay } from '../../kit/time/cloud-days.ts'
import { formatScore } from '../catalogue/scores.ts'
import { findSubEvent, type SubEvent } from '../catalogue/sub-events.ts'

export const NO_VALUE = '—'

/** With as many decimals as the item's unit is measured to. */
export function scoreWithUnit(value: number | null | undefined, subEventKey?: string | null): string {
  // `Number(null)` is 0 and would pass for a real score, so a missing value is made NaN first.
  const score = Number(value ?? Number.NaN)
  if (!Number.isFinite(score)) return NO_VALUE
  const unit = unitOf(subEventKey)
  if (unit === '秒' || unit === '次') return formatScore(score, unit)
  if (unit === '米') return `${score.toFixed(2)}米`
  if (unit === '厘米') return `${Math.round(score)}厘米`
  if (unit === '分') return `${score.toFixed(1)}分`
  // Without a known unit, 8 stays 8 and 7.125 becomes 7.13.
  return Number.isInteger(score) ? String(score) : score.toFixed(2)
}

/** 7 March is 3/7. */
export function shortRecordDate(time: number): string {
  // Going through `Number` drops the leading zeros: 2027-01-01 becomes 1/1.
  return Number.isFinite(time) ? cloudDay(time).split('-').slice(1).map(Number).join('/') : NO_VALUE
}

export function fullRecordDate(time: number): string {
  return Number.isFinite(time) ? cloudDay(time) : NO_VALUE
}

export function subEventName(key: string | null | undefined): string {
  return key ? (findSubEvent(key)?.label ?? key) : '未分项'
}

export function unitOf(key: string | null | undefined): string {
  return findSubEvent(key ?? '')?.unit ?? ''
}

/** For a picker in which the unit matters. */
export function optionWithUnit({ key, label, unit }: SubEvent): { value: string; label: string } {
  return { value: key, label: `${label} · ${unit}` }
}
