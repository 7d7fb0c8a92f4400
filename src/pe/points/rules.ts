import { mapsIn, trimmed } from '../../kit/plain-data.ts'
import { byCodeUnits } from '../../kit/text/by-code-units.ts'
import { type ReadableStorage, storedValue } from './storage.ts'
import { whole } from './values.ts'

/** One reason for points. */
export interface PointsRule {
  rule_id: string
  name: string
  delta: number
  icon: string
  scene: string
  /** The order within its scene; it says nothing across scenes. */
  sort: number
}

/** A rule as it was saved or sent: nothing in it can be relied on. */
export type SavedRule = { readonly [Member in keyof PointsRule]?: unknown }

export const RULES_KEY = 'mingtai.pe-points-rules.v1'

type Preset = [rule_id: string, name: string, delta: number, icon: string]

// Teachers have saved rules of their own under the ids without a scene prefix, to replace those presets.
const PRESETS: Readonly<Record<string, readonly Preset[]>> = {
  体育课: [
    ['pe2-lineup', '队列整齐', 1, '🧍'],
    ['pe_active', '积极练习', 1, '⚡'],
    ['pe_answer', '动作示范', 2, '🌟'],
    ['pe_help', '帮助同学', 2, '🤝'],
    ['pe2-persist', '坚持到底', 1, '💪'],
    ['pe2-gear', '器材整理', 1, '📦'],
    ['pe_discipline', '纪律提醒', -1, '⏰'],
  ],
  课堂表现: [
    ['cls2-hand', '举手发言', 1, '✋'],
    ['cls2-answer', '回答精彩', 2, '🙋'],
    ['cls2-focus', '专注听讲', 1, '👀'],
    ['cls2-team', '小组合作', 2, '🧑\u200d🤝\u200d🧑'],
    ['cls2-discipline', '纪律提醒', -1, '⏰'],
  ],
  作业学习: [
    ['hw2-ontime', '按时交作业', 1, '📝'],
    ['hw2-neat', '作业工整', 1, '✍\ufe0f'],
    ['hw2-progress', '作业进步', 2, '📈'],
    ['hw2-correct', '订正及时', 1, '✅'],
    ['hw2-late', '欠交提醒', -1, '⏰'],
  ],
  卫生值日: [
    ['duty2-duty', '值日认真', 2, '🧹'],
    ['duty2-pickup', '主动捡垃圾', 1, '🤲'],
    ['duty2-desk', '桌面整洁', 1, '🧼'],
    ['duty2-ground', '地面干净', 1, '🍃'],
    ['duty2-skip', '逃值提醒', -2, '⏰'],
  ],
  晨读: [
    ['read_loud', '大声朗读', 1, '📖'],
    ['read_sit', '坐姿端正', 1, '🪑'],
    ['read2-lead', '带读领读', 2, '📣'],
    ['read2-recite', '背书流利', 2, '🎤'],
    ['read_distract', '走神提醒', -1, '😪'],
  ],
  大课间: [
    ['break2-exercise', '认真做操', 1, '🤸'],
    ['break2-form', '动作到位', 2, '🎯'],
    ['break2-quick', '队列快速', 1, '🏃'],
    ['break2-order', '退场有序', 1, '🚶'],
    ['break2-rough', '打闹提醒', -1, '⏰'],
  ],
}

export const DEFAULT_RULES: readonly Readonly<PointsRule>[] = Object.entries(PRESETS).flatMap(
  ([scene, presets]) =>
    presets.map(([rule_id, name, delta, icon], place) => ({
      rule_id,
      name,
      delta,
      icon,
      scene,
      sort: place + 1,
    })),
)

/** The rules in force: the presets, replaced or added to by the saved ones, and those by the overrides. */
export function applyRules(
  saved?: readonly SavedRule[] | null,
  overrides?: readonly SavedRule[] | null,
): PointsRule[] {
  const rules = [...DEFAULT_RULES, ...mapsIn(saved), ...mapsIn(overrides)].map(readRule)
  const latest = new Map(rules.filter((rule) => rule.rule_id).map((rule) => [rule.rule_id, rule]))
  return [...latest.values()].sort((a, b) => a.sort - b.sort || byCodeUnits(a.rule_id, b.rule_id))
}

/** A copy of the list, on request without the rules that give nothing or take away. */
export function positiveRules(rules: readonly PointsRule[], positiveOnly?: boolean): PointsRule[] {
  return mapsIn(rules).filter((rule) => !positiveOnly || rule.delta > 0)
}

/** The rules in force with those that the teacher saved in this storage. */
export function rulesFromLS(storage?: ReadableStorage | null): PointsRule[] {
  const saved = storedValue(storage, RULES_KEY)
  return applyRules(Array.isArray(saved) ? saved : [])
}

function readRule(rule: SavedRule): PointsRule {
  return {
    rule_id: trimmed(rule.rule_id),
    name: trimmed(rule.name),
    delta: whole(rule.delta),
    icon: trimmed(rule.icon),
    scene: trimmed(rule.scene),
    sort: Number(rule.sort) || 0,
  }
}
