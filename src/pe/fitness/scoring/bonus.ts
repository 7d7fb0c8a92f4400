import { type ItemKey, keysOf, type Sex } from '../items.ts'
import type { Derivation } from '../tables/derive-data.ts'
import { fullLine100, type GradeTable } from './ladder-score.ts'

/** What the bonus rules read of a student's items. */
export type BonusItems = Readonly<Partial<Record<ItemKey, { readonly raw?: number | null }>>>

/** Points for rope skips above the 100-point line. */
export function ropePoints(rules: Derivation, excess: number): number {
  if (excess <= 0) return 0
  return Math.min(rules.bonusCap, Math.floor(excess / rules.bonusPer) * rules.bonusPoint)
}

/** Points for a rope count; 0 where the grade has no line. */
export function ropeCountPoints(rules: Derivation, sex: Sex, grade: number, count: number): number {
  return ropePoints(rules, count - (rules.ropeFullLine[sex][grade] ?? Number.POSITIVE_INFINITY))
}

/** The bonus of grades 1 to 6. A file's bonus column, even an empty one, stands above the rope count. */
export function primaryBonus(rules: Derivation, sex: Sex, grade: number, items: BonusItems): number {
  if (items.rope_skip_bonus) return ropePoints(rules, items.rope_skip_bonus.raw ?? 0)
  return ropeCountPoints(rules, sex, grade, items.rope_skip_1min?.raw ?? 0)
}

/** The bonus of grades 7 to 12: the items that earned points. */
export function nationalBonusParts(
  rules: Derivation,
  sex: Sex,
  table: GradeTable | undefined,
  items: BonusItems,
): Partial<Record<ItemKey, number>> {
  const parts: Partial<Record<ItemKey, number>> = {}
  const bonusRules = rules.jhBonus2014[sex]
  for (const item of keysOf(bonusRules)) {
    const rule = bonusRules[item]
    const raw = items[item]?.raw
    const line = fullLine100(table?.[item])
    if (!rule || raw == null || line === null) continue
    const excess = rule.kind === 'time_s' ? Math.floor((line - raw) / 1000) : raw - line
    const points = rule.thresholds.filter((threshold) => threshold <= excess).length
    if (points) parts[item] = points
  }
  return parts
}

export function bonusSum(parts: Readonly<Partial<Record<ItemKey, number>>>): number {
  return Object.values(parts).reduce((sum, points) => sum + points, 0)
}
